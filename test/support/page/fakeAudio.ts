/*
 * Stands in for the browser's audio element. The player's calls only change fields or add a
 * promise to `playRequests`; the test settles that promise and reports progress through `emit`.
 */
import type { PlaybackAudio } from '../../../src/renderer/src/playback/session.ts'

type Reading = Partial<
  Pick<FakeAudio, 'currentTime' | 'duration' | 'readyState' | 'ended' | 'seeking'>
>

/** An audio element that does nothing by itself: the test raises its events and answers `play`. */
export class FakeAudio extends EventTarget implements PlaybackAudio {
  src = ''
  readyState = 0
  currentTime = 0
  duration = Number.NaN
  ended = false
  seeking = false
  paused = true
  loads = 0
  readonly playRequests: PromiseWithResolvers<void>[] = []

  play(): Promise<void> {
    const request = Promise.withResolvers<void>()
    this.playRequests.push(request)
    // Changes at once, before the promise settles, and a rejected request does not set it back.
    this.paused = false
    return request.promise
  }

  pause(): void {
    this.paused = true
  }

  load(): void {
    this.loads += 1
    Object.assign(this, { readyState: 0, currentTime: 0, duration: Number.NaN, ended: false })
  }

  removeAttribute(): void {
    this.src = ''
  }

  emit(type: keyof HTMLMediaElementEventMap, reading: Reading = {}): void {
    // Assigned before the dispatch, because listeners run synchronously and read these fields.
    Object.assign(this, reading)
    this.dispatchEvent(new Event(type))
  }
}
