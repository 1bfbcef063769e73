import type { Locator, Page } from '@playwright/test'
import { button } from '../support/controls.ts'

/** Gives the gallery's first meeting this content, from the next `gallery.open` on. */
export async function seed(page: Page, first: unknown): Promise<void> {
  await page.addInitScript((content) => {
    window.gallerySeed = { first: content }
  }, first)
}

/** Focuses the editor and puts the caret right after the first occurrence of `text`. */
export async function caretAfter(editor: Locator, text: string): Promise<void> {
  await editor.focus()
  await editor.evaluate(async (dom, wanted) => {
    // The toolkit puts its own caret back 20 ms after a focus; this timer fires right behind that one.
    await new Promise((resolve) => setTimeout(resolve, 20))
    const texts = document.createTreeWalker(dom, NodeFilter.SHOW_TEXT)
    while (texts.nextNode()) {
      const at = texts.currentNode.textContent?.indexOf(wanted) ?? -1
      if (at < 0) continue
      getSelection()?.collapse(texts.currentNode, at + wanted.length)
      document.dispatchEvent(new Event('selectionchange'))
      return
    }
    throw new Error(`The editor does not show "${wanted}"`)
  }, text)
}

/** Copies as another program would, with its own formats, and pastes with the real shortcut. */
export async function paste(page: Page, data: Record<string, string>): Promise<void> {
  await page.evaluate((formats) => {
    function copy(event: ClipboardEvent) {
      event.preventDefault()
      event.stopImmediatePropagation()
      for (const [type, text] of Object.entries(formats)) event.clipboardData?.setData(type, text)
    }
    window.addEventListener('copy', copy, { capture: true, once: true })
    document.execCommand('copy')
  }, data)
  await page.keyboard.press('ControlOrMeta+v')
}

/** Presses one of the owner's controls, none of which takes the focus. */
export function owner(page: Page, name: string): Promise<void> {
  return button(page, name).click()
}

export const HOSTILE_MARKDOWN =
  '<script>window.hacked = 1</script> <img src="/stolen" onerror="window.hacked = 1"> ![x](/stolen) [run](javascript:window.hacked=1) [open](https://example.com/stolen)'

export const HOSTILE_HTML =
  '<p>pasted <u>under</u><img src="/stolen" onerror="window.hacked = 1"><script>window.hacked = 1</script> <a href="javascript:window.hacked=1">run</a></p>'

/** Starts watching for hostile content that runs, loads or opens. Gives a way to ask what did. */
export function watchForHarm(page: Page): () => Promise<string[]> {
  const harm: string[] = []
  page.context().on('page', () => harm.push('opened a window'))
  page.context().on('request', (request) => {
    if (request.url().includes('stolen')) harm.push(request.url())
  })
  return async () => ((await page.evaluate(() => 'hacked' in window)) ? [...harm, 'ran'] : harm)
}
