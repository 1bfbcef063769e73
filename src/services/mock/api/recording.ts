/*
 * Stands in for capture, transcription and import by adding drafts to the shared meeting store.
 * `transcribe` stores a full draft, while the audio-only paths store the same draft stripped of
 * its transcript. Operations with no mock result reject through `unavailable`.
 */
import type { Meeting } from '@kelo/shared-types'
import type { KeloApi } from '../../../shared/api/index.ts'
import type { MockMeetingStore } from '../meetingStore.ts'
import { mockOverlays } from '../switches.ts'
import { type DraftRequest, MockTranscriber } from '../transcriber.ts'

/**
 * Being async, it rejects instead of throwing at the call, so callers handle it like any failed
 * operation.
 */
async function unavailable(operation: keyof KeloApi): Promise<never> {
  throw new Error(`${operation} is not available in the web demo`)
}

/** Recording and import. No sound is ever captured, read or kept. */
export function recordingOperations(store: MockMeetingStore) {
  // One transcriber serves all calls, because its counter is what keeps the draft ids apart.
  const transcriber = new MockTranscriber()

  // The overrides must follow the spread: they replace the tag, speakers and segments of the
  // draft, while its id, title and duration stay.
  function addAudioOnly(request: DraftRequest): Meeting {
    return store.add({
      ...transcriber.buildDraft(request),
      tags: [],
      participantIds: [],
      speakers: [],
      segments: [],
      diarizationStatus: 'none',
      transcriptStatus: 'none',
    })
  }

  return {
    startCapture: async () => ({ startedAt: Date.now() }),
    stopCapture: async () => ({
      path: '~/Documents/Кело/meetings/recording.wav',
      sampleRate: 16_000,
    }),
    transcribe: async (request) => store.add(transcriber.buildDraft(request)),
    saveRecordingAudioOnly: async (request) => addAudioOnly(request),
    transcribeDeferred: () => unavailable('transcribeDeferred'),
    diarize: async (meetingId, participantCount) => ({
      ...store.get(meetingId),
      diarizationStatus: 'done',
      ...(participantCount !== undefined && { participantCount }),
    }),

    pickImportFile: async () =>
      mockOverlays().has('pickNote') ? { path: '/demo/notes.md', name: 'notes.md' } : null,
    // Only an explicit false adds a meeting, and an omitted `transcribe` rejects. The length of 0
    // seconds ends up as a duration of 1 minute.
    importMedia: async ({ project, transcribe }) =>
      transcribe === false ? addAudioOnly({ project, elapsedSec: 0 }) : unavailable('importMedia'),
    addNote: () => unavailable('addNote'),

    hasMeetingAudio: async () => false,
    meetingAudioDuration: async () => null,
    saveMeetingAudio: async () => false,
    deleteMeetingAudio: async () => false,
  } satisfies Partial<KeloApi>
}
