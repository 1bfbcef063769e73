/*
 * Gives the agent tests one way to reach the panel and to read what it sent. Elements are found by
 * the texts of the chosen locale, and locators look them up anew on each use, so one panel object
 * keeps working after a relaunch and `last` follows the newest turn.
 */
import { agentQuerySchema } from '@kelo/validation'
import type { Locator, Page } from '@playwright/test'
import en from '../../../src/locales/en/agentPanel.json' with { type: 'json' }
import ru from '../../../src/locales/ru/agentPanel.json' with { type: 'json' }
import type { Locale } from '../../../src/shared/locale.ts'
import type { StandInBackend } from '../../support/backend/backend.ts'
import { named } from '../support/controls.ts'

export const STREAM = 'POST /agent/stream'

/** Every round that has reached the service, oldest first. */
export function roundsSeenBy(backend: StandInBackend) {
  // `parse` throws on a body that breaks the schema, so reading the rounds also checks their form.
  return backend.requests(STREAM).map(({ body }) => agentQuerySchema.parse(body))
}

export function agentPanel(page: Page, locale: Locale = 'ru') {
  const texts = { ru, en }[locale]
  const rail = page.getByRole('complementary', { name: texts.agentName })
  const field = rail.locator('textarea')
  const entries = rail.getByRole('article')
  const button = named('button', rail)

  return {
    texts,
    rail,
    field,
    entries,
    button,
    last: entries.last(),
    open: () => page.getByRole('button', { name: texts.openAgentAria }).click(),
    async ask(question: string): Promise<void> {
      await field.fill(question)
      await button(texts.sendAriaLabel).click()
    },
  }
}

/** Clicks a citation and gives the turn that lights up, which it does too briefly to poll for. */
export async function followCitation(citation: Locator): Promise<string> {
  // The observer has to be in place before the click. The promise is returned inside its object,
  // because a bare one would be awaited here, before anything could light up.
  const watcher = await citation.page().evaluateHandle(() => {
    const highlighted = Promise.withResolvers<string>()
    new MutationObserver(() => {
      const turn = document.querySelector('.seek-target')
      if (turn) highlighted.resolve(turn.textContent)
    }).observe(document.body, { subtree: true, attributeFilter: ['class'] })
    return highlighted
  })
  await citation.click()
  return watcher.evaluate(({ promise }) => promise)
}
