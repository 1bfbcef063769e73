/*
 * These tests follow a diarization run that starts alongside recognition: it may expire, be
 * joined, be cancelled, lose its meeting, crash or meet a competing re-run. The helper transcribes
 * a stop while the diarization worker is held and returns a `join` bound to that stop's job id.
 * Calling `diarize` without a job id asks for a re-run instead. Outcomes are read from the
 * meeting's status, the messages sent to workers, the remaining temp files and the notifications
 * shown.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { NO_MODELS } from '../../../../test/support/facade/profile.ts'
import { testFacade } from '../../../../test/support/facade/testFacade.ts'
import { MINUTE_MS } from '../../../shared/time.ts'

afterEach(() => void vi.useRealTimers())

/** A plain meeting whose diarization has started and will not end until it is released. */
async function plainMeeting({ fakeClock = false } = {}) {
  const app = testFacade()
  // The clock is replaced before transcription, because the expiry timer is set while `transcribe`
  // runs. Only the two timeout functions are faked.
  if (fakeClock) vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const release = app.workers.hold('diarWorker')
  const stop = app.aStop()
  const { id } = await app.api.transcribe(stop)
  const diarizer = app.workers.started.find(({ entry }) => entry === 'diarWorker')
  const join = () => app.api.diarize(id, null, stop.jobId)
  return { ...app, id, release, join, diarizerExited: diarizer?.exited }
}

test('a run that nobody joins is dropped ten minutes after recognition', async () => {
  const { join, tempFiles, workers, diarizerExited } = await plainMeeting({ fakeClock: true })

  // The run expires after 600,000 ms, so at 599,999 ms the files are still there; the next
  // millisecond abandons it.
  await vi.advanceTimersByTimeAsync(10 * MINUTE_MS - 1)
  expect(tempFiles()).toHaveLength(2)
  await vi.advanceTimersByTimeAsync(1)
  vi.useRealTimers()

  await diarizerExited
  await expect.poll(tempFiles).toEqual([])
  // The job id no longer leads to a run, so the join returns the meeting unchanged. The single
  // `diarize` message shows that it started no replacement.
  expect(await join()).toMatchObject({ diarizationStatus: 'none' })
  expect(workers.sent('diarize')).toHaveLength(1)
})

test('a run joined in the last minute may take as long as it needs, and is joined once', async () => {
  const { join, release, user } = await plainMeeting({ fakeClock: true })
  await vi.advanceTimersByTimeAsync(9 * MINUTE_MS)

  // Joining clears the expiry timer, so the run survives to 9 + 11 = 20 minutes. The second join
  // finds the run already taken and returns the stored meeting.
  const joined = join()
  expect(await join()).toMatchObject({ diarizationStatus: 'running' })
  await vi.advanceTimersByTimeAsync(11 * MINUTE_MS)
  release()

  expect(await joined).toMatchObject({ diarizationStatus: 'done' })
  expect(user.seen().notifications).toHaveLength(1)
})

test.each([
  ['cancelDiarization', 'before'],
  ['cancelDiarization', 'during'],
  ['deleteMeeting', 'before'],
  ['deleteMeeting', 'during'],
] as const)('%s %s the join stops the run and writes nothing', async (operation, moment) => {
  const { api, kelo, id, join, workers, user, ...app } = await plainMeeting()
  const joined = moment === 'during' ? join() : undefined

  await api[operation](id)

  await Promise.all([joined, app.diarizerExited])
  await expect.poll(app.tempFiles).toEqual([])
  // Without an `assign` message, the recognizer was never asked to give the words their speakers.
  expect([workers.sent('assign'), user.seen().notifications]).toEqual([[], []])
  if (operation === 'cancelDiarization') {
    expect(await join()).toMatchObject({ diarizationStatus: 'none' })
  } else {
    await expect(join()).rejects.toThrow(`Meeting not found: ${id}`)
    expect(await app.archiveAfterClose()).toEqual([])
  }
})

test('a crash of either worker is a failure, and a re-run then succeeds', async () => {
  const logged = vi.spyOn(console, 'error')
  const { api, id, join, release, workers, user } = await plainMeeting()

  const joined = join()
  workers.crash('diarWorker')
  await expect(joined).rejects.toThrow('Kelo: diarization worker exited unexpectedly')

  release()
  // This takes the words of the transcript, so that the next split has to recognise them again.
  expect(await api.diarize(id)).toMatchObject({ diarizationStatus: 'done' })
  const releaseRecognizer = workers.hold('asrWorker')
  const rerun = api.diarize(id)
  await vi.waitUntil(() => workers.sent('assign').length > 0, { timeout: 30_000 })
  workers.crash('asrWorker')
  await expect(rerun).rejects.toThrow('Kelo: the transcription worker stopped unexpectedly')
  // One line is logged for each crash. Cancels return null before the logging and add nothing
  // here.
  expect(logged.mock.calls.filter(([line]) => line === 'Kelo: diarization failed:')).toHaveLength(2)
  expect(await api.listMeetings()).toMatchObject([{ diarizationStatus: 'none' }])

  releaseRecognizer()
  // Without notification support the split still completes; only the announcement is skipped.
  user.change({ notificationsSupported: false })
  const before = user.seen().notifications
  const done = await api.diarize(id, 1)
  expect(done).toMatchObject({ diarizationStatus: 'done', participantCount: 1, speakers: [{}] })
  expect(user.seen().notifications).toEqual(before)

  user.change({ notificationsSupported: true })
  // The deletion overtakes the split, and a meeting that is no longer in the store is not
  // announced.
  await Promise.all([api.diarize(id), api.deleteMeeting(id)])
  expect(user.seen().notifications).toEqual(before)
})

test('a join that finds a re-run in flight gives up its own run', async () => {
  const { api, id, join, release, user, diarizerExited, ...app } = await plainMeeting()

  const rerun = api.diarize(id)
  // The join takes its run out of the unclaimed ones but gets "running" from the store without
  // using the turns. The claim is therefore still held when the work ends, which cancels the run
  // and lets its worker exit.
  expect(await join()).toMatchObject({ diarizationStatus: 'running' })
  await diarizerExited
  release()

  expect(await rerun).toMatchObject({ diarizationStatus: 'done' })
  expect(user.seen().notifications).toHaveLength(1)

  await api.deleteMeeting(id)
  // A notification outlives its meeting: the click still focuses the window but opens nothing.
  user.clickLastNotification()
  expect(app.focusWindow).toHaveBeenCalledOnce()
  expect(app.onOpenMeeting).not.toHaveBeenCalled()
})

test('without the models a re-run leaves the meeting as it is', async () => {
  const { api, aStop } = testFacade({ config: { models: NO_MODELS } })
  const meeting = await api.saveRecordingAudioOnly(aStop())
  expect(await api.diarize(meeting.id, 3)).toEqual(meeting)
})
