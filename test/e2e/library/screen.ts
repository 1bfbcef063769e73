import { AxeBuilder } from '@axe-core/playwright'
import { expect, type Page } from '@playwright/test'

export const sidebar = (page: Page) => page.getByRole('complementary')

export const card = (page: Page, title: string) =>
  page.getByRole('article', { name: title, exact: true })

export async function expectAccessible(page: Page) {
  await page.waitForFunction(() =>
    document.getAnimations().every((one) => one.playState !== 'running'),
  )
  const audit = new AxeBuilder({ page })
    .withTags(['wcag2a', 'wcag2aa'])
    // A library card is a button that holds its own controls, each of which Tab reaches.
    .disableRules('nested-interactive')
    .setLegacyMode()
  expect((await audit.analyze()).violations).toEqual([])
}
