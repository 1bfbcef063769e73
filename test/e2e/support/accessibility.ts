import { AxeBuilder } from '@axe-core/playwright'
import { expect, type Page } from '@playwright/test'

/** Colours are judged at rest. What never ends, such as a spinner, is left to run. */
export function finishAnimations(): void {
  for (const animation of document.getAnimations()) {
    if (animation.effect?.getComputedTiming().endTime !== Infinity) animation.finish()
  }
}

/** Runs every rule on the page as it stands. Only lesser advice from outside WCAG is let pass. */
export async function expectAccessible(page: Page, view?: string): Promise<void> {
  await page.evaluate(finishAnimations)
  const audit = new AxeBuilder({ page }).options({ resultTypes: ['violations'] }).setLegacyMode()
  const faults = (await audit.analyze()).violations
    .filter(
      ({ impact, tags }) =>
        impact === 'serious' || impact === 'critical' || !tags.includes('best-practice'),
    )
    .flatMap(({ id, nodes }) => nodes.map((node) => `${id}: ${node.html} ${node.failureSummary}`))
  expect.soft(faults, view).toEqual([])
}
