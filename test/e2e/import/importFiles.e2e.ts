/*
 * Takes files through every step of an import, from the picker, a drop or the system to a finished
 * meeting, an error card or a place in the queue. Sample media are generated into scratch paths,
 * handed to the app, confirmed in the dialog, and the stored meeting is then read back through the
 * bridge. Recognition runs in the background, so the tests wait for a meeting to reach a state
 * before they compare it.
 */
import fs from 'node:fs'
import path from 'node:path'
import {
  SAMPLE_SCRIPT,
  speechWav,
  writeSampleRecording,
} from '../../support/generatedModels/speechWav.ts'
import { writeVideo } from '../../support/media.ts'
import { expectAccessible } from '../support/accessibility.ts'
import { button } from '../support/controls.ts'
import {
  confirmImport,
  dropFile,
  floatingCard,
  importDialog,
  importFile,
} from '../support/imports.ts'
import { waitForMeeting } from '../support/recording.ts'
import { expect, test } from '../support/test.ts'

/**
 * Returns the path it was given, so a file can be created right inside the call that opens it.
 */
function write(file: string, content: string | Uint8Array): string {
  fs.writeFileSync(file, content)
  return file
}

test('audio comes in by the picker, a video by a drop, and a document from the system', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch()
  const dialog = importDialog(page)

  await button(page, 'Импортировать файл').click()
  // This choice carries through the whole test: the last import relies on the explainer staying
  // away.
  await page.getByRole('switch', { name: 'Больше не показывать' }).click()
  // The picker's answer has to be ready before the click that opens it.
  await app.host.willAnswer('pickFile', writeSampleRecording(kelo.scratch('call.wav')))
  await button(page, 'Импортировать').click()
  await expect(dialog.getByRole('textbox')).toBeFocused()
  await dialog.getByRole('textbox').fill('Созвон')
  await button(page, 'выбрать дату и время').click()
  await button(page, 'предыдущий месяц').click()
  // The space after 15 ties the match to that day's own label.
  await button(page, /^15 /).click()
  await page.getByRole('spinbutton', { name: 'часы' }).click()
  await page.keyboard.type('09')
  await page.keyboard.press('Tab')
  await page.keyboard.type('45')
  await page.keyboard.press('Escape')
  await confirmImport(page)

  // The month depends on when the test runs, so only the day and the start of the time are
  // compared. Speakers are counted after diarization is done, as they would not be settled before.
  const call = await waitForMeeting(app, { title: 'Созвон', diarizationStatus: 'done' })
  expect(call).toMatchObject({
    date: expect.stringMatching(/-15$/),
    time: expect.stringMatching(/^09:45/),
  })
  expect(call.speakers).toHaveLength(2)
  await expect(button(page, 'Открыть запись «Созвон»')).toBeVisible()

  // No title is typed here, so the meeting takes the file's name without its extension.
  await dropFile(page, writeVideo(kelo.scratch('demo.mp4'), speechWav(SAMPLE_SCRIPT)))
  await confirmImport(page)
  const demo = await waitForMeeting(app, { title: 'demo', diarizationStatus: 'done' })
  expect(demo.segments[0]?.text).toContain('обсудим бюджет')
  await expect(floatingCard(page)).toBeHidden()

  await app.host.openFile(write(kelo.scratch('План.md'), '# Цели\n\nВыпустить релиз'))
  await dialog.getByText('Показать в календаре').click()
  // One press of this button has to give the 65 minutes checked below.
  await button(page, 'увеличить длительность').click()
  await expectAccessible(dialog)
  await confirmImport(page)
  await expect(page.getByRole('main')).toContainText('Выпустить релиз')
  await waitForMeeting(app, { title: 'План', kind: 'note', durationMin: 65 })

  // The explainer has been switched off, so the picker opens at once.
  await app.host.willAnswer('pickFile', kelo.scratch('План.md'))
  await button(page, 'Импортировать файл').click()
  await expect(dialog).toContainText('План.md')
})

test('a file that starts Kelo reaches its dialog, and a name of 250 characters imports', async ({
  kelo,
  page,
}) => {
  // 246 letters and `.wav` make 250 characters, and the document below gets there with 247 and
  // `.md`. Both titles are cut to 200.
  const name = 'n'.repeat(246)
  const medium = writeSampleRecording(kelo.scratch(`${name}.wav`))
  const first = await kelo.launch({ platform: 'win32', args: [medium] })
  await importDialog(page).getByRole('switch').click()
  await confirmImport(page)
  await waitForMeeting(first, { title: name.slice(0, 200), hasAudio: true, segments: [] })
  await expect(floatingCard(page)).toBeHidden()
  await first.quit()

  const document = write(kelo.scratch(`${'d'.repeat(247)}.md`), 'Повестка')
  // The first launch got its file as a command-line argument; this one gets it as a file opened at
  // start, so both routes to the dialog are covered.
  await kelo.launch({ openedAtStart: [{ file: document }] })
  await confirmImport(page)
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('d'.repeat(200))
})

test('a file that cannot be imported gets an error card, and is left as it was', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch()
  // Each file is paired with words its card must show. The huge document is 3 × 2^20 = 3,145,728
  // bytes of plain letters, and the cut recording ends right after its opening four bytes.
  const refused = [
    [writeVideo(kelo.scratch('mute.mp4')), 'В файле нет звуковой дорожки'],
    [write(kelo.scratch('damaged.mp3'), 'no sound in here'), 'Не удалось импортировать файл: '],
    [write(kelo.scratch('cut.ogg'), 'OggS'), 'Не удалось импортировать файл: '],
    [write(kelo.scratch('huge.md'), 'a'.repeat(3 * 2 ** 20)), 'слишком большой'],
    [write(kelo.scratch('legacy.txt'), Uint8Array.of(0xcf, 0xeb, 0xe0, 0xed)), 'не в кодировке'],
  ] as const

  for (const [file, reason] of refused) {
    // Read before the import, so that the comparison at the end of the loop can tell whether the
    // source file was touched.
    const bytes = fs.readFileSync(file)
    await importFile(page, app, file)
    await expect(floatingCard(page)).toContainText(reason)
    await expect(floatingCard(page)).toContainText(path.basename(file))
    // The user must not see Electron's wording for a failed call to the main process, nor the name
    // of the codec library.
    await expect(floatingCard(page)).not.toContainText(/remote method|libavcodec/)
    await button(page, 'Скрыть').click()
    await expect(floatingCard(page)).toBeHidden()
    expect(fs.readFileSync(file).equals(bytes)).toBe(true)
  }
  expect(await app.bridge.kelo.listMeetings()).toEqual([])
  // The log has to show that the import handler failed, but without the names of the user's files.
  expect(kelo.log()).toContain("Error occurred in handler for 'kelo:importMedia'")
  expect(kelo.log()).not.toMatch(/mute|damaged|huge|legacy/)
})

test('a sixth import has to wait, and cancelling one leaves the others alone', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch()
  const sample = (name: string) => writeSampleRecording(kelo.scratch(`${name}.wav`))
  const kept = ['b', 'c', 'd', 'e']
  // With the recognition worker held, `a` stays in processing and the other four queue behind it.
  // That fills all five places, so the next file is refused with a dialog.
  await app.host.holdWorker('asrWorker')
  for (const name of ['a', ...kept]) await importFile(page, app, sample(name))
  await expect(floatingCard(page)).toContainText('a · Обработка')
  await expect(page.getByRole('img', { name: 'Ещё в очереди (4): b, c, d, e' })).toBeVisible()

  await app.host.openFile(sample('f'))
  await expect(page.getByRole('dialog')).toHaveAccessibleName('Идёт обработка')
  await expectAccessible(page.getByRole('dialog'))
  await button(page, 'Понятно').click()

  // Cancels the import being processed, and `b` moves up. The worker is released only now, so `a`
  // cannot finish before it is cancelled.
  await button(page, 'Отменить импорт').click()
  await expect(floatingCard(page)).toContainText('b · Обработка')
  await app.host.releaseWorker('asrWorker')
  for (const title of kept) await waitForMeeting(app, { title, diarizationStatus: 'done' })
  await expect(floatingCard(page)).toBeHidden()
  // Four meetings remain: the cancelled `a` and the refused `f` must leave nothing behind.
  expect(await app.bridge.kelo.listMeetings()).toHaveLength(kept.length)
})

test('a double click adds only the first of two documents', async ({ kelo, page }) => {
  const { host } = await kelo.launch()
  await host.openFile(write(kelo.scratch('Первый.md'), 'Текст'))
  await host.openFile(write(kelo.scratch('Второй.md'), 'Текст'))
  await expect(importDialog(page)).toContainText('Первый.md')
  // The second dialog may already stand in the same place when the second click lands. That click
  // must not confirm it, so `Второй.md` is still waiting at the end.
  await button(importDialog(page), 'Добавить').dblclick()
  await expect(page.getByRole('heading', { level: 1, name: 'Первый' })).toBeVisible()
  await expect(importDialog(page)).toContainText('Второй.md')
})
