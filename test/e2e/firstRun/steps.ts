import { expect, type Page } from '@playwright/test'
import { button, field } from '../support/controls.ts'

export const setupRow = (page: Page, name: string) => page.getByRole('listitem', { name })
export const mainLayout = (page: Page) => page.locator('.main-viewport')

export async function chooseInAccountMenu(page: Page, item: string) {
  await page.locator('.account-row').click()
  await button(page, item).click()
}

export const NEW_USER = { email: 'anna@example.com', password: 'long enough' }

export async function submitRegistration(page: Page, { email, password } = NEW_USER) {
  await field(page, 'Почта').fill(email)
  await field(page, 'Пароль').fill(password)
  await field(page, 'Повторите пароль').fill(password)
  await page.getByRole('checkbox').check()
  await button(page, 'Зарегистрироваться').click()
}

/** Types into the boxes, which must be waiting for a code: empty, and with the focus. */
export async function typeCode(page: Page, code = '') {
  const first = field(page, 'Цифра 1 из 6')
  await expect(first).toHaveValue('')
  await expect(first).toBeFocused()
  await page.keyboard.type(code)
}

/** Chromium has no system loopback, so the page's request for it gets the answer of a Mac. */
export async function answerMeetingSound(page: Page, verdict: 'granted' | 'denied' | 'unknown') {
  await page.evaluate((answer) => {
    navigator.mediaDevices.getDisplayMedia = async () => {
      if (answer === 'unknown') return new MediaStream()
      const { stream } = new AudioContext().createMediaStreamDestination()
      if (answer === 'denied') for (const track of stream.getTracks()) track.stop()
      return stream
    }
  }, verdict)
  await setupRow(page, 'Звук встречи').getByRole('button', { name: 'Разрешить' }).click()
}
