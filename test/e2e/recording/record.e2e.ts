import fs from 'node:fs'
import { formatNoteTc } from '@kelo/validation'
import type { Page } from '@playwright/test'
import { SAMPLE_SCRIPT } from '../../support/generatedModels/speechWav.ts'
import type { RunningKelo } from '../support/kelo.ts'
import {
  FIRST_LINE_SEC,
  liveTracks,
  notesEditor,
  prepareCapture,
  pressRecord,
  recordedSec,
  recordingScreen,
  recordMeeting,
  recordUntil,
  startRecording,
  stopRecording,
  storedMeeting,
  typeNotes,
  WHOLE_SCRIPT_SEC,
} from '../support/recording.ts'
import { expect, test } from '../support/test.ts'

const TITLE = 'Новая встреча'
const PAUSE_SEC = 3

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

function filesIn(folder: string): string[] {
  if (!fs.existsSync(folder)) return []
  const entries = fs.readdirSync(folder, { recursive: true, withFileTypes: true })
  return entries.filter((entry) => entry.isFile()).map((entry) => entry.name)
}

async function transcribeLater({ bridge }: RunningKelo, meetingId: string) {
  const { segments } = await bridge.kelo.transcribeDeferred({
    meetingId,
    jobId: crypto.randomUUID(),
  })
  return segments.map(({ text }) => text).join(' ')
}

async function untilRecognitionWaits({ host }: RunningKelo) {
  await expect.poll(() => host.heldMessages('asrWorker')).toBeGreaterThan(0)
}

for (const platform of ['darwin', 'win32'] as const) {
  test(`on ${platform}, speech, notes and a pause become a meeting`, async ({ kelo, page }) => {
    const app = await kelo.launch({ platform })
    await startRecording(page)
    expect(await liveTracks(page)).toEqual(['audio', 'audio'])
    await page.getByLabel('название встречи').fill('Планёрка')
    await typeNotes(page, '!бюджет 10к\n')
    await recordUntil(page, WHOLE_SCRIPT_SEC)

    await button(page, 'Пауза').click()
    const pausedAt = await recordedSec(page)
    await page.waitForFunction((end) => Date.now() > end, Date.now() + PAUSE_SEC * 1000)
    await typeNotes(page, 'сроки')
    await expect(notesEditor(page)).toContainText(formatNoteTc(pausedAt))
    await button(page, 'Продолжить').click()
    await recordUntil(page, pausedAt + 3)
    await button(page, 'Пауза').click()
    const total = await recordedSec(page)
    await button(page, 'Остановить и расшифровать').click()

    const meeting = await storedMeeting(app, { title: 'Планёрка', diarizationStatus: 'done' })
    expect(meeting.segments).toMatchObject(
      SAMPLE_SCRIPT.map(({ voice, text }) => ({ speakerId: `s${voice + 1}`, text })),
    )
    expect(meeting.notes).toMatchObject([
      { text: 'бюджет 10к', type: 'task' },
      { text: 'сроки', atSec: pausedAt },
    ])
    const audioSec = await app.bridge.kelo.meetingAudioDuration(meeting.id)
    expect(audioSec).toBeGreaterThan(pausedAt + 1)
    expect(audioSec).toBeLessThan(total + PAUSE_SEC - 1)
    expect(await liveTracks(page)).toEqual([])
    await expect.poll(() => filesIn(kelo.tempDir())).toEqual([])
  })
}

test('stopped from the tray on another screen, the audio and the last note are saved', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch()
  await startRecording(page)
  await page.getByText('Расшифровать после остановки').click()
  await expect(button(page, 'Остановить и сохранить')).toBeVisible()
  await recordUntil(page, FIRST_LINE_SEC)
  await typeNotes(page, '?недописан')
  await page.keyboard.press('Control+k')
  await expect(recordingScreen(page)).toBeHidden()
  await app.host.push('kelo:trayRequestStop')

  const meeting = await storedMeeting(app, { title: TITLE, hasAudio: true })
  expect(meeting).toMatchObject({ segments: [], notes: [{ text: 'недописан', type: 'question' }] })
  expect(await transcribeLater(app, meeting.id)).toContain(SAMPLE_SCRIPT[0]?.text)
})

test('a refused start and a cancel leave no track, file or meeting', async ({ kelo, page }) => {
  const app = await kelo.launch()
  await prepareCapture(page, 'denied')
  await pressRecord(page)
  await expect(page.getByRole('dialog')).toContainText('Звуку встречи')
  expect(await liveTracks(page)).toEqual([])
  await page.keyboard.press('Escape')

  await startRecording(page)
  await typeNotes(page, 'лишнее')
  await recordUntil(page, 1)
  await button(page, 'Отменить').click()
  await expect(page.getByRole('dialog')).toContainText('Заметки к этой записи тоже удалятся')
  await button(page, 'Удалить запись').click()

  await expect(page.locator('main[data-screen=library]')).toBeVisible()
  expect(await liveTracks(page)).toEqual([])
  expect(await app.bridge.kelo.listMeetings()).toEqual([])
  expect(filesIn(kelo.tempDir())).toEqual([])

  const next = await recordMeeting(page, app, { seconds: FIRST_LINE_SEC })
  expect(next.notes).toEqual([])
  expect(next.segments[0]?.text).toBe(SAMPLE_SCRIPT[0]?.text)
})

test('an unsaved recording survives a quit, a reload and a crash of recognition', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch()
  await app.host.holdWorker('asrWorker')
  await startRecording(page)
  await recordUntil(page, FIRST_LINE_SEC)
  await typeNotes(page, 'важное')
  await stopRecording(page)
  await untilRecognitionWaits(app)

  expect(await app.host.requestQuit()).toBe(false)
  const question = page.waitForEvent('dialog').then((dialog) => dialog.dismiss())
  await page.evaluate(() => location.reload())
  await question
  await app.host.crashWorker('asrWorker')

  const meeting = await storedMeeting(app, { title: TITLE, transcriptStatus: 'error' })
  expect(meeting).toMatchObject({ hasAudio: true, notes: [{ text: 'важное' }] })
  expect(await transcribeLater(app, meeting.id)).toContain(SAMPLE_SCRIPT[0]?.text)
})

test('when the meetings folder cannot be written, the audio is rescued', async ({ kelo, page }) => {
  await kelo.launch()
  await startRecording(page)
  await page.getByRole('switch').click()
  fs.rmSync(kelo.meetingsDir, { recursive: true, force: true })
  fs.writeFileSync(kelo.meetingsDir, 'a file in place of the folder')
  await recordUntil(page, 1)
  await stopRecording(page)

  await expect
    .poll(() => filesIn(`${kelo.userData}/unsaved-recordings`))
    .toEqual([expect.stringMatching(/\.wav$/)])
})
