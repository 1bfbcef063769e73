/*
 * Takes projects through creation, renaming and deletion in the settings, and checks after each
 * change that the folders on disk, the default project, the sidebar and the meetings agree with
 * it. It then looks at what a new import and a new recording take over from the settings. It is
 * one long scenario, in which later steps use the projects and the focus left by earlier ones.
 */
import fs from 'node:fs'
import path from 'node:path'
import { writeSampleRecording } from '../../support/generatedModels/speechWav.ts'
import { expectAccessible } from '../support/accessibility.ts'
import { button } from '../support/controls.ts'
import { importDialog } from '../support/imports.ts'
import { seedDocument } from '../support/meetings.ts'
import { recordingScreen, startRecording } from '../support/recording.ts'
import { expect, test } from '../support/test.ts'
import { settingsDialog } from './dialog.ts'

test('projects are created, renamed and deleted, and everything that names them follows', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch()
  await seedDocument(kelo, app, { title: 'Договор', text: 'Условия', project: 'Client' })
  // The document was added behind the back of the open page, which is therefore loaded again.
  await page.reload()
  const settings = settingsDialog(page)
  const project = (name: string) => settings.dialog.getByRole('listitem', { name, exact: true })
  // Returns a function, so that the check can be polled as well as called once.
  const hasFolder = (name: string) => () => fs.existsSync(path.join(kelo.meetingsDir, name))
  const defaultProject = settings.field('Проект по умолчанию')
  await settings.open('Хранилище')
  await expect(settings.row('Папка записей')).toContainText(kelo.meetingsDir)

  await settings.button('Новый проект').click()
  await page.keyboard.type('Never')
  await expectAccessible(page.locator('input:focus'))
  // Escape drops the typed name and gives focus back to the button, which is why Enter alone opens
  // the field again.
  await page.keyboard.press('Escape')
  await expect(settings.button('Новый проект')).toBeFocused()
  await page.keyboard.press('Enter')
  // Differs from the existing project only in case and must still count as taken.
  await page.keyboard.type('client')
  await page.keyboard.press('Enter')
  await expect(settings.alert).toHaveText('Проект с таким именем уже существует')
  // The spaces are trimmed for the list, while the folder gets the name in lower case.
  await page.locator('input:focus').fill(' Archive ')
  await page.keyboard.press('Enter')
  await expect(settings.dialog.getByRole('listitem')).toHaveText(['Client', 'Archive'])
  await expect.poll(hasFolder('archive')).toBe(true)

  await project('Archive').getByRole('button', { name: 'Переименовать' }).click()
  const name = settings.field('Новое название проекта')
  await name.fill('CLIENT')
  await page.keyboard.press('Enter')
  await expect(settings.alert).toHaveText('Проект с таким именем уже существует')
  await expect(name).toBeFocused()
  await expectAccessible(settings.alert)
  await name.fill('Old')
  await page.keyboard.press('Enter')
  await expect(project('Old').getByRole('button', { name: 'Переименовать' })).toBeFocused()
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('Old')

  // The press that leaves a typed name still does what it says, also if it lasts until the new
  // project has taken its place above.
  for (const [typed, pressed, delay] of [
    ['First', 'Old', 300],
    ['Next', 'Client', 0],
  ] as const) {
    // Pressing another row ends the typing, which creates the project and moves the rows below it.
    // With a delay of 300 milliseconds the button is still held down when that happens; with 0 it
    // is released at once.
    await settings.button('Новый проект').click()
    await page.keyboard.type(typed)
    await project(pressed).getByRole('button', { name: 'Переименовать' }).click({ delay })
    await expect(name).toHaveValue(pressed)
    await page.keyboard.press('Escape')
    await expect(project(typed)).toBeVisible()
  }

  await settings.choose('Проект по умолчанию', 'Client')
  // The second press leaves the name field of the first project unchanged and opens that of
  // Client, the one renamed next.
  for (const pressed of ['Old', 'Client'])
    await project(pressed).getByRole('button', { name: 'Переименовать' }).click()
  await name.fill('Partner')
  // A click elsewhere saves the name just as Enter does.
  await settings.dialog.getByRole('heading', { name: 'Хранилище' }).click()
  await expect(defaultProject).toHaveText('Partner')
  await expect(page.locator('.sidebar')).toContainText('Partner')
  expect(['client', 'partner'].map((folder) => hasFolder(folder)())).toEqual([false, true])

  const question = page.getByRole('dialog', { name: 'Удалить проект?' })
  await project('Partner').getByRole('button', { name: 'Удалить' }).click()
  await expectAccessible(question)
  // Escape keeps the project and its meeting, and returns focus to the delete button, so Enter
  // asks the question again.
  await page.keyboard.press('Escape')
  expect(await app.bridge.kelo.listMeetings()).toMatchObject([{ project: 'Partner' }])
  await page.keyboard.press('Enter')
  await question.getByRole('button', { name: 'Удалить' }).click()
  // Deleting the default project resets the default, and its meetings and folder go with it.
  await expect(defaultProject).toHaveText('Без проекта')
  expect(await app.bridge.kelo.listMeetings()).toEqual([])
  expect(hasFolder('partner')()).toBe(false)

  // Sets a default project and turns automatic transcription off, the two values that the import
  // and recording screens are compared with below.
  await settings.choose('Проект по умолчанию', 'Old')
  await settings.show('Запись')
  await settings.toggle('Расшифровывать автоматически').click()
  await settings.close()

  await app.host.openFile(writeSampleRecording(kelo.scratch('call.wav')))
  await expect(importDialog(page).getByRole('combobox')).toHaveText('Old')
  await expect(importDialog(page).getByRole('switch')).not.toBeChecked()
  await button(page, 'Отмена').click()
  await startRecording(page)
  // The screen had the empty project "Next", and said that a recording would appear there.
  await expect(recordingScreen(page).getByRole('combobox')).toHaveText('Next')
  await expect(recordingScreen(page).getByRole('switch')).not.toBeChecked()
})
