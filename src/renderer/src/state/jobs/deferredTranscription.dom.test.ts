/*
 * Runs deferred transcription in a started app whose meetings 'a' and 'b' have audio but no
 * transcript. Requests are settled one by one through `answer`, and `progress` pairs each
 * meeting's stored status with the place of its job, so both are checked together.
 */
import { WORKER_CANCELLED_MSG } from '@kelo/shared-types'
import { expect, test } from 'vitest'
import { aMeeting } from '../../../../../test/support/builders.ts'
import { startRecordingApp } from '../../../../../test/support/page/recordingApp.ts'
import { meetingTranscriptionJob } from './slots.ts'

async function setUp() {
  const meetings = ['a', 'b'].map((id) => aMeeting({ id, transcriptStatus: 'none' }))
  const app = await startRecordingApp({ state: { meetings } })
  const progress = () =>
    app
      .state()
      .meetings.map((m) => [m.transcriptStatus, meetingTranscriptionJob(app.state(), m.id)])
  return { ...app, progress }
}

test('each meeting is transcribed once, and then split under the same job id', async () => {
  const { actions, kelo, answer, progress } = await setUp()
  // The second call for each id finds its unfinished job and returns, so four calls make two
  // requests.
  for (const id of 'aabb') actions.transcribeMeeting(id)
  expect(kelo.transcribeDeferred).toHaveBeenCalledTimes(2)

  await answer(aMeeting({ id: 'a', transcriptStatus: 'done' }))
  const jobId = kelo.transcribeDeferred.mock.calls[0]?.[0].jobId
  expect(kelo.diarize).toHaveBeenCalledExactlyOnceWith('a', null, jobId)
  // The split of 'a' keeps its place on the card, so 'b' still waits.
  expect(progress()).toEqual([
    ['done', null],
    ['running', 'queued'],
  ])
})

test("the card's cancel takes effect when the request settles, without a word", async () => {
  const { actions, kelo, answer, progress, state } = await setUp()
  for (const id of 'ab') actions.transcribeMeeting(id)
  actions.cancelImportJob()
  expect(kelo.cancelTranscribeDeferred).toHaveBeenCalledExactlyOnceWith(state().importJob?.jobId)
  // Cancelling only sends the request; status and card stay until the transcription itself is
  // refused.
  expect(progress()[0]).toEqual(['running', 'active'])

  await answer(WORKER_CANCELLED_MSG)
  expect(progress()).toEqual([
    ['none', null],
    ['running', 'active'],
  ])
})

test('a failure is shown, and can be tried again', async () => {
  const { actions, answer, progress, state } = await setUp()
  actions.transcribeMeeting('a')
  await answer('worker crashed')
  expect(state().importJob?.message?.()).toBe('Не удалось расшифровать встречу')
  expect(progress()[0]).toEqual(['error', null])

  // An error card does not count as a job under way, so the same meeting can start again and take
  // the card's place.
  actions.transcribeMeeting('a')
  expect(progress()[0]).toEqual(['running', 'active'])
})
