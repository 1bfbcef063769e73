/*
 * Shows the e-mail code entry inside a dialog card and plays the part of the server that checks
 * the code. One fixed code is refused; any other is reported and nothing more happens.
 */
import { EmailCodeEntry, Icon } from '@kelo/ui'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { report } from '../report.ts'
import { sample } from '../specimen.tsx'

const REFUSED_CODE = '000000'

export function Section() {
  const { t } = useTranslation('login')
  // A count and not a flag, because `clearKey` has to change on each refusal: a second wrong code
  // takes it from 1 to 2 while `invalid` stays true.
  const [refusals, setRefusals] = useState(0)
  // Null until a resend, which then sets a moment 42 seconds ahead.
  const [resendAvailableAt, setResendAvailableAt] = useState<number | null>(null)
  return (
    <div className="card dialog-compact" style={{ marginInline: 'auto' }}>
      <div className="icon-tile">
        <Icon name="mail" size={24} />
      </div>
      <h2 style={{ marginBottom: 12 }}>{sample('Подтвердите почту', 'Confirm your e-mail')}</h2>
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
        invalid={refusals > 0}
        error={refusals > 0 ? sample('Неверный код', 'Wrong code') : null}
        clearKey={refusals}
        resendAvailableAt={resendAvailableAt}
        onResend={() => setResendAvailableAt(Date.now() + 42_000)}
        onComplete={(code) => {
          // Reported before the check, so refused codes are recorded too.
          report('code', code)
          if (code === REFUSED_CODE) setRefusals(refusals + 1)
        }}
      />
    </div>
  )
}
