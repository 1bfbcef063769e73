import type { Meeting } from '@kelo/shared-types'
import {
  dateGroup,
  formatDate,
  formatDateLabel,
  formatTime,
} from '../../shared/meetings/meetingDate.ts'
import { timeOrderedId } from '../util/timeOrderedId.ts'
import type { NewMeetingRequest, TranscribedAudio } from './records.ts'
import { wavDurationSec } from './wav.ts'

const DEFAULT_MEETING_TITLE = 'Новая встреча'
const LOCAL_RECORDING_SOURCE = 'Локальная запись'

type MeetingHeader = Pick<
  Meeting,
  'id' | 'title' | 'date' | 'dateLabel' | 'group' | 'time' | 'durationMin' | 'source' | 'project'
>

/** The length that a meeting is listed with: the nearest whole minute, and at least one. */
export function wholeMinutes(seconds: number): number {
  return Math.max(1, Math.round(seconds / 60))
}

function buildMeetingHeader(
  { meetingId = timeOrderedId('m'), title, project }: NewMeetingRequest,
  start: Date,
  durationMin: number,
): MeetingHeader {
  return {
    id: meetingId,
    title: title?.trim() || DEFAULT_MEETING_TITLE,
    date: formatDate(start),
    dateLabel: formatDateLabel(start),
    group: dateGroup(start),
    time: formatTime(start, durationMin),
    durationMin,
    source: LOCAL_RECORDING_SOURCE,
    project,
  }
}

/** A meeting that began at `start` and whose speakers have not been told apart yet. */
export function buildMeeting(
  request: NewMeetingRequest,
  start: Date,
  { segments, speakers, durationMin }: TranscribedAudio,
): Meeting {
  return {
    ...buildMeetingHeader(request, start, durationMin),
    tags: [],
    participantIds: speakers.map((speaker) => speaker.id),
    speakers,
    segments,
    decisions: [],
    notes: [],
    summaryGenerated: false,
    diarizationStatus: 'none',
  }
}

/** A meeting to be transcribed later. `elapsedSec` counts only when the WAV cannot be read. */
export function buildAudioOnlyMeeting(
  wavPath: string,
  request: NewMeetingRequest & { elapsedSec: number },
  start: Date,
): Meeting {
  const durationMin = wholeMinutes(wavDurationSec(wavPath) ?? request.elapsedSec)
  return {
    ...buildMeeting(request, start, { segments: [], speakers: [], durationMin }),
    transcriptStatus: 'none',
  }
}
