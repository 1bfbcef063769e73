/*
 * Checks the requests that read or change a stored meeting: its title, project, tags, notes,
 * speakers, transcript and summary, along with tasks, saved texts and search. Each schema is an
 * object of shared field rules, and the request type is taken from its output, so handlers see
 * values after normalising. Rules that span several fields or items, such as unique segment ids,
 * are refinements on top.
 */
import { z } from 'zod'
import { id, projectName, tagList } from '../fields.ts'
import {
  DOCUMENT_TEXT_MAX,
  FILE_NAME_MAX,
  MEETING_TITLE_MAX,
  SEARCH_QUERY_MAX,
  SEGMENT_EDIT_MAX,
  SPEAKER_NAME_MAX,
  SUMMARY_MAX,
  TIMECODE_MAX,
} from '../limits.ts'
import { meetingNotesSchema } from '../notes/schemas.ts'
import { composedText, text } from '../text.ts'

/** A bare id as the whole request, be it a meeting's, a template's or a conversation's. */
export const meetingIdSchema = id

export const renameMeetingSchema = z.object({
  meetingId: id,
  title: composedText(1, MEETING_TITLE_MAX),
})
export type RenameMeetingRequest = z.output<typeof renameMeetingSchema>

export const setMeetingProjectSchema = z.object({ meetingId: id, project: projectName })
export type SetMeetingProjectRequest = z.output<typeof setMeetingProjectSchema>

/**
 * The list has no default, so a request without tags is refused and cannot pass for one that
 * clears them.
 */
export const setMeetingTagsSchema = z.object({ meetingId: id, tags: tagList })
export type SetMeetingTagsRequest = z.output<typeof setMeetingTagsSchema>

/**
 * Notes are read strictly here: one bad note refuses the whole request, whereas a Stop request
 * repairs or drops it.
 */
export const saveNotesSchema = z.object({ meetingId: id, notes: meetingNotesSchema })
export type SaveNotesRequest = z.output<typeof saveNotesSchema>

export const createSpeakerSchema = z.object({ meetingId: id })
export type CreateSpeakerRequest = z.output<typeof createSpeakerSchema>

export const renameSpeakerSchema = z.object({
  meetingId: id,
  speakerId: id,
  name: composedText(1, SPEAKER_NAME_MAX),
})
export type RenameSpeakerRequest = z.output<typeof renameSpeakerSchema>

/**
 * Each id can be valid by itself, so only a comparison of the two finds this case.
 */
export const mergeSpeakersSchema = z
  .object({ meetingId: id, fromId: id, intoId: id })
  .refine(({ fromId, intoId }) => fromId !== intoId, 'cannot merge a speaker into itself')
export type MergeSpeakersRequest = z.output<typeof mergeSpeakersSchema>

export const editSegmentSchema = z.object({
  meetingId: id,
  segmentId: id,
  text: composedText(1, SEGMENT_EDIT_MAX),
})
export type EditSegmentRequest = z.output<typeof editSegmentSchema>

/**
 * The text has no length rule of its own and may be empty. It is composed before the total is
 * taken, so a letter sent as base and accent counts as one unit where a composed form exists.
 */
const savedSegment = z.object({
  id,
  speakerId: id,
  tc: text(1, TIMECODE_MAX),
  text: z.string().normalize(),
  ai: z.boolean().optional(),
})

// Only the total is bounded: an unsplit recording is one huge segment, a document many small ones.
export const saveTranscriptSchema = z.object({
  meetingId: id,
  segments: z
    .array(savedSegment)
    .min(1)
    .refine(
      (segments) => new Set(segments.map((segment) => segment.id)).size === segments.length,
      'duplicate segment id',
    )
    .refine(
      (segments) => segments.reduce((sum, { text }) => sum + text.length, 0) <= DOCUMENT_TEXT_MAX,
      'transcript is too long',
    ),
})
export type SaveTranscriptRequest = z.output<typeof saveTranscriptSchema>

/**
 * The lower bound of 0 lets an empty summary be saved.
 */
export const saveSummaryReqSchema = z.object({
  meetingId: id,
  summaryMd: composedText(0, SUMMARY_MAX),
})
export type SaveSummaryRequest = z.output<typeof saveSummaryReqSchema>

/**
 * There is no default for includeNotes, so it can arrive undefined. Code that reads it must test
 * for true, not for "not false".
 */
export const generateSummarySchema = z.object({
  meetingId: id,
  templateId: id,
  requestId: id.optional(),
  /** The meeting's notes leave the device only when this is true. */
  includeNotes: z.boolean().optional(),
})
export type GenerateSummaryRequest = z.output<typeof generateSummarySchema>

export const toggleTaskSchema = z.object({ taskId: id })
export type ToggleTaskRequest = z.output<typeof toggleTaskSchema>

/**
 * Name and content keep their letters as sent, unlike the composed texts above, and neither may be
 * empty.
 */
export const saveTextSchema = z.object({
  suggestedName: text(1, FILE_NAME_MAX),
  content: text(1, DOCUMENT_TEXT_MAX),
})
export type SaveTextRequest = z.output<typeof saveTextSchema>

/**
 * The project is required even when the search names a single meeting.
 */
export const searchSchema = z.object({
  /** Empty when the search filters by tags alone. */
  query: text(0, SEARCH_QUERY_MAX),
  project: projectName,
  tags: tagList.optional(),
  meetingId: id.optional(),
})
export type SearchRequest = z.output<typeof searchSchema>
