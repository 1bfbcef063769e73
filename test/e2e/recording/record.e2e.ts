/*
 * Follows recordings from the press that starts them to what is left once they have ended by a
 * stop, a cancel, a crash, a quit or a failed save. Most tests launch the app, record generated
 * speech for a few seconds, type a note and then break something at a chosen moment. The outcome
 * is read from the meetings, from the live tracks of the page and from the files on disk. Order
 * matters throughout: workers are held, answers prepared and listeners attached before the step
 * that needs them, since that step may leave no time afterwards.
 */
import fs from 'node:fs'
import { formatNoteTc } from '@kelo/validation'
import type { Download, Page } from '@playwright/test'
import { SAMPLE_SCRIPT, speechWav } from '../../support/generatedModels/speechWav.ts'
import { opusTrack } from '../../support/media.ts'
import { card } from '../library/screen.ts'
import { expectAccessible } from '../support/accessibility.ts'
import { button, mainScreen } from '../support/controls.ts'
import { floatingCard } from '../support/imports.ts'
import type { RunningKelo } from '../support/kelo.ts'
import {
  FIRST_LINE_SEC,
  liveTracks,
  notesEditor,
  prepareCapture,
  pressRecord,
  recordButton,
  recordedSec,
  recordingScreen,
  recordMeeting,
  recordUntil,
  silentLoopback,
  startRecording,
  stopRecording,
  typeNotes,
  WHOLE_SCRIPT_SEC,
  waitForMeeting,
} from '../support/recording.ts'
import { expect, test } from '../support/test.ts'

const TITLE = 'Новая встреча'
const PAUSE_SEC = 3

function filesIn(folder: string): string[] {
  // A folder that was never made counts as empty, whereas readdirSync would throw on it.
  if (!fs.existsSync(folder)) return []
  const entries = fs.readdirSync(folder, { recursive: true, withFileTypes: true })
  // The recursive listing also returns folders, which are dropped here. What remains are bare
  // names without their path, so a result can be compared with an empty list or with expected
  // names.
  return entries.filter((entry) => entry.isFile()).map((entry) => entry.name)
}

/** Has the one meeting in the library transcribed from its own screen. */
async function transcribeLater(page: Page, offer: string) {
  // The card is found by the default title, so this suits only a meeting that was not renamed. The
  // offer is the label of the button that starts recognition, which differs between audio never
  // transcribed and audio whose transcription failed.
  await card(page, TITLE).click()
  await button(page, offer).click()
  await expect(page.getByRole('main')).toContainText(SAMPLE_SCRIPT[0]?.text ?? 'a first line')
}

/** Pauses by a double click, and gives the second at which the clock has stopped. */
async function pause(page: Page): Promise<number> {
  // If the second click also counted, it would land on the button that resumes, and the recording
  // would go on. The check for that button below therefore shows that a double click pauses once.
  await button(page, 'Пауза').dblclick()
  await expect(button(page, 'Продолжить')).toBeVisible()
  return recordedSec(page)
}

/**
 * Resolves once at least one message for the recognition worker is being held back. Its callers
 * hold the worker first, so from here on the recording is stopped but certain not to be
 * transcribed yet.
 */
async function untilRecognitionWaits({ host }: RunningKelo) {
  await expect.poll(() => host.heldMessages('asrWorker')).toBeGreaterThan(0)
}

for (const platform of ['darwin', 'win32'] as const) {
  test(`on ${platform}, speech, notes and a pause become a meeting`, async ({ kelo, page }) => {
    const app = await kelo.launch({ platform })
    await prepareCapture(page)
    // A double click must not start two recordings: a second start would open more than the two
    // audio tracks expected below.
    await recordButton(page).dblclick()
    await expect(recordingScreen(page)).toBeVisible()
    expect(await liveTracks(page)).toEqual(['audio', 'audio'])
    await page.getByLabel('название встречи').fill('Планёрка')
    // The leading exclamation mark makes the note a task and is not part of the saved text, as the
    // comparison with the finished meeting shows.
    await typeNotes(page, '!бюджет 10к\n')
    await recordUntil(page, WHOLE_SCRIPT_SEC)

    // The clock of the page goes on while the computer sleeps, and the microphone does not.
    await page.evaluate(() => {
      // From here performance.now runs five hours ahead, which is 18,000 seconds. A recording
      // clock that trusted it would read far above the 60 seconds allowed after the pause.
      const awake = performance.now.bind(performance)
      performance.now = () => awake() + 5 * 3_600_000
    })
    const pausedAt = await pause(page)
    expect(pausedAt).toBeLessThan(60)
    // Date.now is not shifted by the patch above, so this really lasts three seconds. That makes
    // the pause long enough to be noticed in the length of the audio.
    await page.waitForFunction((end) => Date.now() > end, Date.now() + PAUSE_SEC * 1000)
    // Typed while the clock stands still, so the note must carry the second of the pause, both in
    // the editor and in the saved meeting.
    await typeNotes(page, 'сроки')
    await expect(notesEditor(page)).toContainText(formatNoteTc(pausedAt))
    await button(page, 'Продолжить').click()
    await recordUntil(page, pausedAt + 3)
    const total = await pause(page)
    await button(page, 'Остановить и расшифровать').click()

    const meeting = await waitForMeeting(app, { title: 'Планёрка', diarizationStatus: 'done' })
    // Voices count from 0 and speakers from 1, so voice 0 has to come back as s1.
    expect(meeting.segments).toMatchObject(
      SAMPLE_SCRIPT.map(({ voice, text }) => ({ speakerId: `s${voice + 1}`, text })),
    )
    expect(meeting.notes).toMatchObject([
      { text: 'бюджет 10к', type: 'task' },
      { text: 'сроки', atSec: pausedAt },
    ])
    const audioSec = await app.bridge.kelo.meetingAudioDuration(meeting.id)
    // The lower bound shows that sound after the pause was kept, the upper one that the pause
    // itself was not. With a pause at 20 and a total of 23, the audio must last between 21 and 25
    // seconds; with the three silent seconds recorded it would come to about 26.
    expect(audioSec).toBeGreaterThan(pausedAt + 1)
    expect(audioSec).toBeLessThan(total + PAUSE_SEC - 1)
    expect(await liveTracks(page)).toEqual([])
    await expect.poll(() => filesIn(kelo.stoppedDir)).toEqual([])
  })
}

test('meeting sound that begins late keeps its place in the recording', async ({ kelo, page }) => {
  const app = await kelo.launch({ platform: 'win32' })
  await prepareCapture(page)
  const loopback = await silentLoopback(
    page,
    speechWav([{ at: 0.5, voice: 0, text: 'hello team' }]),
  )
  await pressRecord(page)
  await recordUntil(page, 3)
  // Read just before the sound begins, this is the lower limit for the time of the line. The upper
  // limit is read just after, with two seconds added for the half second of lead-in and for
  // inexact timing. If play is called at 3, the line has to lie between 3 and 5; without the
  // silence before it, it would land near 0.
  const earliest = await recordedSec(page)
  await loopback.play()
  const latest = (await recordedSec(page)) + 2
  // Goes on beyond the upper limit, so that the line is recorded before the stop.
  await recordUntil(page, latest + 2)
  await stopRecording(page)

  const { segments } = await waitForMeeting(app, { title: TITLE, diarizationStatus: 'done' })
  expect(segments).toMatchObject([{ text: 'hello team' }])
  const tc = segments[0]?.tc ?? ''
  // The times are compared as text, which follows their order while they are written with the same
  // width. The second argument puts the actual time into the message of a failure.
  expect(tc >= formatNoteTc(earliest) && tc <= formatNoteTc(latest), tc).toBe(true)
})

test('stopped from the tray on another screen, the audio and the last note are saved', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch()
  await startRecording(page)
  // Turns transcription off for this recording. The changed label of the stop button confirms it,
  // and the meeting must then have no segments.
  await page.getByText('Расшифровать после остановки').click()
  await expect(button(page, 'Остановить и сохранить')).toBeVisible()
  await recordUntil(page, FIRST_LINE_SEC)
  // No line break follows, so the note is still being written when the recording is stopped from
  // elsewhere. It must be saved all the same, as a question because of its first character.
  await typeNotes(page, '?недописан')
  // Leaves the recording screen, so the request from the tray has to work without that screen
  // being shown.
  await page.keyboard.press('Control+k')
  await expect(recordingScreen(page)).toBeHidden()
  await app.host.push('kelo:trayRequestStop')

  const meeting = await waitForMeeting(app, { title: TITLE, hasAudio: true })
  expect(meeting).toMatchObject({ segments: [], notes: [{ text: 'недописан', type: 'question' }] })
  await transcribeLater(page, 'Расшифровать')
})

test('a refused start and a cancel leave no track, file or meeting', async ({ kelo, page }) => {
  const app = await kelo.launch()
  await prepareCapture(page, 'denied')
  await pressRecord(page)
  await expect(page.getByRole('dialog')).toContainText('Звуку встречи')
  expect(await liveTracks(page)).toEqual([])
  await page.keyboard.press('Escape')

  // Of the tracks that this start opens, the last is the microphone and the one before it the
  // meeting sound, as the two warnings show. Counting from the end keeps tracks of the refused
  // start, if there are any, from shifting them.
  await startRecording(page)
  await typeNotes(page, 'лишнее')
  await recordUntil(page, 1)
  // A track that is stopped ends its recorder just as an unplugged device does.
  await page.evaluate(() => window.openedTracks?.at(-1)?.stop())
  await expect(floatingCard(page)).toContainText('Микрофон отключился')
  await button(page, 'Скрыть').click()
  // A device that is lost ends its track, of which the recorder takes no notice.
  await page.evaluate(() => window.openedTracks?.at(-2)?.dispatchEvent(new Event('ended')))
  await expect(floatingCard(page)).toContainText('Звук встречи пропал')
  await button(page, 'Скрыть').click()
  await button(page, 'Отменить').click()
  await expect(page.getByRole('dialog')).toHaveAccessibleDescription(
    'Запись будет удалена. Вы уверены? Заметки к этой записи тоже удалятся',
  )
  await button(page, 'Удалить запись').click()

  await expect(mainScreen(page, 'library')).toBeVisible()
  expect(await liveTracks(page)).toEqual([])
  expect(await app.bridge.kelo.listMeetings()).toEqual([])
  expect(filesIn(kelo.stoppedDir)).toEqual([])

  // Records once more to show that nothing of the cancelled recording is carried over: its note
  // would appear in the notes, and its audio could displace the first line of the script.
  const next = await recordMeeting(page, app, { seconds: FIRST_LINE_SEC })
  expect(next.notes).toEqual([])
  expect(next.segments[0]?.text).toBe(SAMPLE_SCRIPT[0]?.text)
})

test('an unsaved recording survives the cancel of another, a quit, a reload and a crash of recognition', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch()
  // Keeps the first recording unfinished for as long as the test needs, so that the cancel, the
  // quit and the reload all meet it in that state.
  await app.host.holdWorker('asrWorker')
  await startRecording(page)
  await recordUntil(page, FIRST_LINE_SEC)
  await typeNotes(page, 'важное')
  await stopRecording(page)
  await untilRecognitionWaits(app)
  await startRecording(page)
  await button(page, 'Отменить').click()
  await button(page, 'Удалить запись').click()
  await expect(recordingScreen(page)).toBeHidden()

  expect(await app.host.requestQuit()).toBe(false)
  // The listener has to exist before the reload, because the page stands still until its question
  // is answered. Dismissing it keeps the page. The reload is started from inside the page since
  // page.reload would wait for a navigation that never comes.
  const question = page.waitForEvent('dialog').then((dialog) => dialog.dismiss())
  await page.evaluate(() => location.reload())
  await question
  // The held work is lost with the worker. The meeting must end in an error state but keep its
  // audio and note, which is what makes the later retry possible.
  await app.host.crashWorker('asrWorker')

  const meeting = await waitForMeeting(app, { title: TITLE, transcriptStatus: 'error' })
  expect(meeting).toMatchObject({ hasAudio: true, notes: [{ text: 'важное' }] })
  await expect(floatingCard(page)).toContainText('Запись сохранена, но не расшифрована')
  // Internal error codes and the wording of a failed call between processes must not reach the
  // user.
  await expect(floatingCard(page)).not.toContainText(/recording_|remote method/)
  await expectAccessible(floatingCard(page))
  await transcribeLater(page, 'Попробовать снова')
})

test('a page that is reloaded during a stop still guards it, and shows its meeting', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch()
  await app.host.holdWorker('asrWorker')
  await startRecording(page)
  await typeNotes(page, 'важное')
  // A project name of 1000 characters arrives during the recording. The meeting must still be
  // saved, and it ends up without a project.
  await app.host.push('kelo:trayUpdateProject', 'х'.repeat(1000))
  await recordUntil(page, FIRST_LINE_SEC)
  await stopRecording(page)
  await untilRecognitionWaits(app)
  // Accepting the question lets the reload through, unlike in the test before. The page then loses
  // what it held in memory while the recording is still being processed.
  page.once('dialog', (dialog) => dialog.accept())
  await page.reload()
  await expect(mainScreen(page, 'library')).toBeVisible()

  // The fresh page did not start this recording, yet quitting is refused until the held worker is
  // released and the meeting is done. The last line of the test shows the refusal lifted.
  expect(await app.host.requestQuit()).toBe(false)
  await app.host.releaseWorker('asrWorker')
  await expect(card(page, TITLE)).toBeVisible()
  const meeting = await waitForMeeting(app, { title: TITLE, diarizationStatus: 'done' })
  expect(meeting).toMatchObject({ project: 'Без проекта', notes: [{ text: 'важное' }] })
  expect(await app.host.requestQuit()).toBe(true)
})

test('a page that crashes right after Stop leaves a meeting with its words', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch()
  await startRecording(page)
  await recordUntil(page, FIRST_LINE_SEC)
  await stopRecording(page)
  // Waits for the first file of the stopped recording to reach the disk. A crash before that point
  // is a different case, covered by the next test.
  await expect.poll(() => filesIn(kelo.stoppedDir)).not.toEqual([])
  await app.host.crashPage()
  await page.reload()

  const meeting = await waitForMeeting(app, { title: TITLE, diarizationStatus: 'done' })
  expect(meeting.segments[0]?.text).toBe(SAMPLE_SCRIPT[0]?.text)
  await expect(card(page, TITLE)).toBeVisible()
  expect((await app.host.seen()).dialogs).toEqual([])
})

test('a page that crashes before it has handed its tracks over is no silent loss', async ({
  kelo,
  page,
}) => {
  const { host } = await kelo.launch()
  await startRecording(page)
  await recordUntil(page, 1)
  await page.evaluate(() => {
    // Reading a recorded blob now never finishes, so the page stays at processing without handing
    // any audio over. This has to be in place before the stop, which is when the tracks are read.
    Blob.prototype.arrayBuffer = () => new Promise(() => {})
  })
  await stopRecording(page)
  await expect(floatingCard(page)).toContainText('Обработка')
  // The crash itself brings up the message about the loss, so its answer is prepared beforehand.
  await host.willAnswer('confirm', false)
  await host.crashPage()
  expect((await host.seen()).dialogs).toMatchObject([{ message: 'Запись потеряна' }])
})

test('what a page had handed over of a long recording before it crashed becomes a meeting', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch()
  const track = opusTrack(speechWav(SAMPLE_SCRIPT))
  await page.evaluate(async (base64) => {
    // Nothing is recorded here: the page claims 9000 seconds, two and a half hours, and hands over
    // one part of the microphone track only. The audio crosses into the page as base64 text and is
    // turned back into bytes there.
    const details = { title: 'Планёрка', elapsedSec: 9000, transcribe: true, notes: [] }
    const bytes = Uint8Array.from(atob(base64), (char) => char.charCodeAt(0))
    const part = { recordingId: 'long', source: 'mic', bytes, details } as const
    await window.keloCapture?.persistTrackPart(part)
    window.keloCapture?.reportRecordingStatus({ phase: 'processing', elapsedSec: 9000 })
  }, Buffer.from(track).toString('base64'))
  await app.host.crashPage()
  await page.reload()

  await expect(floatingCard(page)).toContainText('«Планёрка» сохранена не целиком')
  expect((await app.host.seen()).dialogs).toEqual([])
  await waitForMeeting(app, { title: 'Планёрка', hasAudio: true })
})

test('a page whose main process has ended says so, and hands its recording to the browser', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch({ platform: 'win32' })
  await startRecording(page)
  await page.getByLabel('название встречи').fill('Планёрка')
  await typeNotes(page, '!бюджет')
  await recordUntil(page, 1)
  // SIGKILL leaves the main process no chance to clean up or to tell the page. The page has to
  // notice by itself and keep recording.
  process.kill(app.pid ?? 0, 'SIGKILL')
  await expect(floatingCard(page)).toContainText('Кело больше не работает, но запись идёт')
  await expectAccessible(floatingCard(page))

  const downloads: Download[] = []
  page.on('download', (download) => downloads.push(download))
  await stopRecording(page)
  await expect(floatingCard(page)).toContainText('Браузер скачал аудио и заметки')
  await expect.poll(() => downloads).toHaveLength(3)
  // Waiting for the path also waits for the download to finish. The size check only tells real
  // content from an almost empty file, and the comparison below fixes the order: meeting sound,
  // microphone, notes.
  const sizes = downloads.map(async (download) => [
    download.suggestedFilename(),
    fs.statSync(await download.path()).size > 50,
  ])
  expect(await Promise.all(sizes)).toEqual(
    ['Планёрка - system.webm', 'Планёрка - mic.webm', 'Планёрка.md'].map((name) => [name, true]),
  )
})

for (const transcribes of [true, false]) {
  test(`a discard that is confirmed just after Stop leaves nothing (transcribing: ${transcribes})`, async ({
    kelo,
    page,
  }) => {
    const app = await kelo.launch()
    await startRecording(page)
    if (!transcribes) await page.getByRole('switch').click()
    await typeNotes(page, 'лишнее')
    await recordUntil(page, 1)
    // The answer is prepared before the stop so that nothing delays the quit that follows, which
    // has to meet the recording while it is still being saved.
    await app.host.willAnswer('confirm', true)
    await stopRecording(page)
    await app.host.requestQuit()
    expect(await app.exited).toBe(0)

    // A second launch would bring back anything left on disk as a meeting, so the checks are made
    // after it, including the folder for rescued recordings.
    const { bridge } = await kelo.launch()
    expect(await bridge.kelo.listMeetings()).toEqual([])
    expect(filesIn(kelo.stoppedDir)).toEqual([])
    expect(filesIn(`${kelo.userData}/unsaved-recordings`)).toEqual([])
  })
}

test('when the meetings folder cannot be written, the audio and the notes are rescued', async ({
  kelo,
  page,
}) => {
  await kelo.launch()
  await startRecording(page)
  await page.getByRole('switch').click()
  fs.rmSync(kelo.meetingsDir, { recursive: true, force: true })
  // With a file where the folder was, nothing can be created below that path. This is done during
  // the recording, so the failure comes only when the meeting is saved.
  fs.writeFileSync(kelo.meetingsDir, 'a file in place of the folder')
  await typeNotes(page, '!бюджет')
  await recordUntil(page, 1)
  await stopRecording(page)

  await expect(floatingCard(page)).toContainText('Аудио и заметки лежат в папке unsaved-recordings')
  // Sorting puts the .md file before the .wav file. The rest of the list must then be exactly one
  // audio file with the same base name.
  const [document = '', ...others] = filesIn(`${kelo.userData}/unsaved-recordings`).sort()
  expect(others).toEqual([document.replace('.md', '.wav')])
  expect(fs.readFileSync(`${kelo.userData}/unsaved-recordings/${document}`, 'utf8')).toContain(
    '(задача) бюджет',
  )
})

test('a sixth recording has to wait, and a cancel from the card discards only its own', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch()
  const kept = ['b', 'c', 'd', 'e']
  // With recognition held, none of the five recordings can finish, so they pile up until the next
  // press is refused.
  await app.host.holdWorker('asrWorker')
  for (const title of ['a', ...kept]) {
    await startRecording(page)
    await page.getByLabel('название встречи').fill(title)
    await recordUntil(page, 1)
    await stopRecording(page)
  }
  await pressRecord(page)
  await expect(page.getByRole('dialog')).toHaveAccessibleName('Идёт обработка')
  // The last stop releases its tracks only once it has read their audio.
  await expect.poll(() => liveTracks(page)).toEqual([])
  await button(page, 'Понятно').click()

  await button(page, 'Отменить расшифровку').click()
  await expectAccessible(page.getByRole('dialog'))
  await button(page, 'Отменить транскрибацию').click()
  // The card was showing the first recording, a. Once that is cancelled it moves on to b, and the
  // final list must lack a alone.
  await expect(floatingCard(page)).toContainText('b · Обработка')
  await app.host.releaseWorker('asrWorker')
  await expect(floatingCard(page)).toBeHidden({ timeout: 60_000 })
  const meetings = await app.bridge.kelo.listMeetings()
  expect(meetings.map(({ title }) => title).sort()).toEqual(kept)
  await expect.poll(() => filesIn(kelo.stoppedDir)).toEqual([])
})
