/*
 * Feeds in errors with the prefix that Electron puts before a failed remote call, and checks the
 * text and flags that come out. The texts are matched in Russian until a case switches the
 * language.
 */
import { expect, onTestFinished, test } from 'vitest'
import { i18n } from '../../i18n/i18n.ts'
import { agentErrorMessage } from './agentErrorMessage.ts'

const PREFIX = "Error invoking remote method 'kelo:generateSummary': Error: "
const POOL = 'Kelo backend: HTTP 402 [device_free_pool_exhausted]'

function explain(message: string) {
  // The flags are kept beside the text, so a `quota` or `tooLong` that does not belong there fails
  // the comparison.
  const { text, ...more } = agentErrorMessage(new Error(PREFIX + message))
  return { text: text(), ...more }
}

test.each([
  ['CONSENT_REQUIRED', /^Нужно согласие/],
  ['Kelo backend: HTTP 400 [template_not_found]', /^Шаблон не найден$/],
  ['Failed to fetch', /Проверьте интернет$/],
  ['Kelo backend: HTTP 502 [fetch_failed]', /^Что-то пошло не так/],
  ['Kelo backend: HTTP 402', /^Что-то пошло не так/],
])('explains "%s" and leaves room for another try', (message, text) => {
  expect(explain(message)).toEqual({
    text: expect.stringMatching(text),
  })
})

// 90 seconds are 1.5 minutes and round to 2, while a negative balance is shown as 0. If either
// figure is missing, neither is named.
test.each([
  [`${POOL}[neededSeconds=2700,availableSeconds=1200]`, /нужно 45 мин.*доступно 20 мин/],
  [`${POOL}[neededSeconds=90,availableSeconds=-70]`, /нужно 2 мин.*доступно 0 мин/],
  [`${POOL}[neededSeconds=2700,availableSeconds=]`, /^Часы саммари на этом устройстве\D+$/],
  [POOL, /^Часы саммари на этом устройстве\D+$/],
  ['device_free_agent_pool_exhausted', /^Бюджет агента исчерпан$/],
  ['quota_exceeded_monthly', /в этом периоде закончились$/],
])('reads "%s" as a spent balance, with no figures but its own', (message, text) => {
  expect(explain(message)).toEqual({
    text: expect.stringMatching(text),
    quota: true,
  })
})

test('is in the language chosen since', async () => {
  // Made before the switch and read after it, so the text must not be fixed at this point.
  const failure = agentErrorMessage(new Error('CONSENT_REQUIRED'))
  await i18n.changeLanguage('en')
  onTestFinished(async () => {
    await i18n.changeLanguage('ru')
  })
  expect(failure.text()).toMatch(/^Sending data /)
})
