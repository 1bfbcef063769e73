import type { Page } from '@playwright/test'
import { catalogs } from '../../../src/locales/index.ts'

function keysOf(texts: object, prefix = ''): string[] {
  return Object.entries(texts).flatMap(([name, value]) => {
    const key = prefix + name.replace(/_(one|few|many|other)$/, '')
    return typeof value === 'string' ? key : keysOf(value, `${key}.`)
  })
}

/** A key of one plain word, such as "mail", also occurs in honest text. */
const TEXT_KEYS = Object.values(catalogs.ru)
  .flatMap((namespace) => keysOf(namespace))
  .filter((key) => /[A-Z._]/.test(key))

/**
 * Call it before the launch. Collects the page's console and every address that the page asks for,
 * and has each text key or unfilled placeholder that reaches the screen count as a console error.
 */
export async function watchPage(page: Page) {
  const seen = { log: [] as string[], errors: [] as string[], origins: new Set<string>() }
  page.on('console', (line) => {
    seen.log.push(line.text())
    if (line.type() === 'error') seen.errors.push(line.text())
  })
  page.on('request', (request) => seen.origins.add(new URL(request.url()).origin))

  await page.addInitScript((keys) => {
    const known = new Set(keys)
    const attributes = ['aria-label', 'placeholder', 'title', 'alt', 'data-tooltip']

    function check(node: Node): void {
      const texts =
        node instanceof Element
          ? attributes.map((name) => node.getAttribute(name))
          : [node.nodeValue]
      for (const text of texts) {
        const isRaw = text?.includes('{{') || text?.split(/[\s:]/).some((word) => known.has(word))
        if (isRaw) console.error(`A raw text is shown: ${text}`)
      }
    }

    function checkTree(node: Node): void {
      check(node)
      node.childNodes.forEach(checkTree)
    }

    new MutationObserver((changes) => {
      for (const { target, addedNodes } of changes) {
        check(target)
        addedNodes.forEach(checkTree)
      }
    }).observe(document, {
      subtree: true,
      childList: true,
      characterData: true,
      attributeFilter: attributes,
    })
  }, TEXT_KEYS)

  return seen
}
