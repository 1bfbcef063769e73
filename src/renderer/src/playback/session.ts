import { DEMO_MEETING_ID } from '../../../shared/demo/demoMeeting.ts'

/** "playing" only once the element has confirmed that sound runs. */
export type PlaybackStatus = 'idle' | 'loading' | 'playing' | 'paused'

/** What the player is doing. The position is no part of it, since it changes all the time. */
export interface PlaybackSession {
  /** Null exactly while "idle". */
  meetingId: string | null
  status: PlaybackStatus
  duration: number | null
  /** The meeting whose audio last failed to load. */
  failedId: string | null
  /** A recording is open, and would pick up whatever played. */
  captureBlocked: boolean
}

export type PlaybackAudio = EventTarget &
  Pick<
    HTMLAudioElement,
    | 'src'
    | 'readyState'
    | 'currentTime'
    | 'duration'
    | 'ended'
    | 'seeking'
    | 'play'
    | 'pause'
    | 'load'
    | 'removeAttribute'
  >

/** The demo's narration guides the user through a first recording, so it alone may go on. */
export function captureBlocks(session: PlaybackSession, meetingId: string | null): boolean {
  return session.captureBlocked && meetingId !== DEMO_MEETING_ID
}
