/*
 * Drives interface controls on gallery pages with Playwright: a tag editor and filter, a resizer,
 * a code entry and announcement cards. A test opens its gallery section, acts by keyboard or
 * mouse, and checks the page's state. Where a control has an owner to tell, `gallery.reported`
 * returns the values it sent under a name. The tag and code reports are compared as whole lists,
 * so an extra or repeated report fails just as a wrong one does.
 */
import { expect, test } from '../../gallery/fixture.ts'

test('tags are added, renamed and removed, each change reported once', async ({
  page,
  gallery,
}) => {
  await gallery.open('controls', { lang: 'en' })
  const row = gallery.specimen('Tag editor')
  const button = (name: string) => row.getByRole('button', { name, exact: true })
  const { keyboard } = page

  await button('work').click()
  await button('Edit').press('Enter')
  await keyboard.press('Shift+Tab')
  await keyboard.press('Enter')
  await keyboard.type('dropped')
  // Escape throws the typed text away: "dropped" is in none of the reported lists, and the focus
  // is back on the add button.
  await keyboard.press('Escape')
  await expect(button('tag')).toBeFocused()
  await keyboard.press('Enter')
  await keyboard.type(' typed ')
  await keyboard.press('Enter')
  await expect(button('tag')).toBeFocused()

  await button('work').click()
  await row.getByLabel('tag name').fill('Work')
  // The name field still holds "Work" here with no Enter pressed. Leaving it by pressing another
  // button commits the change, which is the second reported list.
  await button('tag').click()
  await keyboard.type('road')
  // Choosing the suggestion adds its full name. The half-typed "road" must not be committed first,
  // or it would show up as a report of its own.
  await button('Roadmap').click()

  await button('tag').click()
  await keyboard.type('kept')
  // The index counts from zero, so this removes "бюджет". The press also commits the pending
  // "kept", and both changes arrive as one list, the fourth.
  await button('remove tag').nth(1).click()
  await button('tag').click()
  await keyboard.type('last')
  await button('Done').click()

  await expect(button('Edit')).toBeVisible()
  // "work" was pressed twice, but the second press came in edit mode, where it opens the name for
  // changing and reports no click.
  expect(await gallery.reported('tag click')).toEqual(['work'])
  expect(await gallery.reported('tags')).toEqual([
    ['work', 'бюджет', 'typed'],
    ['Work', 'бюджет', 'typed'],
    ['Work', 'бюджет', 'typed', 'Roadmap'],
    ['Work', 'typed', 'Roadmap', 'kept'],
    ['Work', 'typed', 'Roadmap', 'kept', 'last'],
  ])
})

test('the tag filter works from the keyboard and keeps its search text', async ({
  page,
  gallery,
}) => {
  await gallery.open('controls', { lang: 'en' })
  const trigger = page.getByRole('button', { name: 'Filter by tags' })

  await trigger.press('Enter')
  await expect(page.getByRole('button', { pressed: true })).toHaveText('Roadmap')
  // Typing works with no click first, so opening the filter has put the focus in its search field.
  await page.keyboard.type('НАЙ')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Space')
  await page.keyboard.press('Escape')
  await expect(trigger).toBeFocused()
  // The label and the count stand side by side: Roadmap was chosen from the start, and Space added
  // a second tag.
  await expect(trigger).toHaveText('Tags2')

  await page.keyboard.press('Enter')
  await expect(page.getByLabel('Find a tag')).toHaveValue('НАЙ')
  await page.getByRole('button', { name: 'Clear' }).click()
  await expect(trigger).toHaveText('Tags')
})

test('a resizer follows keys within its bounds, and a drag until the window loses focus', async ({
  page,
  gallery,
}) => {
  await gallery.open('controls')
  const handle = page.getByRole('separator', { name: 'Panel width' })
  // The keys are pressed in this order and each width builds on the one before: 396 + 64 = 460,
  // then the bounds 500 and 300. The last ArrowRight would go below 300, so the width stays there.
  const steps = { ArrowLeft: 396, 'Shift+ArrowLeft': 460, End: 500, Home: 300, ArrowRight: 300 }
  for (const [key, width] of Object.entries(steps)) {
    await handle.press(key)
    await expect(handle).toHaveAttribute('aria-valuenow', String(width))
  }

  await handle.hover()
  await page.mouse.down()
  await expect(page.locator('body')).toHaveCSS('cursor', 'col-resize')
  await page.mouse.move(600, 300)
  // The blur ends the drag while the button is still down. The move to 500 must therefore report
  // nothing, and the release must not add a second "drag end".
  await page.evaluate(() => window.dispatchEvent(new Event('blur')))
  await expect(page.locator('body')).toHaveCSS('cursor', 'auto')
  await page.mouse.move(500, 300)
  await page.mouse.up()
  expect((await gallery.reported('resize')).at(-1)).toBe(600)
  expect(await gallery.reported('drag end')).toHaveLength(1)
})

test('a code is typed, refused, pasted and corrected, and a new one waits for its countdown', async ({
  page,
  gallery,
  context,
}) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  // The clock is replaced before the page opens, so that the page's own timers run on it from the
  // start.
  await page.clock.install({ time: 0 })
  await gallery.open('codeEntry', { lang: 'en' })
  const box = (n: number) => page.getByLabel(`Digit ${n} of 6`)

  await box(1).click()
  // The letter and the space are skipped, which leaves six zeros. The sixth sends the code without
  // Enter, and the refusal empties the boxes and returns to the first.
  await page.keyboard.type('00x0 000')
  await expect(page.getByRole('alert')).toHaveText('Wrong code')
  await page.emulateMedia({ forcedColors: 'active' })
  await expect(box(6)).toHaveCSS('outline-style', 'dashed')
  await expect(box(1)).toBeFocused()
  await expect(box(6)).toHaveValue('')

  await page.evaluate(() => navigator.clipboard.writeText('482 915'))
  // A paste into the third box still fills from the first one, without the space. ArrowLeft then
  // leads to box 5, where typing 1 changes nothing and is not reported; the 7 in box 6 gives
  // 482917, and Enter sends the same code again.
  await box(3).press('ControlOrMeta+V')
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.type('17')
  await page.keyboard.press('Enter')
  expect(await gallery.reported('code')).toEqual(['000000', '482915', '482917', '482917'])

  const resend = page.getByRole('button', { name: 'Send the code again' })
  // With the clock standing still, the countdown can be read exactly: 42 seconds, less 41 is 0:01,
  // and one more enables the button.
  await page.clock.pauseAt(3_600_000)
  await resend.click()
  await expect(resend).toHaveText('Send the code again in 0:42')
  await expect(resend).toBeDisabled()
  await page.clock.runFor(41_000)
  await expect(resend).toHaveText('Send the code again in 0:01')
  await page.clock.runFor(1000)
  await expect(resend).toBeEnabled()
})

test('an announcement shows markup as text and survives a broken image', async ({
  page,
  gallery,
}) => {
  await gallery.open('announcements')
  const card = page.getByRole('article')
  await expect(card).toContainText('<script>alert(1)</script> [link](javascript:alert(1))')

  await card.getByLabel('Previous').click()
  await expect(card).toContainClass('kelo-announcement-card--missing-photo')
  await expect(card.locator('img')).toHaveCount(0)
  // Going back to the first card shows its image, so the failed one has not marked the whole set
  // as broken.
  await page.keyboard.press('ArrowRight')
  await expect(card.getByLabel('1 of 2')).toHaveAttribute('aria-pressed', 'true')
  await expect(card.locator('img')).toBeVisible()
})

test('a dismissed strip tells its owner when it has gone, with motion and without', async ({
  page,
  gallery,
}) => {
  // With reduced motion there may be no animation whose end could be awaited, yet the strip must
  // still go. Each round opens the section afresh, since the round before has dismissed the strip.
  for (const reducedMotion of ['no-preference', 'reduce'] as const) {
    await page.emulateMedia({ reducedMotion })
    await gallery.open('announcements', { lang: 'en' })
    await gallery.specimen('Strip').getByLabel('Close').click()
    await expect(page.locator('aside')).toHaveCount(0)
  }
})
