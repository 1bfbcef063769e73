/*
 * Checks that imported text documents come back out character for character, with only the typed
 * edits changed. A file is written to disk, imported, edited on the page, then copied or
 * downloaded and compared with the source string. The last step also checks that long typing does
 * not run under a floating card.
 */
import fs from 'node:fs'
import type { Page } from '@playwright/test'
import { button, mainScreen } from '../support/controls.ts'
import { floatingCard, importFile } from '../support/imports.ts'
import type { RunningKelo } from '../support/kelo.ts'
import { expect, test } from '../support/test.ts'

/**
 * The path is set before the click, since the click is what asks for it. The file is read only
 * after the button reports success, so a half-finished save is not compared.
 */
async function download(page: Page, { host }: RunningKelo, target: string): Promise<string> {
  await host.willAnswer('saveFile', target)
  await button(page, 'Скачать').click()
  await expect(button(page, 'Скачано')).toBeVisible()
  return fs.readFileSync(target, 'utf8')
}

test('a document leaves Kelo as it came in, apart from what was edited', async ({ kelo, page }) => {
  const app = await kelo.launch()
  const paragraph = `${'слово '.repeat(150)}\r\n`
  // Mixes what a parse and rewrite would tend to tidy up: CRLF beside bare LF, runs of blank
  // lines, a line holding one space, an indent, and a code block with a `#` and asterisks.
  const document = [
    '\r\n# План\r\n\r\n\r\nчай\nкофе\r\n\nБюджет на __май__\r\n',
    '```py\r\n# налог\r\nx = a*b*c\r\n```\r\n\r\n',
    `## Риски\r\n${paragraph}\r\n${paragraph}\r\n \r\n    отступ\r\n\r\n`,
  ].join('')
  const file = kelo.scratch(`${'d'.repeat(198)}.md`)
  fs.writeFileSync(file, document)
  await importFile(page, app, file)
  await expect(mainScreen(page)).toContainText('Бюджет на май')

  await button(page, 'Копировать').click()
  await expect(button(page, 'Скопировано')).toBeVisible()
  expect((await app.host.seen()).clipboard.at(-1)?.text).toBe(document)

  await page.getByText('Бюджет на').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' и июнь')
  // Clicking the heading takes the focus out of the edited text before the result is compared.
  await page.getByRole('heading', { level: 1 }).click()
  // Text typed at the end of a bold word joins it, so the addition belongs before the closing
  // markers: `__май__` becomes `__май и июнь__`, and nothing else may change.
  const edited = document.replace('май__', 'май и июнь__')
  await expect.poll(() => download(page, app, kelo.scratch('copy.md'))).toBe(edited)
})

test('plain text is shown and kept as written', async ({ kelo, page }) => {
  const app = await kelo.launch()
  const file = kelo.scratch('расчёт.txt')
  fs.writeFileSync(file, '2*3*4 = 24\n__init__.py\n\n[a](b) \\*\n')
  await importFile(page, app, file)
  const text = page.getByRole('textbox', { name: 'Текст' })
  // The lines are read back as one run of text, so the expected string has no breaks. The
  // asterisks and underscores must show as typed, not as formatting.
  await expect(text).toContainText('2*3*4 = 24__init__.py[a](b) \\*')

  // A click 2 px from the corner puts the caret before the first character, so the new text lands
  // at the very start.
  await text.getByText('2*3*4').click({ position: { x: 2, y: 2 } })
  await page.keyboard.type('*a* _b_ ')
  await expect(text).toContainText('*a* _b_ 2*3*4 = 24__init__.py')
  await page.getByRole('heading', { level: 1 }).click()
  const edited = '*a* _b_ 2*3*4 = 24\n__init__.py\n\n[a](b) \\*\n'
  await expect.poll(() => download(page, app, kelo.scratch('copy.md'))).toBe(edited)

  await test.step('what is typed stays clear of a card in the corner', async () => {
    fs.writeFileSync(kelo.scratch('broken.wav'), 'no sound')
    await importFile(page, app, kelo.scratch('broken.wav'))
    await expect(floatingCard(page)).toBeVisible()
    await text.click()
    await page.keyboard.press('ControlOrMeta+End')
    await page.keyboard.type(`${'\n'.repeat(40)}конец`)
    const bottomOfCaret = async () => {
      const box = await text.getByText('конец').boundingBox()
      // If the word has no box, Infinity keeps the comparison below from passing by accident. The
      // 0 used for a missing card does the same.
      return box ? box.y + box.height : Infinity
    }
    const card = await floatingCard(page).boundingBox()
    await expect.poll(bottomOfCaret, { timeout: 5000 }).toBeLessThan(card?.y ?? 0)
  })
})
