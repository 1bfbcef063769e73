import { expect, type Page } from '@playwright/test'
import type { PersistedSettings } from '../../../src/main/settings/settings.ts'

declare global {
  interface Window {
    /** The player's element, which is never in the document. */
    player: HTMLAudioElement
  }
}

/** The demo meeting and an open checklist, with the automatic start used up. */
export const FIRST_STEPS_OPEN: PersistedSettings = { demoDecided: false, checklistClosed: false }

export const control = (page: Page, mark: string) => page.locator(`[data-coach="${mark}"]`)
export const checklist = (page: Page) => page.getByRole('region', { name: 'Первые шаги' })
export const item = (page: Page, title: string) =>
  checklist(page).getByRole('listitem').filter({ hasText: title })

/** Without the mark that is fading out. */
export const layer = (page: Page) => page.locator('.coach-layer:not([inert])')
export const bubble = (page: Page) => layer(page).getByRole('status')

export const show = (page: Page, title: string) =>
  item(page, title).getByRole('button', { name: 'Показать' }).click()

export const answer = (page: Page, name: 'Понятно' | 'Пропустить') =>
  bubble(page).getByRole('button', { name }).click()

/** The ring lies 4 px around the one control with this mark, and a bubble keeps clear of it. */
export async function expectRingAt(page: Page, mark: string, text?: string): Promise<void> {
  await expect(control(page, mark)).toHaveCount(1)
  if (text) await expect(bubble(page)).toContainText(text)
  const measure = () =>
    control(page, mark).evaluate((element) => {
      const drawn = document.querySelector('.coach-layer:not([inert])')
      const box = element.getBoundingClientRect()
      const ring = drawn?.querySelector('.coach-ring')?.getBoundingClientRect()
      const pop = drawn?.querySelector('.coach-pop')?.getBoundingClientRect()
      if (!ring) return null
      const across = pop && pop.left < box.right && box.left < pop.right
      return {
        insets: [
          box.left - ring.left,
          box.top - ring.top,
          ring.right - box.right,
          ring.bottom - box.bottom,
        ].map(Math.round),
        covered: Boolean(across && pop.top < box.bottom && box.top < pop.bottom),
      }
    })
  await expect.poll(measure, { intervals: [30] }).toEqual({ insets: [4, 4, 4, 4], covered: false })
}

/** Call it before the launch. The player runs at a tenth of its speed, so no hint is over too soon. */
export async function exposePlayer(page: Page): Promise<void> {
  await page.addInitScript(() => {
    window.Audio = class extends Audio {
      constructor() {
        super()
        this.defaultPlaybackRate = 0.1
        window.player = this
      }
    }
  })
}

/** As the user's own seek. */
export async function seek(page: Page, seconds: number): Promise<void> {
  await page.evaluate(async (to) => {
    window.player.currentTime = to
    await new Promise((done) => window.player.addEventListener('seeked', done, { once: true }))
  }, seconds)
}

/** Seeks to just before a moment and plays across it, since a seek across it would not count. */
export async function reach(page: Page, seconds: number): Promise<void> {
  await seek(page, seconds - 0.08)
}

export const playhead = (page: Page) =>
  page.evaluate(() => ({ at: window.player.currentTime, paused: window.player.paused }))

export async function playPast(page: Page, seconds: number): Promise<void> {
  await page.waitForFunction((at) => window.player.currentTime > at, seconds)
}

export async function playDemo(page: Page): Promise<void> {
  await control(page, 'demo').click()
  await control(page, 'demo-play').click()
  await playPast(page, 0)
}
