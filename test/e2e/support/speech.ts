/*
 * Installs an observer in the page that collects announcements in an array on `window`, which the
 * returned function reads at any later time. Both live in the loaded document, so a reload loses
 * them and `listen` has to be called again.
 */
import type { Page } from '@playwright/test'

declare global {
  interface Window {
    /** What live regions have said, oldest first. */
    heard?: string[]
  }
}

/** Notes down from now on whatever a screen reader would say by itself. */
export async function listen(page: Page): Promise<() => Promise<string[]>> {
  await page.evaluate(() => {
    const heard: string[] = []
    window.heard = heard
    const LIVE =
      '[aria-live=polite], [aria-live=assertive], [role=status], [role=alert], [role=log]'
    const isLive = (node: Node) =>
      (node instanceof Element ? node : node.parentElement)?.closest(LIVE) !== null

    new MutationObserver((records) => {
      for (const { type, target, addedNodes } of records) {
        // Removed nodes are ignored. A change of text or label reports the node itself.
        const changed = type === 'childList' ? [...addedNodes] : [target]
        for (const node of changed.filter(isLive)) {
          // The label counts only when it is what changed; otherwise the text is noted.
          const label = type === 'attributes' && target instanceof Element && target.ariaLabel
          const text = label || node.textContent
          if (text) heard.push(text)
        }
      }
    }).observe(document.body, {
      subtree: true,
      childList: true,
      characterData: true,
      attributeFilter: ['aria-label'],
    })
  })
  return () => page.evaluate(() => window.heard ?? [])
}
