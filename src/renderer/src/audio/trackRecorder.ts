import { deliveredMs } from './captureTime.ts'
import { stopTracks } from './systemAudio.ts'

const FORMATS = ['audio/webm;codecs=opus', 'audio/webm']
const CHUNK_MS = 1000

/** One source being recorded into memory. Both ways of ending it release the source. */
export interface TrackRecorder {
  tracks: MediaStreamTrack[]
  /** Resolves if the source or the recorder ends before it is told to, as with a lost device. */
  lost: Promise<void>
  /**
   * How long after the start it began, pauses left out. Its own times count from its first sound,
   * and the loopback of Windows may have none to give for a long while.
   */
  startSec(): number
  pause(): void
  resume(): void
  /** The whole track, which is empty when the source never delivered anything. */
  stop(): Promise<Blob>
  cancel(): void
}

function startRecorder(source: MediaStream, onChunk: (chunk: Blob) => void): MediaRecorder {
  try {
    const mimeType = FORMATS.find((format) => MediaRecorder.isTypeSupported(format))
    const audio = new MediaStream(source.getAudioTracks())
    const recorder = new MediaRecorder(audio, mimeType ? { mimeType } : {})
    recorder.addEventListener('dataavailable', ({ data }) => {
      if (data.size > 0) onChunk(data)
    })
    recorder.start(CHUNK_MS)
    return recorder
  } catch (error) {
    stopTracks(source)
    throw error
  }
}

/** Takes the source over: it is released even when no recorder can be started on it. */
export function recordStream(source: MediaStream): TrackRecorder {
  const chunks: Blob[] = []
  const recorder = startRecorder(source, (chunk) => chunks.push(chunk))
  const tracks = source.getAudioTracks()
  const toldToEnd = new AbortController()
  const lost = new Promise<void>((resolve) => {
    const untilThen = { signal: toldToEnd.signal }
    recorder.addEventListener('stop', () => resolve(), untilThen)
    // Chromium's recorder goes on without a word when its source has died.
    for (const track of tracks) track.addEventListener('ended', () => resolve(), untilThen)
  })

  const soundMs = () => Math.max(0, ...tracks.map(deliveredMs))
  let zeroAt = performance.now()
  let pausedAt = zeroAt
  let unrecordedMs = soundMs()
  let startSec: number | undefined
  // It comes with the first sound. A busy page hears of that late, but the sound has been counted.
  recorder.addEventListener('start', () => {
    const recordedMs = soundMs() - unrecordedMs
    startSec = Math.max(0, performance.now() - zeroAt - recordedMs) / 1000
  })

  /** The last chunk arrives just before the stop event. */
  function flush(): Promise<unknown> {
    return new Promise((resolve) => {
      recorder.addEventListener('stop', resolve, { once: true })
      recorder.stop()
    })
  }

  return {
    tracks,
    lost,
    startSec: () => startSec ?? 0,
    pause() {
      if (recorder.state !== 'recording') return
      recorder.pause()
      pausedAt = performance.now()
    },
    resume() {
      if (recorder.state !== 'paused') return
      recorder.resume()
      zeroAt += performance.now() - pausedAt
      if (startSec === undefined) unrecordedMs = soundMs()
    },
    async stop() {
      toldToEnd.abort()
      try {
        // A recorder whose device was unplugged has stopped by itself, and keeps what it got.
        if (recorder.state !== 'inactive') await flush()
        return new Blob(chunks)
      } finally {
        stopTracks(source)
      }
    },
    cancel() {
      toldToEnd.abort()
      try {
        if (recorder.state !== 'inactive') recorder.stop()
      } finally {
        stopTracks(source)
      }
    },
  }
}
