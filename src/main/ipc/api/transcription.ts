/*
 * Connects the channels for recording, transcription, imports and model downloads to the API. The
 * two requests that end a recording go through parsedStop, which repairs details and logs lost
 * notes, while other input is checked by parsed.
 */
import * as schemas from '@kelo/validation'
import type { KeloApi } from '../../../shared/api/index.ts'
import { parsed, type SomeHandlers } from '../handlers.ts'
import { parsedStop } from './stopNotes.ts'

export function transcriptionHandlers(api: KeloApi) {
  // Moving a Stop request to plain parsed would let one bad detail, such as a broken project name,
  // cost the user the recording. Cancelling differs by job: deferred transcription and import are
  // cancelled by job id, but diarization by meeting id, although its start takes a job id as well.
  return {
    'kelo:startCapture': parsed(schemas.captureSourceSchema, (source) => api.startCapture(source)),
    'kelo:stopCapture': () => api.stopCapture(),
    'kelo:cancelRecording': () => api.cancelRecording(),
    'kelo:transcribe': parsedStop(schemas.transcribeSchema, (request) => api.transcribe(request)),
    'kelo:saveRecordingAudioOnly': parsedStop(schemas.saveRecordingAudioOnlySchema, (request) =>
      api.saveRecordingAudioOnly(request),
    ),

    'kelo:transcribeDeferred': parsed(schemas.transcribeDeferredSchema, (request) =>
      api.transcribeDeferred(request),
    ),
    'kelo:cancelTranscribeDeferred': parsed(schemas.jobIdSchema, (jobId) =>
      api.cancelTranscribeDeferred(jobId),
    ),
    'kelo:diarize': parsed(schemas.diarizeSchema, ({ meetingId, participantCount, jobId }) =>
      api.diarize(meetingId, participantCount, jobId),
    ),
    'kelo:cancelDiarization': parsed(schemas.meetingIdSchema, (id) => api.cancelDiarization(id)),

    'kelo:pickImportFile': () => api.pickImportFile(),
    'kelo:importMedia': parsed(schemas.importMediaSchema, (request) => api.importMedia(request)),
    'kelo:cancelImport': parsed(schemas.jobIdSchema, (jobId) => api.cancelImport(jobId)),
    'kelo:addNote': parsed(schemas.addNoteSchema, (request) => api.addNote(request)),

    'kelo:getModelStatus': () => api.getModelStatus(),
    'kelo:startModelDownload': () => api.startModelDownload(),
    'kelo:cancelModelDownload': () => api.cancelModelDownload(),
    'kelo:retryEmbeddingDownload': () => api.retryEmbeddingDownload(),
  } satisfies SomeHandlers
}
