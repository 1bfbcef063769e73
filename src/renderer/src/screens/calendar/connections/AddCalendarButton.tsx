/*
 * Renders the button that adds a calendar and, at the limit, a line naming that limit. It uses
 * aria-disabled instead of disabled and drops the click handler, so focus and tooltip keep
 * working.
 */
import { Icon } from '@kelo/ui'
import { MAX_CALENDAR_CONNECTIONS } from '@kelo/validation'
import { useTranslation } from 'react-i18next'
import { tipReason } from '../../../components/tooltip/tip.ts'

interface AddCalendarButtonProps {
  label: string
  className: string
  connectionCount: number
  onAdd: () => void
}

/** At the limit it stays focusable, so that it can say why it does nothing. */
export function AddCalendarButton(props: AddCalendarButtonProps) {
  const { label, className, connectionCount, onAdd } = props
  const { t } = useTranslation('calendar', { keyPrefix: 'connections' })
  // Also holds for a count above the limit, should more calendars be connected than the limit
  // allows.
  const atLimit = connectionCount >= MAX_CALENDAR_CONNECTIONS

  return (
    <>
      <button
        type="button"
        className={className}
        aria-disabled={atLimit || undefined}
        {...tipReason(atLimit ? t('limitHint') : null)}
        onClick={atLimit ? undefined : () => onAdd()}
      >
        <Icon name="plusCircle" size={15} />
        {label}
      </button>
      {atLimit && <p className="set-hint">{t('limitLine', { count: MAX_CALENDAR_CONNECTIONS })}</p>}
    </>
  )
}
