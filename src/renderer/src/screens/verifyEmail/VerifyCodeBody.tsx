/*
 * Joins the code entry to its sources: the address from the caller, the time of the last mailing
 * from the app state, and the progress of checks and resends from `useCodeStep`. A complete code
 * goes to `step.check`, and the outcome returns as props of the entry.
 */
import { EmailCodeEntry, Icon } from '@kelo/ui'
import type { RefObject } from 'react'
import { useTranslation } from 'react-i18next'
import { useAppState } from '../../state/useApp.ts'
import { useCodeStep } from './useCodeStep.ts'
import { blamesTheCode, RESEND_COOLDOWN_MS } from './verifyError.ts'
import './verifyEmail.css'

interface VerifyCodeBodyProps {
  email: string
  /** The id of the line that says where the code went. */
  addressId?: string
  /**
   * The caller owns this ref, since the dialog and the screen move the focus in different ways.
   */
  firstBoxRef: RefObject<HTMLInputElement | null>
}

export function MailTile() {
  return (
    <div className="icon-tile" aria-hidden>
      <Icon name="mail" size={24} />
    </div>
  )
}

/** What the screen and the dialog share: the address, the six boxes and the resend. */
export function VerifyCodeBody({ email, addressId, firstBoxRef }: VerifyCodeBodyProps) {
  const { t } = useTranslation('login')
  const justSent = useAppState((state) => state.verifyEmailJustSent)
  // Null means that no countdown runs. A code sent at 10,000 ms can be followed by another from
  // 70,000 ms on.
  const codeSentAt = useAppState((state) => state.codeSentAt)
  const step = useCodeStep(email)

  // A `network` or `generic` error is shown as text without marking the boxes, since the code
  // itself may be right.
  return (
    <div>
      <p id={addressId} className="verify-address">
        {t(justSent ? 'verify.resentTo' : 'verify.sentTo', { email })}
      </p>
      <EmailCodeEntry
        labels={{
          group: t('verify.inputLabel'),
          digit: (n) => t('verify.digitAria', { n }),
          checking: t('verify.checking'),
          resend: t('verify.resend'),
          resendIn: (time) => t('verify.resendIn', { time }),
          resendBusy: t('verify.resendBusy'),
          spamHint: t('verify.spamHint'),
        }}
        firstInputRef={firstBoxRef}
        onComplete={step.check}
        checking={step.checking}
        error={step.error && t(`verify.errors.${step.error}`)}
        invalid={blamesTheCode(step.error)}
        info={step.resent ? t('verify.resent') : null}
        clearKey={step.clearKey}
        onResend={step.resend}
        resending={step.resending}
        resendAvailableAt={codeSentAt === null ? null : codeSentAt + RESEND_COOLDOWN_MS}
      />
    </div>
  )
}
