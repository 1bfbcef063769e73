import { type Meeting, NO_TIMECODE } from '@kelo/shared-types'
import { timeOrderedId } from '../../../main/util/timeOrderedId.ts'
import { timedNoteDisplay } from '../noteDisplay.ts'
import { chunkNoteContent } from './chunkNoteContent.ts'
import { decodeNoteContent } from './noteContent.ts'

const NOTE_SPEAKER_ID = 'note-source'

export interface AddNoteBufferRequest {
  /** The whole content of a Markdown or text file. */
  buffer: Uint8Array
  isPlainText?: boolean
  title: string
  project: string
  /** A local date, "YYYY-MM-DD"; today when absent. */
  date?: string
  /** With `durationMin`, makes the note a timed one. Wins over `date`. */
  startedAtMs?: number
  durationMin?: number
}

/** Turns a document into a meeting of the kind "note", or throws if its content is refused. */
export function buildNoteMeeting(request: AddNoteBufferRequest): Meeting {
  const chunks = chunkNoteContent(decodeNoteContent(request.buffer))
  const id = timeOrderedId('note')
  return {
    id,
    kind: 'note',
    ...(request.isPlainText && { isPlainText: true }),
    title: request.title,
    project: request.project,
    ...schedule(request),
    source: 'Заметка',
    tags: [],
    participantIds: [],
    speakers: [{ id: NOTE_SPEAKER_ID, name: '', color: '#B08D57' }],
    segments: chunks.map((text, index) => ({
      id: `${id}-s${index}`,
      speakerId: NOTE_SPEAKER_ID,
      tc: NO_TIMECODE,
      text,
    })),
    decisions: [],
    notes: [],
    summaryGenerated: false,
    diarizationStatus: 'none',
  }
}

function schedule({ date, startedAtMs, durationMin }: AddNoteBufferRequest) {
  // With a time and no zone a date is read as local; alone it would be midnight in UTC.
  const start = new Date(startedAtMs ?? (date ? `${date}T00:00` : Date.now()))
  if (startedAtMs === undefined || durationMin === undefined) {
    return { ...timedNoteDisplay(start, 0), time: '', durationMin: 0 }
  }
  return { ...timedNoteDisplay(start, durationMin), durationMin, startedAtUtc: start.toISOString() }
}
