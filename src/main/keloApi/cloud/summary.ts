import { randomUUID } from 'node:crypto'
import type { Meeting, MeetingNote, Speaker } from '@kelo/shared-types'
import {
  AGENT_TRANSCRIPT_MAX_CHARS,
  AGENT_TRANSCRIPT_MAX_SECONDS,
  type AgentAnswer,
  type AgentSummaryNote,
  type AgentSummaryRequest,
  type GenerateSummaryRequest,
  SPEAKER_NAME_MAX,
  sortNotes,
} from '@kelo/validation'
import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import { errorName } from '../../../shared/errors.ts'
import type { BackendClient } from '../../backend/backendClient.ts'
import { renderRawTranscriptMd } from '../../store/files/markdown.ts'
import type { AbortTracker } from '../abortTracker.ts'
import { distinctNames } from '../library/speakerNameAttribution.ts'
import { nameSpeakers } from '../library/speakerNames.ts'
import { type Members, requireMeeting } from '../members.ts'
import type { AccountState } from './accountState.ts'
import { estimateNoteDurationSec } from './textDuration.ts'

interface SummaryDeps {
  backend: BackendClient
  account: Pick<AccountState, 'withConsent'>
  agentRequests: AbortTracker
  store: Pick<RealMeetingStore, 'get' | 'setSummary' | 'renameSpeaker' | 'mergeSpeakers'>
}

function toWireNotes(notes: MeetingNote[]): AgentSummaryNote[] {
  return sortNotes(notes).map(({ atSec, type, text }) => ({ atSec, type, text }))
}

/** A document has no audio, so it counts as long as it would take to say. */
function transcriptionSeconds(meeting: Meeting, transcript: string): number {
  const seconds =
    meeting.kind === 'note' ? estimateNoteDurationSec(transcript) : meeting.durationMin * 60
  return Math.min(Math.max(Math.round(seconds), 0), AGENT_TRANSCRIPT_MAX_SECONDS)
}

function summaryRequest(
  meeting: Meeting,
  { templateId, includeNotes }: GenerateSummaryRequest,
  requestId: string,
): AgentSummaryRequest {
  const transcript = renderRawTranscriptMd(meeting)
  if (transcript.length > AGENT_TRANSCRIPT_MAX_CHARS) {
    throw new Error('Kelo: the text is too long for a summary [transcript_too_long]')
  }
  const notes = includeNotes ? toWireNotes(meeting.notes) : []
  return {
    mode: 'summary',
    templateId,
    transcript,
    meetingId: meeting.id,
    requestId,
    transcriptionSeconds: transcriptionSeconds(meeting, transcript),
    ...(notes.length > 0 && { notes }),
  }
}

function speakersFingerprint(speakers: Speaker[]): string {
  return speakers.map(({ id, name }) => `${id}:${name}`).join('|')
}

export function summaryMembers({ backend, account, agentRequests, store }: SummaryDeps) {
  /** The last request of each meeting. */
  const lastRequests = new Map<string, string>()

  /** The names apply only to the speakers that the summary was made from. */
  function applyNames(reply: AgentAnswer, asSent: Meeting, saved: Meeting): Meeting {
    const proposed = Object.values(reply.speakerNames ?? {})
    const names = distinctNames([...(reply.mentionedNames ?? []), ...proposed]).filter(
      (name) => name.length <= SPEAKER_NAME_MAX,
    )
    if (names.length === 0) {
      console.info('Kelo: summary speaker names — none in reply')
      return saved
    }
    if (speakersFingerprint(saved.speakers) !== speakersFingerprint(asSent.speakers)) {
      console.info('Kelo: summary speaker names — speakers changed during the request, skipped')
      return saved
    }
    return nameSpeakers(store, saved, names)
  }

  async function makeSummary(request: GenerateSummaryRequest): Promise<Meeting> {
    const meeting = requireMeeting(store, request.meetingId)
    if ((meeting.transcriptStatus ?? 'done') !== 'done') {
      throw new Error(`Kelo: meeting is not transcribed yet: ${meeting.id}`)
    }

    const { requestId = randomUUID() } = request
    // A reloaded page has forgotten that it asked. A late answer would replace the newer one.
    agentRequests.abort(lastRequests.get(meeting.id) ?? '')
    lastRequests.set(meeting.id, requestId)
    const reply = await agentRequests.track(requestId, (signal) =>
      backend.agent(summaryRequest(meeting, request, requestId), signal),
    )
    if (reply.kind !== 'answer') {
      throw new Error(`Kelo: unexpected agent reply kind for summary: ${reply.kind}`)
    }
    // Storing it would wipe the earlier summary, and the user's edits with it.
    if (!reply.a?.trim()) throw new Error('Kelo: empty summary reply')

    const saved = store.setSummary(meeting.id, reply.a)
    try {
      return applyNames(reply, meeting, saved)
    } catch (error) {
      // The summary is stored, and names are only a bonus.
      console.error(`Kelo: applying summary speaker names failed (${errorName(error)})`)
      return store.get(meeting.id) ?? saved
    }
  }

  return {
    generateSummary: (request) => account.withConsent(() => makeSummary(request)),

    listTemplates: () => backend.listTemplates(),
    createTemplate: (request) => backend.createTemplate(request),
    async updateTemplate(id, patch) {
      await backend.updateTemplate(id, patch)
      return patch
    },
    deleteTemplate: (id) => backend.deleteTemplate(id),
  } satisfies Members
}
