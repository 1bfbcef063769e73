/*
 * A button that asks the main process to refresh one connection, showing itself as busy meanwhile.
 * The answer is not looked at and a rejection is only logged, so the parent has to read the
 * connection again in `onSettled` to learn how it went.
 */
import { BUSY_BUTTON, Icon } from '@kelo/ui'
import type { CalendarConnectionSummary } from '@kelo/validation'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { tipLabel } from '../../../components/tooltip/tip.ts'
import { logFailure } from '../../../lib/errors/logFailure.ts'
import { calendarBridge } from '../data/calendarBridge.ts'
import './connections.css'

interface RefreshButtonProps {
  connection: CalendarConnectionSummary
  /** Called whatever the outcome, which shows only in the connection's status. */
  onSettled: () => void
}

export function RefreshButton({ connection, onSettled }: RefreshButtonProps) {
  const { t } = useTranslation('calendar', { keyPrefix: 'connections.refresh' })
  const { connectionId, name } = connection
  const [busy, setBusy] = useState(false)

  async function refresh() {
    setBusy(true)
    try {
      // A missing bridge throws here, inside the `try`, so even then the button does not stay
      // busy.
      await calendarBridge().refresh({ connectionId })
    } catch (error) {
      logFailure('refresh')(error)
    }
    // Reached after success and failure alike, since the `catch` does not rethrow.
    setBusy(false)
    onSettled()
  }

  return (
    <button
      type="button"
      className="icon-btn cal-refresh"
      {...tipLabel(busy ? t('busy') : t('aria', { name }))}
      onClick={refresh}
      {...(busy && BUSY_BUTTON)}
    >
      <Icon name="refresh" size={14} />
    </button>
  )
}
