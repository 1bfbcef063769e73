import { useTranslation } from 'react-i18next'
import { findMeeting } from '../../state/meetings/meetingList.ts'
import { useAppState } from '../../state/useApp.ts'
import { MeetingView } from './MeetingView.tsx'
import { useScreenMemory } from './useScreenMemory.ts'
import './meeting.css'

/** The screen of one meeting or document. */
export function MeetingDetail() {
  const { t } = useTranslation('meetingDetail')
  const meeting = useAppState((s) => findMeeting(s, s.selectedMeetingId))
  const memory = useScreenMemory(meeting?.id ?? null)

  if (!meeting) return <p className="meeting-not-selected muted">{t('notSelected')}</p>

  // The key is what keeps an editor, a dialog or a late answer from reaching another meeting.
  return <MeetingView key={meeting.id} meeting={meeting} memory={memory} />
}
