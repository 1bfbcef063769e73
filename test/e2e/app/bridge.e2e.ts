// The bridge and the real main process, driven from a bare page.

import { spawnSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import fs from 'node:fs'
import type { Page } from '@playwright/test'
import type { PageObjects } from '../../../src/shared/api/index.ts'
import { writeSampleRecording } from '../../support/generatedModels/speechWav.ts'
import { withoutUi } from '../support/barePage.ts'
import type { Installation } from '../support/kelo.ts'
import { expect, test } from '../support/test.ts'

// Runs ahead of each test's launch, so no interface has loaded to subscribe or answer beside the
// test.
test.beforeEach(({ page }) => withoutUi(page))

/** The page's objects, for code that runs inside it. */
const objectsOf = (page: Page) => page.evaluateHandle(() => window as Window & PageObjects)

/**
 * Encodes the sample as Opus in WebM, read from ffmpeg's standard output. It is returned as plain
 * numbers to be handed into the page, where it becomes a Uint8Array again. ffmpeg has to be on the
 * PATH: spawnSync does not throw without it, but leaves stdout null, and the spread then fails.
 */
function sampleTrack(kelo: Installation): number[] {
  const wav = writeSampleRecording(kelo.scratch('sample.wav'))
  return [...spawnSync('ffmpeg', ['-i', wav, '-c:a', 'libopus', '-f', 'webm', '-']).stdout]
}

/**
 * Lists direct children only. Output such as "12\n34\n" gives [12, 34]; without the filter, the
 * empty piece after the last newline would become process 0.
 */
function childrenOf(pid: number | undefined, name = ''): number[] {
  const { stdout } = spawnSync('pgrep', ['-P', String(pid), name], { encoding: 'utf8' })
  return stdout.split('\n').filter(Boolean).map(Number)
}

/**
 * A zombie has ended and merely waits for its parent to collect it, so "Z+" counts as not running.
 * A process stopped by a signal has the state "T" and does count, which the import test relies on.
 */
function isRunning(pid: number): boolean {
  const state = spawnSync('ps', ['-o', 'stat=', '-p', String(pid)], {
    encoding: 'utf8',
  }).stdout.trim()
  return state !== '' && !state.startsWith('Z')
}

/**
 * Takes two tracks through saving, recognition and diarization inside the page, under one job id,
 * and returns the meeting with the phases reported on the way.
 */
async function record(page: Page, track: number[]) {
  return page.evaluate(
    async ({ objects: { kelo, keloCapture }, track, jobId }) => {
      // A set keeps the order of first arrival and folds repeated reports of a phase into one.
      const phases = new Set<string>()
      keloCapture.onTranscribeProgress(({ phase }) => phases.add(phase))
      const buffer = () => new Uint8Array(track)
      const wav = await keloCapture.persistRecording({ mic: buffer(), system: buffer() })
      const plain = await kelo.transcribe({
        jobId,
        wavPath: wav.path,
        project: 'Без проекта',
        elapsedSec: 10,
        participantCount: null,
        notes: [],
      })
      // The order of the properties matters: the phases are copied only after diarize has been
      // awaited, so its reports are among them.
      return { meeting: await kelo.diarize(plain.id, undefined, jobId), phases: [...phases] }
    },
    { objects: await objectsOf(page), track, jobId: randomUUID() },
  )
}

test('two tracks become a meeting with speakers, and a confirmed quit leaves nothing behind', async ({
  kelo,
  page,
}) => {
  const { host, bridge, pid, exited } = await kelo.launch()
  const track = sampleTrack(kelo)

  const { meeting, phases } = await record(page, track)
  expect(meeting).toMatchObject({
    diarizationStatus: 'done',
    hasAudio: true,
    speakers: [{ id: 's1' }, { id: 's2' }],
  })
  expect(phases).toEqual(['asr', 'diarization'])

  // The handle points to the live array in the page, so later reads see commands that arrive after
  // this call has returned.
  const commands = await page.evaluateHandle(
    async ({ objects: { keloCapture, keloLocale }, track }) => {
      const received: string[] = []
      keloCapture.onTrayRequestStop(() => received.push('stop'))
      keloCapture.onTrayRequestCancel(() => received.push('cancel'))
      // Work in progress is what makes the quit below ask first. The English locale set next
      // decides the wording of that question.
      keloCapture.reportRecordingStatus({ phase: 'processing', elapsedSec: 10 })
      await keloLocale.setLocale('en')
      // This recording is never transcribed, so it is the one WAV that the refused quit must leave
      // in place.
      await keloCapture.persistRecording({ mic: new Uint8Array(track) })
      return received
    },
    { objects: await objectsOf(page), track },
  )
  // Noted while the parent lives: orphans get another parent, and pgrep could no longer find them
  // by this pid.
  const workers = childrenOf(pid)
  // One more may be at work in the archive.
  expect(workers.length).toBeGreaterThanOrEqual(2)

  // The second quit brings the question forward by asking it anew.
  const question = { message: 'Quit without saving?' }
  for (const _ of [1, 2]) await host.willAnswer('confirm', 'hold')
  expect([await host.requestQuit(), await host.requestQuit()]).toEqual([false, false])
  await expect.poll(async () => (await host.seen()).dialogs).toMatchObject([question, question])
  await host.answerHeld('confirm', false)
  await host.closeWindow()
  expect(await host.window()).toMatchObject({ closed: false })
  expect(await bridge.kelo.listMeetings()).toHaveLength(1)
  expect(fs.globSync('*.wav', { cwd: kelo.stoppedDir })).toHaveLength(1)
  // A refused quit sends the page neither command.
  expect(await commands.jsonValue()).toEqual([])

  await host.willAnswer('confirm', true)
  await host.requestQuit()
  expect(await exited).toBe(0)
  // The page is told to cancel, not to stop, since the person agreed to lose what was unsaved.
  await expect.poll(() => commands.jsonValue()).toEqual(['cancel'])
  await expect.poll(() => workers.filter(isRunning)).toEqual([])
  // The confirmed quit discards the unsaved audio, while the finished meeting is still listed at
  // the next launch.
  expect(fs.existsSync(kelo.stoppedDir)).toBe(false)
  expect(await (await kelo.launch()).bridge.kelo.listMeetings()).toHaveLength(1)
})

test('a quit ends the decoding of an import', async ({ kelo }) => {
  const { host, bridge, pid, exited } = await kelo.launch()
  const source = writeSampleRecording(kelo.scratch('long.wav'))
  // A size that is not stated lets the silence go on to the file's end.
  const file = fs.openSync(source, 'r+')
  // Overwrites bytes 40 to 43, where a plain 44-byte WAV header keeps the length of its data.
  fs.writeSync(file, Buffer.alloc(4, 0xff), 0, 4, 40)
  // Growing the file fills it with zeros, which are silence, and gives the decoder enough work to
  // be caught in the act.
  fs.ftruncateSync(file, 500_000_000)
  fs.closeSync(file)

  const request = { path: source, title: 'Звонок', project: 'Альфа', startedAtMs: Date.now() }
  // The quit may reject this request at any moment. The catch is attached at once so that the
  // rejection is never unhandled.
  const refused = bridge.kelo
    .importMedia({ ...request, jobId: randomUUID(), transcribe: true })
    .catch(() => {})
  await expect.poll(() => childrenOf(pid, 'ffmpeg'), { intervals: [20] }).toHaveLength(1)
  const [decoder = 0] = childrenOf(pid, 'ffmpeg')
  // A stopped process can neither finish by itself nor act on SIGTERM until it is continued, so it
  // goes away only if the quit ends it by force.
  process.kill(decoder, 'SIGSTOP')

  expect(await host.requestQuit()).toBe(true)
  await exited
  await refused
  await expect.poll(() => isRunning(decoder)).toBe(false)
})

test('an answer streams to the page, and a cancel closes the stream', async ({
  kelo,
  page,
  backend,
}) => {
  const { bridge } = await kelo.launch()
  const { email, password } = backend.addAccount({ hasCloudConsent: true })
  await bridge.kelo.login({ email, password })
  const answer = backend.agent.live()
  // Subscribed before the question is asked, so the first delta cannot be missed.
  const deltas = await page.evaluateHandle(() => {
    const received: string[] = []
    window.keloCapture?.onAgentStreamChunk(({ delta }) => received.push(delta))
    return received
  })

  const requestId = await page.evaluate(
    ({ kelo }) => kelo.askAgentStream({ mode: 'query', query: 'Что решили?' }, () => {}),
    await objectsOf(page),
  )
  const request = await backend.waitForRequest('POST /agent/stream')
  // The request id has come back by now although no text had been sent: asking does not wait for
  // the answer.
  answer.send({ delta: 'Решили ' })
  await expect.poll(() => deltas.jsonValue()).toEqual(['Решили '])

  await bridge.kelo.cancelAgentStream(requestId)
  // The backend never ends this answer itself, so the promise settles only when the cancel closes
  // the connection.
  await request.closed
})

test('the demo meeting plays and seeks', async ({ kelo, page }) => {
  const { bridge } = await kelo.launch({ settings: { demoDecided: false } })
  const [demo] = await bridge.kelo.listMeetings()

  const played = await page.evaluate(async (id) => {
    const audio = new Audio(`${window.keloHost?.meetingAudioBase}${id}`)
    // Each call directly follows what sets off its event. Media events are delivered in a later
    // task, so the listener is in place in time.
    const next = (event: string) => new Promise((resolve) => audio.addEventListener(event, resolve))
    await next('loadedmetadata')
    audio.currentTime = 100
    await next('seeked')
    await audio.play()
    await next('timeupdate')
    // Playing on from 100 s of the 120 shows that the seek held and playback did not start over.
    return { duration: Math.round(audio.duration), isPastSeek: audio.currentTime >= 100 }
  }, demo?.id)

  expect(played).toEqual({ duration: 120, isPastSeek: true })
})

test('for a person, picking, saving and copying go through the browser', async ({
  kelo,
  page,
  context,
}) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  const { bridge } = await kelo.launch({ personal: true })

  page.once('filechooser', (chooser) =>
    chooser.setFiles({
      name: 'План #1.md',
      mimeType: 'text/markdown',
      buffer: Buffer.from('Запустить бету'),
    }),
  )
  const picked = await bridge.kelo.pickImportFile()
  const note = await bridge.kelo.addNote({
    path: picked?.path ?? '',
    title: 'План',
    project: 'Без проекта',
  })
  // The space, the # and the Cyrillic letters all have to survive the way through the browser.
  expect(picked?.name).toBe('План #1.md')
  expect(note.segments).toMatchObject([{ text: 'Запустить бету' }])

  // Waiting starts before the save, since the download may begin before saveText returns.
  const downloading = page.waitForEvent('download')
  await bridge.kelo.saveText({ suggestedName: 'Notes', content: 'Итоги' })
  const download = await downloading
  // The suggested name has no extension, and .md is added on the way.
  expect(download.suggestedFilename()).toBe('Notes.md')
  expect(fs.readFileSync(await download.path(), 'utf8')).toBe('Итоги')

  await bridge.keloClipboard.writeText('Скопировано')
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('Скопировано')
})

test('a large request arrives whole, and ahead of the small one after it', async ({
  kelo,
  page,
}) => {
  const { host } = await kelo.launch()
  // Five Cyrillic letters of two bytes each, 500,000 times over, make about 5 MB in UTF-8.
  const repeats = 500_000

  await page.evaluate(
    ({ objects: { keloClipboard }, repeats }) =>
      Promise.all([
        keloClipboard.writeText('слово'.repeat(repeats)),
        keloClipboard.writeText('after'),
      ]),
    { objects: await objectsOf(page), repeats },
  )

  const [large, small] = (await host.seen()).clipboard
  // Compared down to a boolean, so a failure does not print millions of characters.
  expect(large?.text === 'слово'.repeat(repeats)).toBe(true)
  expect(small?.text).toBe('after')
})
