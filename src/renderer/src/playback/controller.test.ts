/*
 * Drives the playback controller through a fake audio element, whose events, play promises and
 * header lengths each test releases by hand. That makes late and out-of-order answers
 * reproducible: a test calls the controller, lets the element answer, then compares the snapshot,
 * the element and the recorded signals.
 */
import { describe, expect, test, vi } from 'vitest'
import { FakeAudio } from '../../../../test/support/page/fakeAudio.ts'
import { DEMO_MEETING_ID } from '../../../shared/demo/demoMeeting.ts'
import { createPlaybackController, type PlaybackController } from './controller.ts'

/**
 * Promise callbacks run before the next immediate, so the controller has handled a settled answer
 * by the time this resolves.
 */
const answersArrive = () => new Promise(setImmediate)

function createPlayer() {
  const audio = new FakeAudio()
  // One entry for each track loaded, in order of loading, so that a test can answer an older
  // request after a newer one.
  const seeds: PromiseWithResolvers<number | null>[] = []
  const player = createPlaybackController({
    createAudio: () => audio,
    audioUrl: (id) => `audio/${id}`,
    meetingAudioDuration() {
      const seed = Promise.withResolvers<number | null>()
      seeds.push(seed)
      return seed.promise
    },
  })
  const signals: string[] = []
  player.onStarted((id) => signals.push(`started ${id}`))
  player.onEnded((id) => signals.push(`ended ${id}`))
  player.onStopped(({ meetingId, user }) => signals.push(`stopped ${meetingId} ${user}`))
  return { audio, player, seeds, signals, status: () => player.getSnapshot().status }
}

test('a track plays, pauses, resumes without loading again, and ends', () => {
  const { audio, player, signals } = createPlayer()
  const statuses: string[] = []
  player.subscribe(() => statuses.push(player.getSnapshot().status))

  // With no track there is nothing to resume, so this adds no status.
  player.play()
  player.play('a')
  audio.emit('loadedmetadata')
  audio.emit('playing')
  audio.emit('timeupdate', { currentTime: 3.7 })
  expect(player.getCurrentTime()).toBe(3.7)
  player.pause()
  player.play()
  audio.emit('playing')
  // An element also pauses when it reaches its end. With `ended` set that is ignored, or a
  // "paused" would stand before "idle" in the list.
  audio.emit('pause', { ended: true })
  audio.emit('ended')

  expect(statuses).toEqual(['loading', 'playing', 'paused', 'loading', 'playing', 'idle'])
  expect(signals).toEqual(['started a', 'started a', 'ended a'])
  expect([audio.src, audio.loads, player.getCurrentTime()]).toEqual(['audio/a', 1, 0])
})

test('a stop lets go of the file, and tells whose it was', () => {
  const { audio, player, signals } = createPlayer()
  // Nothing is loaded yet, so no "stopped" signal follows.
  player.stop()
  player.load('a')
  player.stopIfMeeting('b')
  player.stop({ user: true })
  player.load('b')
  player.stopIfMeeting('b')
  expect(signals).toEqual(['stopped a true', 'stopped b false'])
  expect(audio.src).toBe('')
})

test('a refused start leaves the track paused; a file that fails is marked until tried again', async () => {
  const { audio, player, status } = createPlayer()
  player.play('a')
  audio.playRequests[0]?.reject(new Error('not allowed'))
  await answersArrive()
  expect(status()).toBe('paused')

  audio.emit('error')
  // Only the failed track's own id clears the mark, so "a" stays marked.
  player.clearFailed('b')
  expect(player.getSnapshot()).toMatchObject({ meetingId: null, status: 'idle', failedId: 'a' })
  player.play('a')
  expect(player.getSnapshot().failedId).toBeNull()
})

test('the length comes from the header until the element knows better', async () => {
  const { audio, player, seeds } = createPlayer()
  async function seed(index: number, seconds: number) {
    seeds[index]?.resolve(seconds)
    await answersArrive()
    return player.getSnapshot().duration
  }

  player.load('a')
  player.load('b')
  expect(await seed(1, 120)).toBe(120)
  // An endless length is not taken, so the 120 from the header stands.
  audio.emit('durationchange', { duration: Number.POSITIVE_INFINITY })
  // The answer for "a" comes after "b" was loaded and is dropped.
  expect(await seed(0, 999)).toBe(120)

  player.load('c')
  // A usable length from the element retires the pending header request, so the later 70 changes
  // nothing.
  audio.emit('durationchange', { duration: 50 })
  expect(await seed(2, 70)).toBe(50)
})

describe('sound that nobody wants any more', () => {
  test.each<[string, (player: PlaybackController) => void]>([
    ['stop', (player) => player.stop()],
    ['pause', (player) => player.pause()],
    ['recording', (player) => player.setCaptureBlocked(true)],
  ])('a start that succeeds after a %s is silenced', async (_, interrupt) => {
    const { audio, player, status } = createPlayer()
    player.play('a')
    interrupt(player)
    // Imitates an element that starts sounding although it was told to pause; the controller has
    // to pause it again once the play promise resolves.
    audio.paused = false
    audio.playRequests[0]?.resolve()
    await answersArrive()
    expect(audio.paused).toBe(true)
    expect(['idle', 'paused']).toContain(status())
  })

  test('a recording blocks every track, and what was asked before it stays silent afterwards', () => {
    const { audio, player, signals } = createPlayer()
    player.play('a')
    player.setCaptureBlocked(true)
    player.play('b')
    player.setCaptureBlocked(false)
    // The block is lifted, but this sound was requested before it, so it is paused without a
    // "started" signal.
    audio.emit('playing')
    expect(player.getSnapshot()).toMatchObject({ meetingId: 'a', status: 'paused' })
    // The single play request is that of "a"; "b" was refused before it could load.
    expect([signals, audio.playRequests.length]).toEqual([[], 1])

    player.play()
    audio.emit('playing')
    expect(signals).toEqual(['started a'])
  })

  test('but the demo narrates on through a recording', async () => {
    const { audio, player, status } = createPlayer()
    player.play(DEMO_MEETING_ID)
    // For the demo the block is recorded, but the running request is neither paused nor outdated.
    player.setCaptureBlocked(true)
    audio.playRequests[0]?.resolve()
    await answersArrive()
    audio.emit('playing')
    expect([audio.paused, status()]).toEqual([false, 'playing'])
  })
})

describe('seeking', () => {
  test('waits for the length, happens once, and never disturbs another track', () => {
    const { audio, player, status } = createPlayer()
    const onApplied = vi.fn()
    player.seekWhenReady('a', 42, onApplied)
    const callOff = player.seekWhenReady('a', 7, onApplied)
    // Calls off only the second seek, so 42 is applied and 7 never is.
    callOff()
    expect(onApplied).not.toHaveBeenCalled()
    audio.emit('loadedmetadata', { readyState: 1 })
    // A repeated event must not apply the seek again.
    audio.emit('loadedmetadata')
    expect([audio.currentTime, status(), onApplied.mock.calls.length]).toEqual([42, 'paused', 1])

    player.seek('b', 30)
    // Another track is current, so the position stays at 42, yet the callback runs and the count
    // reaches 2.
    player.seekWhenReady('b', 99, onApplied)
    expect([audio.currentTime, audio.src, onApplied.mock.calls.length]).toEqual([42, 'audio/a', 2])
  })

  test("tells the user's seeks from the application's own", () => {
    const { audio, player } = createPlayer()
    const byUser: boolean[] = []
    player.onSeeking(({ user }) => byUser.push(user))
    player.load('a')

    player.seekInternal(10)
    // Off by 0.04, within the tolerance of 0.05, so it still counts as the application's own.
    audio.emit('seeking', { currentTime: 10.04 })
    audio.emit('seeked')
    // The finished seek has cleared the target, so this one counts as the user's.
    audio.emit('seeking')
    player.seekInternal(20)
    // Far from the target of 20, so the user has stepped in and the target is dropped. Even the
    // later arrival at 20 then counts as the user's.
    audio.emit('seeking', { currentTime: 50 })
    audio.emit('seeking', { currentTime: 20 })
    expect(byUser).toEqual([false, true, true, true])
  })
})
