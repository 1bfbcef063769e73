/*
 * Finds the sidebar and a card by their accessible roles.
 */
import type { Page } from '@playwright/test'

export const sidebar = (page: Page) => page.getByRole('complementary')

export const card = (page: Page, title: string) =>
  page.getByRole('article', { name: title, exact: true })
