/*
 * Runs deferred transcription through the API of a test facade, whose workers can be held or
 * crashed. The tests begin with a meeting saved as audio only, and leave a run unawaited where a
 * move, a crash, a cancel or a deletion has to fall into it. They then look at the meeting's
 * status, the messages sent to workers or the files left in the archive.
 */
import { randomUUID } from 'node:crypto'
import fs from 'node:fs'
import { WORKER_CANCELLED_MSG } from '@kelo/shared-types'
import { expect, test } from 'vitest'
import { testFacade } from '../../../../test/support/facade/testFacade.ts'

async function audioOnlyMeeting() {
  const app = testFacade()
  const { id } = await app.api.saveRecordingAudioOnly(app.aStop())
  const transcribe = (jobId = randomUUID()) => app.api.transcribeDeferred({ meetingId: id, jobId })
  // Reads the first meeting of the list, so it fits only while there is no other.
  const status = async () => (await app.api.listMeetings())[0]?.transcriptStatus
  return { ...app, id, transcribe, status }
}

test('an audio-only meeting is transcribed once, and its speakers join', async () => {
  const { api, id, transcribe, workers, archiveAfterClose } = await audioOnlyMeeting()
  const jobId = randomUUID()

  const first = transcribe(jobId)
  // This call has another job id, yet it joins no queue: it answers `running` while the first run
  // goes on.
  expect(await transcribe()).toMatchObject({ transcriptStatus: 'running' })
  expect(await first).toMatchObject({ transcriptStatus: 'done' })
  // Given the job id of the transcription, this takes the split that began with it, which is why
  // `diarize` is sent only once.
  expect((await api.diarize(id, null, jobId)).speakers).toHaveLength(2)
  await transcribe()

  expect(workers.sent('transcribeExisting')).toHaveLength(1)
  expect(workers.sent('diarize')).toHaveLength(1)
  expect(await archiveAfterClose()).toEqual(['audio.wav', 'meeting.md', 'transcript.raw.md'])
})

test('a meeting that changes its project in mid-run moves once the workers are done', async () => {
  const { api, kelo, id, transcribe, workers, meetingsDir } = await audioOnlyMeeting()
  const moveTo = (project: string) => api.setMeetingProject({ meetingId: id, project })
  const jobId = randomUUID()
  // The words do not wait for the speakers: `transcribed` resolves below while the diarizer is
  // still held.
  const releaseDiarizer = workers.hold('diarWorker')

  await moveTo('Альфа')
  const transcribed = transcribe(jobId)
  await moveTo('Бета')
  await transcribed
  releaseDiarizer()
  expect((await api.diarize(id, null, jobId)).speakers).toHaveLength(2)

  const splitAgain = api.diarize(id, 1)
  await moveTo('Гамма')
  expect((await splitAgain).speakers).toHaveLength(1)
  await kelo.close()
  // Looked for after the close, under the last of the three projects.
  expect(fs.globSync('гамма/*/*/audio.wav', { cwd: meetingsDir })).toHaveLength(1)
})

test('a crash ends in "error" and a cancel in "none", each without a run left', async () => {
  const { api, transcribe, status, workers } = await audioOnlyMeeting()
  // Never released, so a diarizer can end only by being stopped. The last line would hang if one
  // of the four workers were left.
  workers.hold('diarWorker')

  const crashed = transcribe()
  workers.crash('asrWorker')
  await expect(crashed).rejects.toThrow('Kelo: the transcription worker stopped unexpectedly')
  expect(await status()).toBe('error')

  const jobId = randomUUID()
  const cancelled = transcribe(jobId)
  await api.cancelTranscribeDeferred(jobId)
  await expect(cancelled).rejects.toThrow(WORKER_CANCELLED_MSG)
  expect(await status()).toBe('none')
  expect(await Promise.all(workers.started.map(({ exited }) => exited))).toHaveLength(4)
})

test('a run whose failure could not be stored can be tried again', async () => {
  const { kelo, transcribe, workers } = await audioOnlyMeeting()
  const failed = transcribe()
  // From here on no update of a meeting succeeds, so the crash cannot be stored as `error`, and
  // the caller gets the database's error instead.
  kelo.calendarDb.exec(
    "CREATE TRIGGER full BEFORE UPDATE ON meetings BEGIN SELECT raise(ABORT, 'disk full'); END",
  )
  workers.crash('asrWorker')
  await expect(failed).rejects.toThrow('disk full')

  kelo.calendarDb.exec('DROP TRIGGER full')
  expect(await transcribe()).toMatchObject({ transcriptStatus: 'done' })
})

test('deleting a meeting in mid-run cancels its jobs alone, and nothing is written back', async () => {
  const { api, id, transcribe, aStop, archiveAfterClose } = await audioOnlyMeeting()
  // The expectation is attached before the deletion, so that the rejection has a handler when it
  // comes.
  const cancelled = expect(transcribe()).rejects.toThrow(WORKER_CANCELLED_MSG)
  const other = api.transcribe(aStop({ title: 'Другая' }))

  await api.deleteMeeting(id)

  await Promise.all([cancelled, other])
  expect(await api.listMeetings()).toMatchObject([{ title: 'Другая' }])
  // One set of files, that of «Другая».
  expect(await archiveAfterClose()).toEqual(['audio.wav', 'meeting.md', 'transcript.raw.md'])
})

test('deleting a project cancels the jobs of its meetings', async () => {
  const { api, id, transcribe } = await audioOnlyMeeting()
  await api.setMeetingProject({ meetingId: id, project: 'Клиент' })
  const cancelled = expect(transcribe()).rejects.toThrow(WORKER_CANCELLED_MSG)

  await api.deleteProject('Клиент')

  await cancelled
})

test('a meeting without audio, or one that is gone, is refused', async () => {
  const { api, id, transcribe, status } = await audioOnlyMeeting()

  // The meeting outlives its audio, hence two different refusals.
  await api.deleteMeetingAudio(id)
  await expect(transcribe()).rejects.toThrow(`Kelo: meeting audio not found: ${id}`)
  expect(await status()).toBe('none')
  await api.deleteMeeting(id)
  await expect(transcribe()).rejects.toThrow(`Kelo: meeting not found: ${id}`)
})
