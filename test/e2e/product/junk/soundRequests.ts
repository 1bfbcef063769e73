/*
 * Builds one payload per request channel out of the identifiers and files that the caller
 * supplies. A few values, such as the title, the job id and the start time, are made once and
 * spread over the map, so requests about the same thing agree with each other. Nothing is sent
 * here: the caller gets a plain record to look channels up in. The return type checks the channel
 * names, but takes each payload as a bare `object`, so a payload of the wrong shape still
 * compiles. A channel left out is no type error either, because the record is partial.
 */
import { randomUUID } from 'node:crypto'
import { PROD_WEB_BASE_URL } from '@kelo/shared-types'
import type { RequestChannel } from '../../../../src/shared/channels/index.ts'

/** What exists for the requests to name. */
export interface Targets {
  meetingId: string
  segmentId: string
  /**
   * Passed as `meetingId` to unlinkMeeting and updateNoteSchedule, so those two act on another
   * entry than the one that the rest of the requests name.
   */
  documentId: string
  conversationId: string
  connectionId: string
  eventId: string
  /**
   * Goes into all four announcement requests.
   */
  generation: string
  /**
   * Sent whole to login and, with the consent flag added, to register. The password change does
   * not use it: its old password is a fixed text.
   */
  account: { email: string; password: string }
  /**
   * Becomes the one entry of `recipients` in both share requests that carry a list.
   */
  invitee: string
  /**
   * Paths: `audio` is imported, `document` is added as a note, and `stopped` is the recording that
   * both saveRecordingAudioOnly and transcribe name.
   */
  files: { audio: string; document: string; stopped: string }
}

/** A request that passes its schema, for each channel that takes a record. */
export function soundRequests(targets: Targets): Partial<Record<RequestChannel, object>> {
  const { meetingId, segmentId, documentId, conversationId, connectionId, eventId } = targets
  const { generation, account, files } = targets
  const [title, project, text] = ['Мишень', 'Полигон', 'Текст']
  // New on each call but shared within one map: the transcription, diarization and import requests
  // all carry this id, and the announcements reuse it as campaign and asset id, where a UUID is
  // wanted only for its form.
  const jobId = randomUUID()
  const startedAtMs = Date.now()
  // UTC text. Used for both ends of the listEvents window, which therefore has no length. Its
  // first ten characters make the day: 2025-01-31T08:00:00.000Z gives 2025-01-31, which can differ
  // from the local date.
  const now = new Date().toISOString()
  const notes = [{ id: 'n1', text, atSec: 1, type: 'task' }]
  // The part that the two ways of ending a recording have in common. One adds the notes, the other
  // a job id and a participant count.
  const stop = { wavPath: files.stopped, title, project, elapsedSec: 1, startedAtMs }
  // The same object serves askAgent and askAgentStream, so both carry request id r1, as
  // generateSummary does. Changing it for one channel would change it for the other.
  const question = { query: text, meetingId, project, requestId: 'r1' }
  const search = { query: text, project, tags: [text], meetingId }
  const recipients = [targets.invitee]

  return {
    'kelo:login': account,
    'kelo:register': { ...account, tosConsent: true },
    'kelo:updateName': { name: text },
    'kelo:changePassword': { oldPassword: 'not the password', newPassword: 'another password' },
    'kelo:resendVerificationEmail': { email: account.email },
    'kelo:account:verifyEmailCode': { code: '000000' },

    'kelo:renameProject': { oldName: project, newName: text },
    'kelo:renameMeeting': { meetingId, title },
    'kelo:setMeetingProject': { meetingId, project },
    'kelo:setMeetingTags': { meetingId, tags: [text] },
    'kelo:renameSpeaker': { meetingId, speakerId: 's1', name: text },
    'kelo:createSpeaker': { meetingId },
    'kelo:mergeSpeakers': { meetingId, fromId: 's2', intoId: 's1' },
    'kelo:editSegment': { meetingId, segmentId, text },
    'kelo:saveTranscript': {
      meetingId,
      segments: [{ id: segmentId, speakerId: 's1', tc: '00:01', text }],
    },
    'kelo:saveNotes': { meetingId, notes },
    'kelo:saveSummary': { meetingId, summaryMd: text },
    'kelo:toggleTask': { taskId: 't1' },
    'kelo:saveText': { suggestedName: title, content: text },
    'kelo:searchMeetings': search,
    'kelo:searchMeetingsForAgent': search,

    'kelo:persistRecording': { mic: new Uint8Array(3) },
    'kelo:saveRecordingAudioOnly': { ...stop, notes },
    'kelo:transcribe': { ...stop, jobId, participantCount: 2 },
    'kelo:transcribeDeferred': { meetingId, jobId },
    'kelo:diarize': { meetingId, participantCount: 2, jobId },
    'kelo:importMedia': {
      path: files.audio,
      title,
      project,
      jobId,
      startedAtMs,
      transcribe: false,
    },
    'kelo:addNote': {
      path: files.document,
      title,
      project,
      date: '2025-01-31',
      startedAtMs,
      durationMin: 5,
    },

    'kelo:generateSummary': { meetingId, templateId: 'standard', requestId: 'r1' },
    'kelo:askAgent': question,
    'kelo:askAgentStream': question,
    'kelo:createAgentConversation': { firstQuestion: text, projectId: project },
    'kelo:renameAgentConversation': { id: conversationId, title },
    'kelo:appendAgentMessage': {
      conversationId,
      question: text,
      answer: text,
      citation: [{ meetingId, title, tc: '00:01' }],
      scopeMeetingId: meetingId,
    },
    'kelo:createTemplate': { name: title, structure: text },
    'kelo:updateTemplate': { id: 'standard', patch: { name: title } },
    'kelo:trackEvent': { name: 'welcome_choice', params: { choice: 'guest' } },
    'kelo:setTitleBarTheme': { theme: 'dark', mode: 'system' },

    'kelo:calendar:connect': {
      transport: 'ics',
      url: 'https://nowhere.invalid/a.ics',
      name: title,
    },
    'kelo:calendar:rename': { connectionId, name: title },
    'kelo:calendar:refresh': { connectionId },
    'kelo:calendar:disconnect': { connectionId: 'another' },
    'kelo:calendar:listEvents': { windowStartUtc: now, windowEndUtc: now },
    'kelo:calendar:listEventsForDay': { dateIso: now.slice(0, 10) },
    'kelo:calendar:findOverlap': { instantUtc: now },
    'kelo:calendar:linkMeeting': { meetingId, connectionId, eventId, applyEventTime: true },
    'kelo:calendar:unlinkMeeting': { meetingId: documentId },
    'kelo:calendar:updateNoteSchedule': { meetingId: documentId, startedAtMs, durationMin: 30 },
    'kelo:speakerNameSuggestions': { meetingId },

    'kelo:share:attendees': { meetingId },
    'kelo:share:copyAddresses': { meetingId, recipients },
    'kelo:share:prepare': {
      meetingId,
      recipients,
      includeSummary: true,
      includeTranscript: true,
      client: 'copy',
    },

    'kelo:announcements:reserve': { generation, ready: true, blocked: false },
    'kelo:announcements:dismiss': { generation, campaignId: jobId },
    'kelo:announcements:image': { generation, campaignId: jobId, assetId: jobId },
    'kelo:announcements:external': { generation, url: PROD_WEB_BASE_URL },
  }
}
