/*
 * Shows a notice while the account in the store has an outdated personal-data consent. Accepting
 * sends the consent to the service and then refreshes the account; the notice leaves when the
 * refreshed account no longer carries the flag. The local state covers just the running or failed
 * request.
 */
import { Button, Icon } from '@kelo/ui'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { FloatingCard } from '../../components/progress/FloatingCard.tsx'
import { kelo } from '../../kelo.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { useSaid } from '../../lib/speech.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { openExternal } from '../../state/window/openExternal.ts'
import './pdnConsentAlert.css'

const CONSENT_PAGE = '/legal/consent'

/** Asks for the personal-data consent anew. Only the service can say that it is current again. */
export function PdnConsentAlert() {
  // The strict comparison also covers a missing account. ConsentNotice is a component of its own
  // so that its announcements and request state exist only while it is shown.
  return useAppState((state) => state.auth?.pdnConsentOutdated === true) && <ConsentNotice />
}

function ConsentNotice() {
  const { t } = useTranslation('common', { keyPrefix: 'pdnConsentAlert' })
  const { refreshAuth } = useAppActions()
  const [attempt, setAttempt] = useState<'none' | 'running' | 'failed'>('none')
  useSaid(t('title'))
  useSaid(attempt === 'failed' && t('error'))

  // A failed request leaves the notice in place with its error, and the button can be pressed
  // again. Starting over replaces the failed state, which removes the old error.
  async function accept() {
    setAttempt('running')
    try {
      await kelo.reacceptPdnConsent()
      setAttempt('none')
      // Not awaited, and with its own catch: by now the consent has been accepted, so a failed
      // refresh is logged and must not show up as a failed acceptance.
      refreshAuth().catch(logFailure('refreshAuth after reacceptPdnConsent'))
    } catch (error) {
      logFailure('reacceptPdnConsent')(error)
      setAttempt('failed')
    }
  }

  return (
    <FloatingCard className="card consent-notice" role="group" aria-label={t('title')}>
      <div className="consent-notice-head">
        <span className="prog-card-icon">
          <Icon name="shield" size={13} />
        </span>
        <b>{t('title')}</b>
      </div>
      <p className="muted">
        {t('body')}{' '}
        <a
          className="link-btn"
          href={CONSENT_PAGE}
          onClick={(event) => {
            // Without this the link would navigate the app's own page away. The path goes to
            // openExternal instead.
            event.preventDefault()
            openExternal(CONSENT_PAGE)
          }}
        >
          {t('link')}
        </a>
      </p>
      {attempt === 'failed' && <p className="set-hint set-hint--error">{t('error')}</p>}
      <Button size="small" busy={attempt === 'running'} busyText={t('accepting')} onClick={accept}>
        {t('accept')}
      </Button>
    </FloatingCard>
  )
}
