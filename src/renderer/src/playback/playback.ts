import { useSyncExternalStore } from 'react'
import { meetingAudioUrl } from '../../../shared/meetings/meetingAudioUrl.ts'
import { kelo } from '../kelo.ts'
import { useSelection } from '../lib/useSelection.ts'
import { createPlaybackController } from './controller.ts'
import type { PlaybackSession } from './session.ts'

/** The application's one player. */
export const playback = createPlaybackController({
  createAudio: () => Object.assign(new Audio(), { preload: 'metadata' }),
  audioUrl: (meetingId) => meetingAudioUrl(meetingId, window.keloHost?.meetingAudioBase),
  meetingAudioDuration: (meetingId) => kelo.meetingAudioDuration(meetingId),
})

const session = { get: playback.getSnapshot, subscribe: playback.subscribe }

export function usePlaybackSession<T>(select: (session: PlaybackSession) => T): T {
  return useSelection(session, select)
}

/** The position in whole seconds, which redraws once a second. */
export function usePlaybackSecond(): number {
  return useSyncExternalStore(playback.subscribeTime, () => Math.floor(playback.getCurrentTime()))
}

// The element's position moves between two reads, which React takes for an endless change.
let reportedTime = 0
playback.subscribeTime(() => {
  reportedTime = playback.getCurrentTime()
})

/** The exact position, which redraws several times a second. */
export function usePlaybackTime(): number {
  return useSyncExternalStore(playback.subscribeTime, () => reportedTime)
}
