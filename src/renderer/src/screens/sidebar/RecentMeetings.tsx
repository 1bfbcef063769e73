/*
 * Lists the first few meetings of the app state as buttons that open them, and marks the one that
 * is open. It does no sorting of its own, so what counts as recent is decided by the order of
 * `meetings`.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { classNames } from '@kelo/ui'
import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { tipIfClipped } from '../../components/tooltip/tip.ts'
import { once } from '../../lib/browser/doubleClick.ts'
import { dateLabelOf } from '../../lib/meetings/dateLabel.ts'
import { isDocument } from '../../lib/meetings/meetingFacts.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'

const RECENT_COUNT = 4

export function RecentMeetings() {
  const { t, i18n } = useTranslation('sidebar')
  const { openMeeting } = useAppActions()
  const headingId = useId()
  // With fewer than four meetings the slice is just shorter. It is a new array at each call, so
  // its identity says nothing about a change.
  const recent = useAppState((state) => state.meetings.slice(0, RECENT_COUNT))
  // Away from the meeting route this is false, which equals no id, so a selection that is still
  // stored marks nothing.
  const openId = useAppState((state) => state.route === 'meeting' && state.selectedMeetingId)

  // A document has no duration to show: a note reads '22 сентября', a recording '22 сентября · 30
  // мин'.
  function subline(meeting: ListedMeeting) {
    const date = dateLabelOf(meeting, i18n.language)
    if (isDocument(meeting)) return t('recentMetaNote', { date })
    return t('recentMeta', { date, min: meeting.durationMin })
  }

  return (
    <nav className="sidebar-fades" aria-labelledby={headingId}>
      <div id={headingId} className="sidebar-heading eyebrow">
        {t('recentHeader')}
      </div>
      <div className="sidebar-group">
        {recent.map((meeting) => (
          <button
            key={meeting.id}
            type="button"
            className={classNames('list-row sidebar-recent', meeting.id === openId && 'on')}
            aria-current={meeting.id === openId ? 'page' : undefined}
            onClick={once(() => openMeeting(meeting.id))}
          >
            <span className="ellipsis" {...tipIfClipped(meeting.title)}>
              {meeting.title}
            </span>
            <span className="sidebar-subline ellipsis">{subline(meeting)}</span>
          </button>
        ))}
      </div>
    </nav>
  )
}
