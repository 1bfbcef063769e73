import { writeSampleRecording } from '../../support/generatedModels/speechWav.ts'
import { importDialog } from '../support/imports.ts'
import { openMeeting, seedDocument, seedMeeting } from '../support/meetings.ts'
import { expect, test } from '../support/test.ts'
import { meetingScreen } from './screen.ts'

test('typing goes on where it was after a dialog, a menu and a way through the other controls', async ({
  page,
  kelo,
}) => {
  const app = await kelo.launch()
  const meeting = await seedMeeting(kelo, app)
  const summaryMd = '## Итоги\n\nпервое\n\nвторое'
  await app.bridge.kelo.saveSummary({ meetingId: meeting.id, summaryMd })
  const document = await seedDocument(kelo, app, { title: 'Устав', text: 'раз\n\nдва\n\nтри' })
  await page.reload()
  const { tab, editor, menuItem, speakerNames, turns, typeAfter } = meetingScreen(page)
  const recording = writeSampleRecording(kelo.scratch('sample.wav'))

  async function dismissImport() {
    await app.host.openFile(recording)
    await expect(importDialog(page)).toBeVisible()
    await page.keyboard.press('Escape')
    await expect(importDialog(page)).toBeHidden()
  }

  await openMeeting(page, app, meeting)
  await typeAfter(/спасибо/, ' раз')
  await dismissImport()
  await page.keyboard.type(' два')
  await expect(editor('Транскрипт')).toContainText(/спасибо раз два$/i)

  await speakerNames.last().focus()
  await page.keyboard.press('Tab')
  await page.keyboard.press('Tab')
  await expect(editor('Транскрипт')).toBeFocused()
  await page.keyboard.type(' три')
  await expect(editor('Транскрипт')).toContainText(/спасибо раз два три$/i)

  await page.keyboard.press('Home')
  await page.keyboard.type('но ')
  await turns('Спикер 1').last().click()
  await menuItem('Склеить с предыдущей').click()
  await page.keyboard.type('это ')
  await expect(editor('Транскрипт')).toContainText('в пятницу но это хорошо')

  await tab('Саммари').click()
  await typeAfter('первое', ' раз')
  await dismissImport()
  await page.keyboard.type(' два')
  await expect(editor('Саммари')).toHaveText('Итогипервое раз двавторое')

  await openMeeting(page, app, document)
  await typeAfter('два', ' раз')
  await dismissImport()
  await page.keyboard.type(' два')
  await expect(editor('Текст')).toHaveText('раздва раз дватри')
})
