import type { CalendarEventRefInput } from '@kelo/validation'
import type { PickedFile } from '../../../../shared/api/index.ts'
import type { EventLinkFailure } from '../../lib/errors/eventLinkFailure.ts'

/** What a past calendar event gives to a file that is attached to it. */
export interface ImportPrefill {
  title: string
  startedAtMs: number
  /** For a note; a medium has a length of its own. */
  durationMin: number
  linkEventRef: CalendarEventRefInput
  eventTitle: string
}

export interface ConfirmImportOpts {
  title: string
  project: string
  /** Null is automatic. */
  participantCount?: number | null
  startedAtMs: number
  /** The start is the one that the dialog proposed. */
  undated?: boolean
  transcribe: boolean
  linkEventRef?: CalendarEventRefInput
}

export interface ConfirmNoteImportOpts {
  title: string
  project: string
  /** "YYYY-MM-DD". */
  date?: string
  /** With `durationMin`, or not at all. */
  startedAtMs?: number
  undated?: boolean
  durationMin?: number
  linkEventRef?: CalendarEventRefInput
}

/** A file in the dialog that comes before its import. */
interface PreflightFile<Opts> extends PickedFile {
  prefill?: ImportPrefill
  /** What the user had entered when the main process refused the link to the event. */
  retry?: Opts
  retryReason?: EventLinkFailure
}

export type MediaPreflight = PreflightFile<ConfirmImportOpts>
export type NotePreflight = PreflightFile<ConfirmNoteImportOpts>
