/*
 * Draws the line of facts under the title and, beside it, the controls that tie the meeting to a
 * schedule, an event and a project. Documents and other meetings differ here: a document has one
 * phrase with its date and gets the schedule editor, the others list date, time and length.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { Icon } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { projectOf } from '../../../../../shared/meetings/projects.ts'
import { Select } from '../../../components/select/Select.tsx'
import { dateLabelOf } from '../../../lib/meetings/dateLabel.ts'
import { isDocument, isSplit } from '../../../lib/meetings/meetingFacts.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { MeetingEventChip } from '../../calendar/links/MeetingEventChip.tsx'
import { NoteScheduleEditor } from '../../calendar/links/NoteScheduleEditor.tsx'

interface MetaLineProps {
  meeting: ListedMeeting
  participantCount: number
}

/** When the meeting was and how long, followed by the chips that say where it belongs. */
export function MetaLine({ meeting, participantCount: count }: MetaLineProps) {
  const { t, i18n } = useTranslation('meetingDetail')
  const { setMeetingProject } = useAppActions()
  const projectNames = useAppState((s) => s.projectNames)
  const date = dateLabelOf(meeting, i18n.language)
  // The participants are named only once the meeting is split. Otherwise that entry is false, and
  // the filter drops it before joining, so two or three facts never end in a stray dot. With a
  // count of 3 the entry is "3", a space and the translated word.
  const facts = isDocument(meeting)
    ? [t('noteDateAdded', { date })]
    : [
        date,
        meeting.time,
        t('durationMinutes', { count: meeting.durationMin }),
        isSplit(meeting) && `${count} ${t('participant', { count })}`,
      ]

  return (
    <div className="meeting-meta">
      <p className="meeting-facts">{facts.filter(Boolean).join(' · ')}</p>
      {isDocument(meeting) && <NoteScheduleEditor note={meeting} />}
      <MeetingEventChip meeting={meeting} />
      <Select
        className="chip"
        icon={<Icon name="folder" size={14} />}
        ariaLabel={t('projectLabel')}
        options={projectNames.map((name) => ({ value: name, label: name }))}
        value={projectOf(meeting)}
        onChange={(project) => setMeetingProject(meeting.id, project)}
      />
    </div>
  )
}
