/** A page of Playwright's, or of anything else that runs a script before the page's own. */
interface InitScripts {
  addInitScript(script: () => void): Promise<unknown>
}

/** Runs the launch intro to its end the moment that it begins, on every later load of the page. */
export async function skipIntro(page: InitScripts): Promise<void> {
  await page.addInitScript(() => {
    document.addEventListener('animationstart', ({ target }) => {
      const intro = target instanceof Element ? target.closest('.launch') : null
      for (const animation of intro?.getAnimations({ subtree: true }) ?? []) animation.finish()
    })
  })
}
