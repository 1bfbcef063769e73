/*
 * Checks what the profile on disk holds after a restart: the demo meeting, and recordings caught
 * by a crash or by a failed save. Each test launches Kelo more than once on the same installation
 * and compares the archive and folders with what the earlier run left. How a run ends is part of
 * each case, since quit lets Kelo tidy up and kill does not.
 */
import { randomUUID } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import { DEMO_MEETING_ID } from '../../../src/shared/demo/demoMeeting.ts'
import { writeSampleRecording } from '../../support/generatedModels/speechWav.ts'
import { floatingCard } from '../support/imports.ts'
import { expect, test } from '../support/test.ts'

test('a fresh profile gets the demo once, and a deleted demo stays deleted', async ({ kelo }) => {
  const first = await kelo.launch({ settings: 'first run' })
  expect(await first.bridge.kelo.listMeetings()).toMatchObject([
    { id: DEMO_MEETING_ID, hasAudio: true },
  ])
  expect(await first.bridge.kelo.getSettings()).toMatchObject({ demoSeeded: true })
  await first.bridge.kelo.deleteMeeting(DEMO_MEETING_ID)
  await first.quit()

  const second = await kelo.launch()
  expect(await second.bridge.kelo.listMeetings()).toEqual([])
})

test('a recording outlives a crash of Kelo during its recognition, and an import does not', async ({
  kelo,
}) => {
  const first = await kelo.launch()
  // Held recognition keeps both jobs unfinished until the crash.
  await first.host.holdWorker('asrWorker')
  const source = writeSampleRecording(kelo.scratch('call.wav'))
  // The recording lies in Kelo's own folder for stopped recordings, while the import reads its
  // source from outside it.
  const wavPath = path.join(kelo.stoppedDir, 'stopped.wav')
  fs.cpSync(source, wavPath)
  const tempAudio = () =>
    [kelo.stoppedDir, kelo.tempDir()].flatMap((cwd) => fs.globSync('**/*.wav', { cwd }))

  const notes = [{ id: 'n1', text: 'важное' }]
  const fields = { title: 'Синк', project: 'Альфа', startedAtMs: Date.now() }
  // The crash may reject both calls; allSettled turns that into a result instead of a failure.
  const jobs = Promise.allSettled([
    first.bridge.kelo.transcribe({
      ...fields,
      jobId: randomUUID(),
      wavPath,
      elapsedSec: 11,
      notes,
    }),
    first.bridge.kelo.importMedia({
      ...fields,
      jobId: randomUUID(),
      path: source,
      transcribe: true,
    }),
  ])
  await expect.poll(() => first.host.heldMessages('asrWorker')).toBeGreaterThan(0)
  // One file is the recording itself, the other the import's temporary audio, so both jobs have
  // begun when Kelo is killed.
  await expect.poll(tempAudio).toHaveLength(2)
  await first.kill()
  await jobs

  const { bridge } = await kelo.launch()
  // Recognition and diarization run afresh after the restart, hence the longer limit. The array
  // must match in length as well, so a meeting from the import would fail here.
  await expect
    .poll(bridge.kelo.listMeetings, { timeout: 30_000 })
    .toMatchObject([
      { title: 'Синк', project: 'Альфа', notes, hasAudio: true, diarizationStatus: 'done' },
    ])
  expect(tempAudio()).toEqual([])
})

test('no quit purges a recording that could be neither stored nor rescued', async ({
  kelo,
  page,
}) => {
  const first = await kelo.launch()
  const unsaved = path.join(kelo.userData, 'unsaved-recordings')
  fs.rmSync(kelo.meetingsDir, { recursive: true })
  // Plain files stand where the folders belong, so neither the archive nor the rescue folder can
  // be written to.
  for (const folder of [kelo.meetingsDir, unsaved]) fs.writeFileSync(folder, 'a file in the way')
  const recordings = kelo.stoppedDir
  const source = writeSampleRecording(kelo.scratch('call.wav'))
  // Only stopped.wav is handed over to be saved; spare.wav shows what a quit does purge.
  for (const name of ['stopped.wav', 'spare.wav']) fs.cpSync(source, path.join(recordings, name))

  const wavPath = path.join(recordings, 'stopped.wav')
  await expect(
    first.bridge.kelo.saveRecordingAudioOnly({
      wavPath,
      project: 'Альфа',
      elapsedSec: 11,
      notes: [],
    }),
  ).rejects.toThrow()
  await first.quit()
  await (await kelo.launch()).quit()
  // Two quits later the spare is gone, while the failed recording stays, with a JSON file beside
  // it.
  expect(fs.readdirSync(recordings)).toEqual(['stopped.json', 'stopped.wav'])

  // Only the rescue folder is freed. The archive's stays blocked, so the recording has to go to
  // the former.
  fs.rmSync(unsaved)
  const last = await kelo.launch()
  await expect(floatingCard(page)).toContainText('Аудио лежит в папке unsaved-recordings')
  await last.quit()
  // The original may be purged only because the rescued copy is equal to it byte for byte.
  expect(fs.readFileSync(path.join(unsaved, 'stopped.wav')).equals(fs.readFileSync(source))).toBe(
    true,
  )
  expect(fs.existsSync(recordings)).toBe(false)
})
