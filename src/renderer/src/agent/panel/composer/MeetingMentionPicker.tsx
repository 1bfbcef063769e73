/*
 * Offers the meetings of the app state in a searchable pop-up and hands the chosen one to its
 * caller. The search text lives here and is lost when the pop-up unmounts.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { Icon } from '@kelo/ui'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { foldLetters } from '../../../../../shared/foldLetters.ts'
import { DEFAULT_PROJECT_NAME } from '../../../../../shared/meetings/projects.ts'
import { useEscape, useOutsidePress } from '../../../components/overlay/dismissal.ts'
import { useFocusScope } from '../../../components/overlay/focus.ts'
import { dateLabelOf } from '../../../lib/meetings/dateLabel.ts'
import { useAppState } from '../../../state/useApp.ts'

/** Whether the letters of `search` occur in `title` in their order, next to each other or not. */
function fuzzyMatches(title: string, search: string): boolean {
  // Both texts are folded in the same way and walked by code point, so their letters compare like
  // with like.
  const wanted = [...foldLetters(search)]
  let found = 0
  for (const letter of foldLetters(title)) {
    // For "РТР" in "Ретро", `found` goes from 0 to 3. Once all letters are found, `wanted[found]`
    // is undefined and matches nothing more.
    if (letter === wanted[found]) found += 1
  }
  // An empty search wants no letters, so 0 equals 0 and each title matches.
  return found === wanted.length
}

interface PickerProps {
  /**
   * Choosing a row does not close the picker; the caller has to do that.
   */
  onSelect: (meeting: ListedMeeting) => void
  onClose: () => void
}

/** Mounted while it is open, beside its trigger. Nothing is ranked, so rows keep their places. */
export function MeetingMentionPicker({ onSelect, onClose }: PickerProps) {
  const { t, i18n } = useTranslation('agentPanel')
  const meetings = useAppState((state) => state.meetings)
  const [search, setSearch] = useState('')
  const popup = useRef<HTMLDivElement>(null)
  const matches = meetings.filter(({ title }) => fuzzyMatches(title, search))
  const projectOf = ({ project }: ListedMeeting) =>
    project && project !== DEFAULT_PROJECT_NAME ? project : t('unassignedProject')

  useFocusScope(popup)
  useEscape(onClose)
  // The parent also holds the trigger, so pressing the trigger does not count as outside.
  // Otherwise the press would close the picker and the click that follows would open it again. The
  // element is read through a function because the ref is still empty during the first render.
  useOutsidePress(() => [popup.current?.parentElement], onClose)

  return (
    <div ref={popup} className="popup agent-mention" tabIndex={-1}>
      <label className="agent-mention-search">
        <Icon name="search" size={14} />
        <input
          value={search}
          placeholder={t('meetingMentionSearchPlaceholder')}
          aria-label={t('meetingMentionSearchPlaceholder')}
          onChange={(event) => setSearch(event.target.value)}
        />
      </label>
      <div className="agent-mention-list">
        {matches.length === 0 && <p className="muted">{t('meetingMentionEmptyState')}</p>}
        {matches.map((meeting) => (
          <button
            key={meeting.id}
            type="button"
            className="menu-item"
            onClick={() => onSelect(meeting)}
          >
            <span className="ellipsis">{meeting.title}</span>
            <span className="ellipsis muted">
              {projectOf(meeting)} · {dateLabelOf(meeting, i18n.language)}
            </span>
          </button>
        ))}
      </div>
    </div>
  )
}
