import { CAPTURE_ERROR_SYSTEM_AUDIO_DENIED, type WavTracks } from '@kelo/shared-types'
import type { StopDetails } from '@kelo/validation'
import { HOST_GONE } from '../../../shared/browserHost/protocol.ts'
import { errorMessage } from '../../../shared/errors.ts'
import { withSetback } from '../../../shared/setbacks.ts'
import { logFailure } from '../lib/errors/logFailure.ts'
import { createCaptureTime } from './captureTime.ts'
import { downloadRecording } from './downloadRecording.ts'
import { handOver } from './handOver.ts'
import { followTime } from './recordingClock.ts'
import { acquireSystemAudio, type SystemAudioCheck, stopTracks } from './systemAudio.ts'
import { recordStream, type TrackRecorder } from './trackRecorder.ts'

export interface CaptureHandle {
  startedAt: number
  /** With "unknown", only the microphone is being recorded. */
  systemAudio?: SystemAudioCheck
  /** These resolve if the source drops out in the middle of the recording. */
  micLost?: Promise<void>
  systemLost?: Promise<void>
}

interface RendererCapture {
  system?: TrackRecorder
  mic?: TrackRecorder
}

function deniedError(): Error {
  const error = new Error('Kelo: meeting-sound access denied')
  error.name = CAPTURE_ERROR_SYSTEM_AUDIO_DENIED
  return error
}

async function recordMicrophone(): Promise<TrackRecorder> {
  return recordStream(await navigator.mediaDevices.getUserMedia({ audio: true }))
}

function recordMeetingSound(stream: MediaStream): TrackRecorder | undefined {
  try {
    return recordStream(stream)
  } catch (error) {
    console.warn('Kelo: system audio unavailable — recording mic only', error)
    return undefined
  }
}

/** A track that failed or stayed empty, as a silent loopback does, must not cost the other one. */
async function audioOf(recorder?: TrackRecorder): Promise<Blob | undefined> {
  const track = await recorder?.stop().catch(logFailure('stopping a track'))
  return track?.size ? track : undefined
}

/** Records the meeting sound and the microphone as two tracks, in memory until the stop. */
export function createRendererCapture() {
  let recorders: RendererCapture = {}

  function takeRecorders(): RendererCapture {
    const taken = recorders
    recorders = {}
    return taken
  }

  return {
    /** Must not be called while a capture runs or is starting. A failure leaves nothing open. */
    async start(): Promise<CaptureHandle> {
      const { verdict, stream } = await acquireSystemAudio()
      if (verdict.access === 'denied') throw deniedError()

      const mic = await recordMicrophone().catch((error) => {
        if (stream) stopTracks(stream)
        throw error
      })
      // Only now, so that both tracks begin together however long the microphone took to open.
      const system = stream && recordMeetingSound(stream)
      recorders = { mic, system }
      followTime(createCaptureTime([...mic.tracks, ...(system?.tracks ?? [])]))
      const lost = { micLost: mic.lost, systemLost: system?.lost }
      return { startedAt: Date.now(), systemAudio: verdict, ...lost }
    },

    /** With notes among its details, a recording is worth handing over even without any audio. */
    async stop(details?: StopDetails): Promise<WavTracks> {
      const bridge = window.keloCapture
      if (!bridge) throw new Error('Kelo: capture bridge unavailable')
      const taken = takeRecorders()
      const [system, mic] = await Promise.all([audioOf(taken.system), audioOf(taken.mic)])
      if (!system && !mic && !details?.notes.length) {
        throw new Error('Kelo: recording failed — no audio captured')
      }
      const startsSec = { system: taken.system?.startSec(), mic: taken.mic?.startSec() }
      const recording = { system, mic, details: details && { ...details, startsSec } }
      return handOver(bridge, recording).catch((error) => {
        if (errorMessage(error) !== HOST_GONE) throw error
        downloadRecording(recording)
        throw new Error(withSetback(HOST_GONE, 'downloaded'))
      })
    },

    pause(): void {
      recorders.system?.pause()
      recorders.mic?.pause()
    },

    resume(): void {
      recorders.system?.resume()
      recorders.mic?.resume()
    },

    cancel(): void {
      const { system, mic } = takeRecorders()
      try {
        system?.cancel()
      } finally {
        mic?.cancel()
      }
    },
  }
}
