import type { Page } from '@playwright/test'
import type { Account } from '../../support/backend/service/accounts.ts'
import { button, field } from './controls.ts'
import type { RunningKelo } from './kelo.ts'

type Credentials = Pick<Account, 'email' | 'password'>

/** Signs in behind the screens and reloads the page, which comes up as a returning user's. */
export async function signIn(page: Page, { bridge }: RunningKelo, account: Credentials) {
  await bridge.kelo.login({ email: account.email, password: account.password })
  await bridge.kelo.setAuthSkipped(false)
  await page.reload()
}

/** Fills in and submits the Russian sign-in form, which must be on screen. */
export async function submitSignInForm(page: Page, { email, password }: Credentials) {
  await field(page, 'Почта').fill(email)
  await field(page, 'Пароль').fill(password)
  await button(page, 'Войти').click()
}
