/*
 * Turns a file that awaits import into the first values of its form, and the filled-in form back
 * into the options that the import is confirmed with. Media files and notes have a pair of
 * functions each. Starting values come from `retry` first, then `prefill`, then the defaults,
 * while the way back goes through `linkedEvent`, so that a retry carries no event link. Titles are
 * clamped in both directions, and an emptied one falls back to the file's name.
 */
import { MAX_NOTE_DURATION_MIN } from '@kelo/validation'
import { formatDate } from '../../../../shared/meetings/meetingDate.ts'
import { clampRecordingTitle } from '../../lib/clamp.ts'
import type {
  ConfirmImportOpts,
  ConfirmNoteImportOpts,
  MediaPreflight,
  NotePreflight,
} from '../../state/imports/preflight.ts'

const DEFAULT_DURATION_MIN = 60

export type Preflight = MediaPreflight | NotePreflight

interface Defaults {
  project: string
  nowMs: number
}

type MediaForm = Required<Omit<ConfirmImportOpts, 'linkEventRef'>>

interface NoteForm {
  title: string
  project: string
  /** The note has a start and a duration, and so a place in the calendar; else only `dateMs`. */
  timed: boolean
  dateMs: number
  startMs: number
  undated: boolean
  durationMin: number
}

/** The event that the import will be linked to. A retry comes after the link was refused. */
export const linkedEvent = ({ prefill, retry }: Preflight) => (retry ? undefined : prefill)

/**
 * Drops the last extension only when something stands before its dot: "a.b.mp3" gives "a.b", but
 * ".mp3" stays whole. If clamping leaves nothing of the stem, the full name is clamped instead.
 */
export function defaultTitle({ name }: Preflight): string {
  const nameWithoutExt = name.replace(/(?<=.)\.[^.]*$/, '')
  return clampRecordingTitle(nameWithoutExt) || clampRecordingTitle(name)
}

const titleOrDefault = (title: string, file: Preflight) =>
  clampRecordingTitle(title) || defaultTitle(file)

const initialTitle = (file: Preflight) =>
  titleOrDefault((file.retry ?? file.prefill)?.title ?? '', file)

export function initialMediaForm(
  file: MediaPreflight,
  defaults: Defaults & { transcribe: boolean },
): MediaForm {
  // `undated` depends on `prefill` alone, even when a retry supplies the start.
  const { retry, prefill } = file
  return {
    title: initialTitle(file),
    project: retry?.project ?? defaults.project,
    transcribe: retry?.transcribe ?? defaults.transcribe,
    participantCount: retry?.participantCount ?? null,
    startedAtMs: (retry ?? prefill)?.startedAtMs ?? defaults.nowMs,
    undated: !prefill,
  }
}

export function mediaImportOpts(file: MediaPreflight, form: MediaForm): ConfirmImportOpts {
  const event = linkedEvent(file)
  return {
    ...form,
    title: titleOrDefault(form.title, file),
    ...(event && { linkEventRef: event.linkEventRef }),
  }
}

export function initialNoteForm(file: NotePreflight, { project, nowMs }: Defaults): NoteForm {
  const { startedAtMs, durationMin = DEFAULT_DURATION_MIN } = file.retry ?? file.prefill ?? {}
  // `setSeconds` returns the new timestamp, so 10:07:42 becomes 10:07:00.
  const nowToMinute = new Date(nowMs).setSeconds(0, 0)
  return {
    title: initialTitle(file),
    project: file.retry?.project ?? project,
    timed: startedAtMs !== undefined,
    dateMs: startedAtMs ?? nowMs,
    startMs: startedAtMs ?? nowToMinute,
    undated: startedAtMs === undefined,
    durationMin,
  }
}

export function noteImportOpts(file: NotePreflight, form: NoteForm): ConfirmNoteImportOpts {
  const event = linkedEvent(file)
  const note = { title: titleOrDefault(form.title, file), project: form.project }
  // Without an event or a start of its own, the note sends just its day; `startMs` and
  // `durationMin` stay behind in the form.
  if (!event && !form.timed) return { ...note, date: formatDate(new Date(form.dateMs)) }

  // A linked event's start and duration win over what the form holds.
  const startedAtMs = event?.startedAtMs ?? form.startMs
  return {
    ...note,
    date: formatDate(new Date(startedAtMs)),
    startedAtMs,
    // An event may last for days; a note may not.
    durationMin: Math.min((event ?? form).durationMin, MAX_NOTE_DURATION_MIN),
    ...(form.undated && { undated: true }),
    ...(event && { linkEventRef: event.linkEventRef }),
  }
}
