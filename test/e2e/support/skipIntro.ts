import type { Page } from '@playwright/test'

/** Runs the launch intro to its end the moment that it begins, on every later load of the page. */
export async function skipIntro(page: Page): Promise<void> {
  await page.addInitScript(() => {
    document.addEventListener('animationstart', ({ target }) => {
      const intro = target instanceof Element ? target.closest('.launch') : null
      for (const animation of intro?.getAnimations({ subtree: true }) ?? []) animation.finish()
    })
  })
}
