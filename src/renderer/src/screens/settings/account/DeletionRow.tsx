/*
 * Deletes the account in two presses: the first reveals the confirming button, the second starts
 * the deletion. `asking` tracks the reveal and `attempt` the request, so a failure leaves the
 * confirming button in place for another try.
 */
import { BUSY_BUTTON, classNames } from '@kelo/ui'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { once } from '../../../lib/browser/doubleClick.ts'
import { logFailure } from '../../../lib/errors/logFailure.ts'
import { useAppActions } from '../../../state/useApp.ts'
import { Row } from '../Row.tsx'

export function DeletionRow() {
  const { t } = useTranslation(['settings', 'common'])
  const { deleteAccount } = useAppActions()
  const [asking, setAsking] = useState(false)
  const [attempt, setAttempt] = useState<'none' | 'running' | 'failed'>('none')
  const busy = attempt === 'running'

  // Success sets nothing here: `attempt` stays 'running' and the buttons stay busy until the row
  // is unmounted. Starting again replaces 'failed', which takes the old error off the row.
  function confirm() {
    setAttempt('running')
    deleteAccount().catch((error) => {
      logFailure('deleteAccount')(error)
      setAttempt('failed')
    })
  }

  // The first button doubles as "Cancel" while asking, and is disabled once the deletion runs.
  return (
    <Row
      title={t('account.delete.label')}
      sub={t('account.delete.sub')}
      error={attempt === 'failed' && t('account.delete.error')}
    >
      <button
        type="button"
        className={classNames('btn sm', !asking && 'destructive')}
        disabled={busy}
        onClick={once(() => setAsking(!asking))}
      >
        {t(asking ? 'common:cancel' : 'account.delete.action')}
      </button>
      {asking && (
        <button
          type="button"
          className="btn sm danger"
          onClick={once(confirm)}
          {...(busy && BUSY_BUTTON)}
        >
          {t(busy ? 'account.delete.deleting' : 'account.delete.confirm')}
        </button>
      )}
    </Row>
  )
}
