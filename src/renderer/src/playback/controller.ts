import { DEMO_MEETING_ID } from '../../../shared/demo/demoMeeting.ts'
import { errorName } from '../../../shared/errors.ts'
import { createGeneration, type IsCurrent } from '../../../shared/generation.ts'
import { createListeners } from '../../../shared/listeners.ts'
import { createStore } from '../lib/store.ts'
import { applyPendingSeek } from './pendingSeek.ts'
import { captureBlocks, type PlaybackAudio, type PlaybackSession } from './session.ts'

/** An element lands a seek only roughly where it was asked to. */
const INTERNAL_SEEK_EPSILON = 0.05
const SAME_POSITION = 0.000001

const NO_TRACK = { meetingId: null, status: 'idle', duration: null } as const

interface PlaybackDeps {
  createAudio(): PlaybackAudio
  audioUrl(meetingId: string): string
  /** From the file's header, which answers sooner than the element does. */
  meetingAudioDuration(meetingId: string): Promise<number | null>
}

export type PlaybackController = ReturnType<typeof createPlaybackController>

const isLength = (seconds: number | null) => Number.isFinite(seconds) && Number(seconds) > 0

/** One audio element that is never in the page, so that no change of screen stops it. */
export function createPlaybackController(deps: PlaybackDeps) {
  const audio = deps.createAudio()
  const session = createStore<PlaybackSession>({
    ...NO_TRACK,
    failedId: null,
    captureBlocked: false,
  })
  const timeListeners = createListeners()
  const startedCbs = createListeners<[meetingId: string]>()
  const endedCbs = createListeners<[meetingId: string]>()
  const seekingCbs = createListeners<[{ user: boolean }]>()
  const stoppedCbs = createListeners<[{ meetingId: string; user: boolean }]>()

  // The element answers late. Each of these tells whether an answer is still wanted.
  const durationSeeds = createGeneration()
  const playRequests = createGeneration()
  const blocks = createGeneration()
  let noBlockSinceRequest: IsCurrent = () => false

  let playRequested = false
  let internalTarget: number | null = null

  const track = () => session.get().meetingId
  const isRunning = () => ['loading', 'playing'].includes(session.get().status)

  function maySound(meetingId: string | null): meetingId is string {
    return meetingId !== null && !captureBlocks(session.get(), meetingId)
  }

  function dropPlayRequest(): void {
    playRequested = false
    playRequests.next()
  }

  function clearFailed(meetingId: string): void {
    if (session.get().failedId === meetingId) session.set({ failedId: null })
  }

  function load(meetingId: string): void {
    clearFailed(meetingId)
    if (track() === meetingId) return
    session.set({ meetingId, status: 'loading', duration: null })
    dropPlayRequest()
    internalTarget = null
    audio.src = deps.audioUrl(meetingId)
    audio.load()
    void seedDuration(meetingId)
    timeListeners.emit()
  }

  async function seedDuration(meetingId: string): Promise<void> {
    const isWanted = durationSeeds.next()
    // Without the seed, the length comes a little later from the element.
    const duration = await deps.meetingAudioDuration(meetingId).catch(() => null)
    if (isWanted() && track() !== null && isLength(duration)) session.set({ duration })
  }

  /** Without an id, resumes the current track. */
  function play(meetingId = track()): void {
    if (!maySound(meetingId)) return
    const wasLoading = track() === meetingId && session.get().status === 'loading'
    load(meetingId)
    void requestSound(wasLoading ? 'loading' : 'paused')
  }

  async function requestSound(statusOnFailure: 'loading' | 'paused'): Promise<void> {
    const isLatest = playRequests.next()
    const noBlockSince = blocks.current()
    noBlockSinceRequest = noBlockSince
    playRequested = true
    if (session.get().status !== 'playing') session.set({ status: 'loading' })

    try {
      await audio.play()
      const isWanted = noBlockSince() && (isLatest() || isRunning()) && maySound(track())
      if (!isWanted) audio.pause()
    } catch (error) {
      // A request that something else has replaced is expected to fail.
      if (!isLatest()) return
      playRequested = false
      console.error('Kelo: audio play failed', errorName(error))
      if (track() !== null) session.set({ status: statusOnFailure })
    }
  }

  function pause(): void {
    dropPlayRequest()
    audio.pause()
    if (isRunning()) session.set({ status: 'paused' })
  }

  function leaveTrack(patch?: Partial<PlaybackSession>): void {
    playRequested = false
    session.set({ ...NO_TRACK, ...patch })
    timeListeners.emit()
  }

  /** `user` is for the user's own stop control alone. */
  function stop({ user = false } = {}): void {
    const meetingId = track()
    dropPlayRequest()
    internalTarget = null
    audio.pause()
    // Makes the element let go of the file.
    audio.removeAttribute('src')
    audio.load()
    leaveTrack()
    if (meetingId !== null) stoppedCbs.emit({ meetingId, user })
  }

  function takeElementDuration(): void {
    if (track() === null || !isLength(audio.duration)) return
    durationSeeds.next()
    session.set({ duration: audio.duration })
  }

  const elementEvents = {
    playing() {
      const meetingId = track()
      if (!maySound(meetingId) || !noBlockSinceRequest()) return audio.pause()
      playRequested = false
      session.set({ status: 'playing' })
      startedCbs.emit(meetingId)
    },
    pause() {
      if (!audio.ended && session.get().status === 'playing') session.set({ status: 'paused' })
    },
    ended() {
      const meetingId = track()
      leaveTrack()
      if (meetingId !== null) endedCbs.emit(meetingId)
    },
    error() {
      if (track() !== null) leaveTrack({ failedId: track() })
    },
    durationchange: takeElementDuration,
    loadedmetadata() {
      takeElementDuration()
      if (session.get().status === 'loading' && !playRequested) session.set({ status: 'paused' })
    },
    seeking() {
      const distance = Math.abs(audio.currentTime - (internalTarget ?? Number.POSITIVE_INFINITY))
      const user = distance > INTERNAL_SEEK_EPSILON
      if (user) internalTarget = null
      seekingCbs.emit({ user })
    },
    seeked() {
      internalTarget = null
      timeListeners.emit()
    },
    timeupdate: () => timeListeners.emit(),
  }
  for (const [type, handler] of Object.entries(elementEvents)) audio.addEventListener(type, handler)

  return {
    load,
    play,
    pause,
    stop,
    clearFailed,

    /** The user's seek. It never replaces the current track. */
    seek(meetingId: string, seconds: number): void {
      if (track() === meetingId) audio.currentTime = seconds
    },

    /** A seek that `onSeeking` reports as not the user's. */
    seekInternal(seconds: number): void {
      if (track() === null || Math.abs(audio.currentTime - seconds) <= SAME_POSITION) return
      internalTarget = seconds
      audio.currentTime = seconds
    },

    /** Loads the meeting if nothing is loaded. Beside another track the seek is only consumed. */
    seekWhenReady(meetingId: string, seconds: number, onApplied: () => void): () => void {
      if (track() === null) load(meetingId)
      if (track() === meetingId) return applyPendingSeek(audio, seconds, onApplied)
      onApplied()
      return () => {}
    },

    stopIfMeeting(meetingId: string): void {
      if (track() === meetingId) stop()
    },

    /** Lifting the block resumes nothing. */
    setCaptureBlocked(captureBlocked: boolean): void {
      session.batch(() => {
        session.set({ captureBlocked })
        if (!captureBlocked || track() === DEMO_MEETING_ID) return
        blocks.next()
        pause()
      })
    },

    getCurrentTime: () => (track() === null ? 0 : audio.currentTime),
    /** True from the moment of a seek, which is before `onSeeking` tells of it. */
    isSeeking: () => audio.seeking,
    /** Sound has really begun, after a pause too. */
    onStarted: startedCbs.add,
    /** The track has played to its end. */
    onEnded: endedCbs.add,
    onSeeking: seekingCbs.add,
    onStopped: stoppedCbs.add,
    getSnapshot: session.get,
    subscribe: session.subscribe,
    subscribeTime: timeListeners.add,
  }
}
