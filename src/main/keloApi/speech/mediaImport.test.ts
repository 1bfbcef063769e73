/*
 * These tests import generated audio and video through the facade and check the stored meeting,
 * its speakers and what remains on disk. They cover both routes, with transcription and audio
 * only, and then cancels, failures and a worker crash. Holding a worker freezes an import at a
 * known stage, so that its progress, temp files and messages can be inspected before it goes on.
 */
import fs from 'node:fs'
import { WORKER_CANCELLED_MSG } from '@kelo/shared-types'
import { expect, test, vi } from 'vitest'
import { NO_MODELS } from '../../../../test/support/facade/profile.ts'
import { testFacade } from '../../../../test/support/facade/testFacade.ts'
import { SAMPLE_SCRIPT, speechWav } from '../../../../test/support/generatedModels/speechWav.ts'
import { writeMedia, writeVideo } from '../../../../test/support/media.ts'

/**
 * Built from local time (month 0 is January), so the expected date and clock time hold in any time
 * zone, while the UTC value is derived from the same instant.
 */
const START = new Date(2026, 0, 5, 9, 30)
const STARTED = { date: '2026-01-05', time: '09:30–09:31', startedAtUtc: START.toISOString() }

test('a video becomes a meeting at the chosen time, with its speakers', async () => {
  const { api, anImport, scratch, workers, tempFiles, progress } = testFacade()
  const video = writeVideo(scratch('call.mp4'), speechWav(SAMPLE_SCRIPT))
  const request = anImport({ path: video, startedAtMs: START.getTime(), participantCount: 3 })
  // Held so that the import returns its plain meeting while the speakers are still being sought.
  const releaseDiarizer = workers.hold('diarWorker')

  const plain = await api.importMedia(request)

  expect(plain).toMatchObject({ ...STARTED, title: 'Звонок', hasAudio: true, participantCount: 3 })
  expect(progress.map(({ message }) => message)).toEqual(['Расшифровываем…', undefined])
  // The diarization worker has not finished with the decoded WAV, so the file outlives the import
  // call.
  expect(tempFiles()).toEqual([expect.stringContaining(request.jobId)])

  releaseDiarizer()
  expect((await api.diarize(plain.id, undefined, request.jobId)).speakers).toHaveLength(2)
  // Removal follows the end of the run without anyone awaiting it, hence the polling. The user's
  // own video must stay.
  await expect.poll(tempFiles).toEqual([])
  expect(fs.existsSync(video)).toBe(true)
})

test('an import gets its speakers while the next one is being recognised', async () => {
  const { api, anImport, workers } = testFacade()
  const [first, second] = [anImport(), anImport()]
  const { id } = await api.importMedia(first)
  const release = workers.hold('asrWorker')
  const next = api.importMedia(second)
  // The count includes the first import's message, so 2 means that the second recognition has
  // begun.
  await vi.waitUntil(() => workers.sent('transcribe').length === 2, { timeout: 30_000 })

  expect((await api.diarize(id, undefined, first.jobId)).speakers).toHaveLength(2)
  release()
  await next
  // The first import got its speakers without any request to the recognizer, which was busy with
  // the second.
  expect(workers.sent('assign')).toEqual([])
})

test('all tracks of a file are heard, whatever their phase, at the times of the file', async () => {
  const { api, anImport, scratch } = testFacade()
  const words = speechWav([{ at: 0, voice: 0, text: 'привет коллеги' }])
  // The same words are placed at 20 s, 70 s and 80 s. The track at 70 s has its second channel
  // inverted, and the two at 80 s are inverted copies of each other, so plain summing would cancel
  // both to silence. The pair at 80 s counts as one utterance, which gives three in the expected
  // text, starting at 00:20.
  const tracks = [
    'color=size=16x16:duration=1[picture]',
    '[0]asplit=4[a][b][c][d]',
    '[a]asetpts=PTS+20/TB[late]',
    '[b]asetpts=PTS+70/TB,pan=stereo|c0=c0|c1=-1*c0[inverted]',
    '[c]asetpts=PTS+80/TB[one]',
    '[d]asetpts=PTS+80/TB,pan=mono|c0=-1*c0[other]',
  ]
  const maps = ['picture', 'late', 'inverted', 'one', 'other'].flatMap((at) => ['-map', `[${at}]`])
  const path = writeMedia(scratch('screen.mkv'), words, [
    '-filter_complex',
    tracks.join(';'),
    ...maps,
  ])

  const { segments, durationMin } = await api.importMedia(anImport({ path }))

  expect(segments).toMatchObject([
    { tc: '00:20', text: 'привет коллеги привет коллеги привет коллеги' },
  ])
  expect(durationMin).toBe(1)
})

test('without transcription only the audio is stored; a cancel stops its own decode', async () => {
  const { api, anImport, workers, tempFiles, progress } = testFacade()
  const unwanted = anImport({ transcribe: false })
  // The expectation is attached before the cancel, so the rejection already has a handler when it
  // comes.
  const cancelled = expect(api.importMedia(unwanted)).rejects.toThrow(WORKER_CANCELLED_MSG)
  const wanted = api.importMedia(anImport({ transcribe: false, startedAtMs: START.getTime() }))

  await api.cancelImport(unwanted.jobId)

  await Promise.all([cancelled, wanted])
  expect(await api.listMeetings()).toMatchObject([
    { ...STARTED, transcriptStatus: 'none', hasAudio: true },
  ])
  // Audio-only imports start no worker and report no transcription progress.
  expect([workers.started, progress, tempFiles()]).toEqual([[], [], []])
})

test('a failed import says why and leaves nothing behind', async () => {
  // The missing models matter only to the second import: the first already fails in decoding, and
  // the third asks for no transcription and fails on the meetings folder.
  const { api, anImport, scratch, ...app } = testFacade({ config: { models: NO_MODELS } })

  const silent = anImport({ path: writeVideo(scratch('silent.mp4')) })
  await expect(api.importMedia(silent)).rejects.toThrow('В файле нет звуковой дорожки')
  await expect(api.importMedia(anImport())).rejects.toThrow(/^Kelo: models are not ready$/)
  app.breakMeetingsFolder()
  await expect(api.importMedia(anImport({ transcribe: false }))).rejects.toThrow('ENOTDIR')

  expect([await api.listMeetings(), app.tempFiles(), app.unsavedFiles()]).toEqual([[], [], []])
})

test('a crash of the worker is not passed off as a cancel', async () => {
  const { api, anImport, workers, tempFiles } = testFacade()
  workers.hold('asrWorker')
  workers.hold('diarWorker')

  const imported = api.importMedia(anImport())
  await vi.waitUntil(() => workers.sent('transcribe').length > 0, { timeout: 30_000 })
  workers.crash('asrWorker')

  // The anchored pattern demands the whole message, so a cancel or a wrapped error would not pass.
  await expect(imported).rejects.toThrow(/^Kelo: the transcription worker stopped unexpectedly$/)
  expect([await api.listMeetings(), tempFiles()]).toEqual([[], []])
})

test('a picked file comes with its name, whichever the slashes', async () => {
  const { api, user } = testFacade()
  user.willAnswer('pickFile', 'C:\\Users\\a\\call.mp4')

  expect(await api.pickImportFile()).toEqual({ path: 'C:\\Users\\a\\call.mp4', name: 'call.mp4' })
  expect(await api.pickImportFile()).toBeNull()
})
