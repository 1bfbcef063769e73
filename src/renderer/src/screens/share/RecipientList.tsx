/*
 * Shows who can get the letter and lets the user tick them. The choice itself lives in the
 * `recipients` object from the caller, so this list only reads it and calls its toggles. The body
 * follows the load status: a spinner, a line for an empty list, or a way to pick another event
 * when the old one is gone. Rows depend on the count of attendees alone, and a list that could not
 * be read gets no message here, since the dialog around it shows that alert.
 */
import { Checkbox } from '@kelo/ui'
import type { ShareAttendee } from '@kelo/validation'
import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { tipIfClipped } from '../../components/tooltip/tip.ts'
import { say } from '../../lib/speech.ts'
import type { Recipients } from './useRecipients.ts'

interface RowProps {
  attendee: ShareAttendee
  checked: boolean
  onToggle: () => void
}

function Row({ attendee: { name, email, status }, checked, onToggle }: RowProps) {
  const { t } = useTranslation('share')
  const [first, second] = name ? [name, email] : [email]
  return (
    <label className="share-person">
      <Checkbox checked={checked} onChange={onToggle} />
      <span className="share-person-names">
        <span className="ellipsis" {...tipIfClipped(first)}>
          {first}
        </span>{' '}
        {second && (
          <small className="ellipsis" {...tipIfClipped(second)}>
            {second}
          </small>
        )}
      </span>{' '}
      <span className="share-person-answer" data-status={status}>
        {t(`status.${status}`)}
      </span>
    </label>
  )
}

interface RecipientListProps {
  recipients: Recipients
  onPickEvent: () => void
}

export function RecipientList({ recipients, onPickEvent }: RecipientListProps) {
  const { t } = useTranslation('share')
  const headId = useId()
  const { status, attendees, selected, addresses, allSelected, toggle } = recipients
  const total = attendees.length

  function toggleAll() {
    recipients.toggleAll()
    // `allSelected` still holds the value from before the toggle, so the spoken count is worked
    // out, not read. With 3 attendees and one ticked it says 3 of 3, and the next press says 0 of
    // 3.
    say(t('to', { selected: allSelected ? 0 : total, total }))
  }

  return (
    <section className="share-recipients" aria-labelledby={headId}>
      <div className="share-recipients-head">
        <span id={headId} className="field-label">
          {t('to', { selected: addresses.length, total })}
        </span>
        {total > 0 && (
          <button type="button" className="link-btn" onClick={toggleAll}>
            {t(allSelected ? 'clearAll' : 'selectAll')}
          </button>
        )}
      </div>

      {status === 'loading' && (
        <div className="share-nobody" role="status" aria-busy="true" aria-label={t('loading')}>
          <span className="spinner" />
        </div>
      )}
      {status === 'ready' && total === 0 && <p className="share-nobody">{t('empty')}</p>}
      {status === 'eventGone' && (
        <div className="share-nobody">
          <p>{t('eventGone')}</p>
          <button type="button" className="link-btn" onClick={onPickEvent}>
            {t('pickEvent')}
          </button>
        </div>
      )}
      {total > 0 && (
        <div className="share-people">
          {attendees.map((attendee) => (
            <Row
              key={attendee.email}
              attendee={attendee}
              checked={selected.has(attendee.email)}
              onToggle={() => toggle(attendee.email)}
            />
          ))}
        </div>
      )}
    </section>
  )
}
