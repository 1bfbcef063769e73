import { z } from 'zod'
import {
  EMAIL_MAX,
  ID_MAX,
  MAX_PARTICIPANTS,
  PROJECT_NAME_MAX,
  TAG_MAX,
  TAGS_MAX_COUNT,
} from './limits.ts'
import { composedText, text, trimmedText, units } from './text.ts'

export const id = text(1, ID_MAX)
export const projectName = composedText(1, PROJECT_NAME_MAX)
export const tagList = z.array(trimmedText(1, TAG_MAX)).max(TAGS_MAX_COUNT)
export const meetingKind = z.enum(['meeting', 'note'])

/** Any 8-4-4-4-12 hexadecimal digits. `z.uuid` would also insist on a known version and variant. */
export const uuid = z.guid()
export const jobId = uuid

/** Null lets the speaker separation decide. */
export const participantCount = z.int().min(1).max(MAX_PARTICIPANTS).nullable()

/** A stored start. A later one has no four-digit year, and its end may be no date at all. */
export const startInstantMs = z
  .int()
  .positive()
  .max(Date.UTC(9999, 0, 1))

/** A UTC instant with the suffix "Z". */
export const isoDateTime = z.iso.datetime()

/** "YYYY-MM-DD" of a day that exists. */
export const isoCalendarDate = z
  .string()
  .refine((value) => z.regexes.date.test(value), 'not a valid calendar date')

export const accountEmailSchema = z
  .string()
  .trim()
  .toLowerCase()
  .check(z.email(), units(0, EMAIL_MAX))
