// A meeting cannot be recorded twice. From the moment its tracks arrive, the main process answers
// for a recording, whatever becomes of the page. Only the user's own word deletes it.

import path from 'node:path'
import type { Meeting, WavTracks } from '@kelo/shared-types'
import { type SaveRecordingAudioOnlyRequest, stopDetailsSchema } from '@kelo/validation'
import { errorMessage } from '../../../shared/errors.ts'
import { withSetback } from '../../../shared/setbacks.ts'
import { WorkerCancelledError } from '../../asr/worker/asrHost.ts'
import { SAMPLE_RATE } from '../../audio/ffmpeg.ts'
import { SOURCES, trackFile } from '../../audio/mixTracks.ts'
import {
  type Ending,
  newStopRecord,
  type StoppedRecording,
  type StoppedSound,
} from '../../audio/stoppedRecordings.ts'
import type { TrackBytes } from '../../audio/unsavedRecordings.ts'
import { isInsideRoot } from '../../util/isInsideRoot.ts'
import { createEnding, type EndingDeps } from './bringToEnd.ts'

export type Stops = ReturnType<typeof createStops>

/** Without a cause, the user has deleted the meeting since. */
function failureOf({ fate, cause = new WorkerCancelledError() }: Ending): Error {
  const message = errorMessage(cause)
  const isGone = fate === 'saved' || fate === 'discarded'
  return new Error(isGone ? message : withSetback(message, fate), { cause })
}

export function createStops(deps: EndingDeps) {
  const { store, stopped } = deps
  const { makeWav, bringToEnd, discard } = createEnding(deps)
  /** When the user last confirmed the loss of everything, on the clock that nobody sets. */
  let discardedAt = Number.NEGATIVE_INFINITY
  let sequence = 0
  let lastWav = ''

  // It has been renamed, or deleted in favour of the other one.
  store.onProjectGone((from, project) => {
    for (const recording of stopped.owed()) {
      if (recording.record.project === from) stopped.update(recording, { project })
    }
  })

  function receive({ details, ...sound }: StoppedSound, missingBytes = 0): StoppedRecording {
    const wavPath = path.join(stopped.folder, `recording-${Date.now()}-${sequence++}.wav`)
    const tracks = new Map<string, TrackBytes>()
    for (const source of SOURCES) {
      const bytes = sound[source]
      if (bytes?.length) tracks.set(trackFile(wavPath, source), bytes)
    }
    const parts = [...tracks.values()].flat()
    const trackBytes = parts.reduce((sum, { length }) => sum + length, missingBytes)
    const project = details?.project && store.currentProject(details.project)
    const record = { ...newStopRecord(details), project, trackBytes }
    // The page gives whole seconds.
    const startedAt = performance.now() - (record.elapsedSec + 1) * 1000
    if (startedAt <= discardedAt) record.state = 'discarded'
    return stopped.add({ wavPath, record, tracks })
  }

  return {
    /** Answers as soon as there is a WAV. */
    async persist(sound: StoppedSound): Promise<WavTracks> {
      const recording = receive(sound)
      const wav = makeWav(recording)
      // Without a job, the page has yet to say what it wants made of the tracks.
      if (recording.record.jobId) void bringToEnd(recording, wav)
      await wav.catch(async () => {
        throw failureOf(await (recording.ending ?? bringToEnd(recording, wav)))
      })
      lastWav = recording.wavPath
      return { path: lastWav, sampleRate: SAMPLE_RATE }
    },

    /** The page has crashed before it had sent the rest, which is a byte at least. */
    persistPart: (sound: StoppedSound) => bringToEnd(receive(sound, 1)),

    /** Joins what is under way, or begins it for a page that has told nothing before. */
    async meetingOf(request: SaveRecordingAudioOnlyRequest, transcribe: boolean): Promise<Meeting> {
      const wavPath = path.resolve(request.wavPath)
      // The path comes from the page, and what it names is read, moved and deleted.
      if (
        !isInsideRoot(stopped.folder, path.dirname(wavPath)) ||
        path.extname(wavPath) !== '.wav'
      ) {
        throw new Error('Kelo: wavPath is outside the recordings temp dir')
      }
      const recording = stopped.get(wavPath) ?? stopped.add({ wavPath, record: newStopRecord() })
      if (!recording.ending) {
        const project = store.currentProject(request.project)
        stopped.update(recording, stopDetailsSchema.parse({ ...request, project, transcribe }))
      }
      const ending = await (recording.ending ?? bringToEnd(recording))
      const meeting = store.get(recording.record.meetingId)
      if (ending.cause || !meeting) throw failureOf(ending)
      return meeting
    },

    /** The WAV that was made last. With two recordings in flight it may be the other one's. */
    lastWav: () => lastWav,

    /** Brings what earlier runs have left to its end. */
    async settleLeftovers(): Promise<void> {
      stopped.addLeftovers()
      await Promise.all(stopped.owed().map((recording) => bringToEnd(recording)))
    },

    isAnyUnderWay: () => stopped.owed().some(({ record }) => record.state === 'stopped'),

    /** The user has confirmed the loss of all that has been recorded so far. */
    discardAll(): void {
      discardedAt = performance.now()
      for (const recording of stopped.owed()) {
        if (recording.record.state === 'stopped') discard(recording)
      }
    },
    purge: stopped.purge,
    close: stopped.close,
  }
}
