/*
 * Shows an event's call link, place, attendees and description, and leaves out whichever of them
 * is empty. Rooms are separated from people: they are not counted as attendees, but their names
 * serve as the place when the event has no location. The call link and the links in the
 * description are both opened by the same button, through `kelo.openThirdPartyUrl`.
 */
import { Icon, type IconName } from '@kelo/ui'
import type { CalendarOccurrence, CalendarOccurrenceAttendee } from '@kelo/validation'
import { useTranslation } from 'react-i18next'
import { tipIfClipped } from '../../../components/tooltip/tip.ts'
import { kelo } from '../../../kelo.ts'
import { logFailure } from '../../../lib/errors/logFailure.ts'
import { DetailRow } from './DetailsCard.tsx'
import { splitDescription, webAddress, withoutTrailingPunctuation } from './splitDescription.ts'

/**
 * The rest is summed up in one line: of 11 people, 8 are listed and 3 are counted.
 */
const MAX_ATTENDEES = 8
/**
 * The `Record` type demands an icon for each response status, so a status added to the shared type
 * does not compile until it has one here.
 */
const STATUS_ICON: Record<CalendarOccurrenceAttendee['responseStatus'], IconName> = {
  accepted: 'check',
  tentative: 'help',
  declined: 'x',
  needsAction: 'clock',
}

/**
 * `||` and not `??`, so that an empty name gives way to the email too.
 */
const nameOf = ({ name, email }: CalendarOccurrenceAttendee) => name || email
const isRoom = ({ kind }: CalendarOccurrenceAttendee) => kind === 'room'

/** A button and not an anchor: the page never navigates to an address that a stranger wrote. */
function OutsideLink({ url, label = url }: { url: string; label?: string }) {
  // The tip is made from the address even when the label says something else. A failed opening is
  // logged and not shown.
  return (
    <button
      type="button"
      className="link-btn cal-outside-link ellipsis"
      {...tipIfClipped(url)}
      onClick={() => kelo.openThirdPartyUrl(url).catch(logFailure('openThirdPartyUrl'))}
    >
      {label}
    </button>
  )
}

function Attendees({ people }: { people: CalendarOccurrenceAttendee[] }) {
  const { t } = useTranslation('calendar')
  // Zero or negative when everyone fits, and the closing line is then left out.
  const unlisted = people.length - MAX_ATTENDEES

  // The heading counts all the people, not just the listed ones. The position serves as the key,
  // since two attendees may share a name and the rows hold no state.
  return (
    <section>
      <h3 className="eyebrow">{t('detail.attendeesCount', { count: people.length })}</h3>
      <ul className="cal-attendees">
        {people.slice(0, MAX_ATTENDEES).map((person, index) => (
          <li key={index} className={`calendar-attendee-status status-${person.responseStatus}`}>
            <Icon name={STATUS_ICON[person.responseStatus]} size={14} />
            <span className="ellipsis" {...tipIfClipped(nameOf(person))}>
              {nameOf(person)}
            </span>
          </li>
        ))}
        {unlisted > 0 && (
          <li className="cal-attendees-more">{t('detail.attendeesMore', { count: unlisted })}</li>
        )}
      </ul>
    </section>
  )
}

/** Where the event takes place, with whom and about what. All of it is untrusted text. */
export function EventDetails({ event }: { event: CalendarOccurrence }) {
  const { t } = useTranslation('calendar')
  const { conferenceUrl = '', location, attendees, description } = event
  // The link was found in running text, and may still end in the sentence's full stop.
  const callUrl = withoutTrailingPunctuation(conferenceUrl)
  // A falsy result drops the whole call row. Otherwise the hostname stands beside the button,
  // whose label does not tell where it leads.
  const call = webAddress(callUrl)
  const people = attendees.filter((attendee) => !isRoom(attendee))
  // Each room name is used once: rooms A, B and A give "A, B". With neither a location nor a room
  // the string is empty and the row is left out.
  const place = location || [...new Set(attendees.filter(isRoom).map(nameOf))].join(', ')

  return (
    <>
      {call && (
        <DetailRow icon="screen">
          <div className="cal-join">
            <OutsideLink url={callUrl} label={t('detail.joinCall')} />
            <span className="muted">{call.hostname}</span>
          </div>
        </DetailRow>
      )}
      {place && (
        <DetailRow icon="mapPin">
          <span>{place}</span>
        </DetailRow>
      )}
      {people.length > 0 && <Attendees people={people} />}
      {description && (
        <section>
          <h3 className="eyebrow">{t('detail.description')}</h3>
          <p className="cal-description">
            {splitDescription(description).map(({ text, at, isLink }) =>
              isLink ? <OutsideLink key={at} url={text} /> : text,
            )}
          </p>
        </section>
      )}
    </>
  )
}
