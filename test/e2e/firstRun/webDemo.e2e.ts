/*
 * Builds the web demo with its own Vite config, serves the result locally and plays a session in
 * an ordinary Playwright page, with no desktop app launched. The mock behind the page is steered
 * through localStorage entries. The bundle of the desktop renderer is searched for the mock's
 * texts too; nothing here builds it, so it has to exist beforehand. The second test needs no page
 * and covers the config's output folder and fixed port.
 */
import { once } from 'node:events'
import fs from 'node:fs'
import net from 'node:net'
import path from 'node:path'
import { expect, type Page, test } from '@playwright/test'
import { build, createServer, preview, resolveConfig } from 'vite'
import { OUT_DIR, ROOT } from '../../../scripts/lib/project.ts'
import { button } from '../support/controls.ts'
import { submitSignInForm } from '../support/signIn.ts'
import {
  answerMeetingSound,
  chooseInAccountMenu,
  mainLayout,
  NEW_USER,
  setupRow,
  submitRegistration,
  typeCode,
} from './steps.ts'

const WEB = { configFile: path.join(ROOT, 'vite.web.config.ts'), logLevel: 'silent' } as const
const MOCK_TEXTS = ['kelo.mockOverlay', 'Синк по продукту', 'Коллеги, спасибо', '~/Kelo/meetings']

function mockTextsIn(outDir: string): string[] {
  const scripts = fs.globSync(path.join(outDir, 'assets/*.js'))
  // A missing or empty folder would otherwise yield no texts and pass for a bundle without the
  // mock.
  expect(scripts).not.toEqual([])
  const code = scripts.map((file) => fs.readFileSync(file, 'utf8')).join()
  return MOCK_TEXTS.filter((text) => code.includes(text))
}

const setSwitch = (page: Page, name: 'Scenario' | 'Overlay', value: string) =>
  page.evaluate((entry) => localStorage.setItem(entry.key, entry.value), {
    key: `kelo.mock${name}`,
    value,
  })

test.use({ locale: 'ru-RU', reducedMotion: 'reduce' })

test('the web demo runs without a main process, and the desktop carries none of it', async ({
  page,
}, testInfo) => {
  const outDir = testInfo.outputPath('dist-web')
  await build({ ...WEB, build: { outDir } })
  // Finding every text here proves that the search still works; if one had been reworded, its
  // absence from the desktop bundle would mean nothing.
  expect(mockTextsIn(outDir)).toEqual(MOCK_TEXTS)
  expect(mockTextsIn(path.join(OUT_DIR, 'renderer'))).toEqual([])

  const server = await preview({
    ...WEB,
    build: { outDir },
    preview: { host: '127.0.0.1', port: 0 },
  })
  const errors: Error[] = []
  // Attached before the page is opened, so that errors during loading count in the final check as
  // well.
  page.on('pageerror', (error) => errors.push(error))
  await page.goto(server.resolvedUrls?.local[0] ?? '')

  await answerMeetingSound(page, 'unknown')
  await button(page, 'Скачать').click()
  await expect(setupRow(page, 'Модели')).toContainText('Запись готова')
  await button(page, 'Начать').click()
  await expect(page.getByText('Синк по продукту').first()).toBeVisible()

  await chooseInAccountMenu(page, 'Выйти')
  await button(page, 'У меня уже есть аккаунт').click()
  await submitSignInForm(page, NEW_USER)
  await expect(mainLayout(page)).toBeVisible()

  await button(page, 'Открыть агента').click()
  await page.getByPlaceholder('Спросить по всем записям…').fill('Что с бюджетом?')
  await page.keyboard.press('Enter')
  await button(page, 'Согласен, спросить агента').click()
  await expect(page.locator('.agent-answer')).toContainText(/бюджет/i)

  // A sign-out ends the launch's looks for an account, which would find this one and leave the form.
  await setSwitch(page, 'Scenario', 'awaiting')
  // Two faults at once, one for each form. They act without a reload.
  await setSwitch(page, 'Overlay', 'loginInvalid, registerTaken')
  await chooseInAccountMenu(page, 'Выйти')
  await button(page, 'У меня уже есть аккаунт').click()
  await submitSignInForm(page, NEW_USER)
  await expect(page.getByRole('alert')).toHaveText('Неверная почта или пароль')
  await button(page, 'Регистрация').click()
  await submitRegistration(page)
  await expect(page.getByRole('alert')).toHaveText('Эта почта уже зарегистрирована')

  // Replaces the whole entry, so `registerTaken` is gone and the same registration now gets as far
  // as the code.
  await setSwitch(page, 'Overlay', 'wrongCode')
  await submitRegistration(page)
  await typeCode(page, '123456')
  await expect(page.getByRole('alert')).toContainText('Неверный код')
  await setSwitch(page, 'Overlay', '')
  // The very code refused a moment ago is accepted, so the refusal came from the switch and not
  // from the digits.
  await typeCode(page, '123456')
  await expect(mainLayout(page)).toBeVisible()

  await setSwitch(page, 'Scenario', 'guest')
  await page.reload()
  await expect(button(page, 'У меня уже есть аккаунт')).toBeVisible()

  await server.close()
  expect(errors).toEqual([])
})

test('its server keeps to port 5182, and fails when that is taken', async () => {
  const { build: output } = await resolveConfig(WEB, 'build')
  expect(output).toMatchObject({ outDir: path.join(ROOT, 'dist-web'), emptyOutDir: true })

  const squatter = net.createServer().listen(5182, 'localhost')
  // If somebody else has the port, it is taken just as well.
  await once(squatter, 'listening').catch(() => {})
  // The server is never meant to start, so the search for dependencies to prebundle is turned off.
  const server = await createServer({ ...WEB, optimizeDeps: { noDiscovery: true } })
  // Vite by default moves on to the next free port; this expects the config to make it fail
  // instead.
  await expect(server.listen()).rejects.toThrow('Port 5182 is already in use')
  await server.close()
  squatter.close()
})
