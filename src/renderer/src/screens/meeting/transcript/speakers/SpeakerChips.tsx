/*
 * Lists the speakers as chips whose names are edited in place, and leads from a chip's menu to a
 * merge. Picking a target closes the menu and opens the dialog, and only its confirmation calls
 * onMerge. Menu and merge are separate states that keep speaker ids, so the names shown are looked
 * up afresh in the cast.
 */
import type { Meeting } from '@kelo/shared-types'
import { classNames, Icon } from '@kelo/ui'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { MergeMenu } from '../../../../components/menus/MergeMenu.tsx'
import { logFailure } from '../../../../lib/errors/logFailure.ts'
import { useAppActions } from '../../../../state/useApp.ts'
import { MergeDialog } from './MergeDialog.tsx'
import { SpeakerName } from './SpeakerName.tsx'
import type { Cast } from './useCast.ts'

interface SpeakerChipsProps {
  meeting: Meeting
  cast: Cast
  reveal: boolean
  onMerge: (fromId: string, intoId: string) => Promise<void>
}

/** The names of those invited to the meeting's calendar event. */
function useAttendeeNames({ id: meetingId, calendarEventId }: Meeting): string[] {
  const [names, setNames] = useState<string[]>([])
  useEffect(() => {
    // Without a calendar event nothing is asked, and the list stays empty.
    if (!calendarEventId) return
    // Belongs to this run of the effect. An answer that arrives after the meeting has changed
    // finds it false and is dropped, so one meeting's guests are not offered in another.
    let current = true
    window.keloCalendar
      ?.speakerNameSuggestions({ meetingId })
      .then((found) => current && setNames(found), logFailure('speakerNameSuggestions'))
    return () => {
      current = false
      // Clears the old names at once, as the next meeting may have no event to replace them.
      setNames([])
    }
  }, [meetingId, calendarEventId])
  return names
}

export function SpeakerChips({ meeting, cast, reveal, onMerge }: SpeakerChipsProps) {
  const { t } = useTranslation('meetingDetail')
  const { renameSpeaker } = useAppActions()
  const attendees = useAttendeeNames(meeting)
  // The trigger is kept because the menu is placed by its rectangle. A second click on the same
  // chip's button sets this back to null. With a single speaker shown there is no button, as there
  // would be nobody to merge with.
  const [menu, setMenu] = useState<{ speakerId: string; trigger: HTMLElement } | null>(null)
  const [merge, setMerge] = useState<{ fromId: string; intoId: string } | null>(null)

  return (
    <div className={classNames('speaker-chips', reveal && 'reveal')}>
      {cast.shown.map(({ id, name, color }) => (
        // After a merge, what is typed must not name somebody else.
        <div key={id} className="chip spk" data-focus-heir="[role=tab][aria-selected=true]">
          <span className="dot" style={{ background: color }} />
          <SpeakerName
            speakerKey={`${meeting.id}:${id}`}
            name={name}
            attendees={attendees}
            onRename={(next) => renameSpeaker(meeting.id, id, next)}
          />
          {cast.shown.length > 1 && (
            <button
              type="button"
              className="icon-btn"
              aria-label={t('speakerMenu.chipActions', { name })}
              aria-haspopup="menu"
              aria-expanded={menu?.speakerId === id}
              onClick={({ currentTarget: trigger }) =>
                setMenu(menu?.speakerId === id ? null : { speakerId: id, trigger })
              }
            >
              <Icon name="chevronDown" size={13} />
            </button>
          )}
        </div>
      ))}

      {menu && (
        <MergeMenu
          key={menu.speakerId}
          anchor={menu.trigger.getBoundingClientRect()}
          trigger={menu.trigger}
          speakerName={cast.nameOf(menu.speakerId)}
          targets={cast.shown.filter(({ id }) => id !== menu.speakerId)}
          onPick={(intoId) => {
            setMenu(null)
            // The speaker whose menu was open is merged into the one picked, not the other way
            // round.
            setMerge({ fromId: menu.speakerId, intoId })
          }}
          onClose={() => setMenu(null)}
        />
      )}
      {merge && (
        <MergeDialog
          from={cast.nameOf(merge.fromId)}
          to={cast.nameOf(merge.intoId)}
          onConfirm={() => onMerge(merge.fromId, merge.intoId)}
          onClose={() => setMerge(null)}
        />
      )}
    </div>
  )
}
