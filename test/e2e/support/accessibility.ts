import { expect, type Locator, type Page } from '@playwright/test'
import axe from 'axe-core'

declare global {
  interface Window {
    axe: typeof axe
  }
}

/** Runs in the page, and leaves it in the theme that it had. */
async function findViolations() {
  const { dataset } = document.documentElement
  const ownTheme = dataset.theme

  /** Colours are judged at rest: what has an end is taken there, and a loop to its first frame. */
  function paintAtRest(theme: string | undefined): void {
    dataset.theme = theme
    const moving = () =>
      document
        .getAnimations()
        .filter(
          ({ playState, timeline }) => playState === 'running' && timeline === document.timeline,
        )
    const hasEnd = ({ effect }: Animation) => effect?.getComputedTiming().endTime !== Infinity
    // The end of a transition starts another in each child that inherits its colour.
    while (moving().some(hasEnd)) for (const motion of moving().filter(hasEnd)) motion.finish()
    for (const loop of moving()) loop.currentTime = 0
  }

  const found = []
  for (const theme of ['dark', 'light']) {
    paintAtRest(theme)
    // With nothing to preload, axe runs every rule in this task, before any timer or frame.
    const { violations } = await window.axe.run({ preload: false, resultTypes: ['violations'] })
    found.push(...violations.map((violation) => ({ ...violation, theme })))
  }
  paintAtRest(ownTheme)
  return found
}

/**
 * Runs every rule on the whole page, in both themes. Only lesser advice from outside WCAG is let
 * pass. The page's clock must not be paused.
 */
export async function accessibilityFaults(page: Page): Promise<string[]> {
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axe.source)
  return (await page.evaluate(findViolations))
    .filter(
      ({ impact, tags }) =>
        impact === 'serious' || impact === 'critical' || !tags.includes('best-practice'),
    )
    .flatMap(({ id, theme, nodes }) =>
      nodes.map((node) => `${id}, ${theme}: ${node.html} ${node.failureSummary}`),
    )
}

/** Audits the page once `landmark` shows. The test must keep that view from going by itself. */
export async function expectAccessible(landmark: Locator, view = String(landmark)): Promise<void> {
  await expect(landmark).toBeVisible()
  expect.soft(await accessibilityFaults(landmark.page()), view).toEqual([])
}
