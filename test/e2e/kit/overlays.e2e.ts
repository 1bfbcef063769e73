/*
 * Checks how layers over the page open, take the focus, close and give the focus back. Dialogs are
 * tested as a stack in which one Escape closes one layer, and menus by keyboard and by presses
 * outside. A last test opens lists, menus and hints in a small window and measures that they lie
 * inside it. The steps within a test depend on each other, because the focus left by one is where
 * the next key goes.
 */
import { expect, test } from '../../gallery/fixture.ts'

test('Escape closes a list, a nested dialog and its dialog in turn, returning the focus', async ({
  page,
  gallery,
}) => {
  await gallery.open('dialogs', { lang: 'en' })
  const opener = page.getByRole('button', { name: 'Open' })
  const form = page.getByRole('dialog', { name: 'Import a recording' })
  const confirmation = page.getByRole('dialog', { name: 'Delete the project?' })
  const select = page.getByRole('combobox')
  const { keyboard, mouse } = page

  await opener.press('Enter')
  await expect(form.getByLabel('Title')).toBeFocused()
  await keyboard.press('Shift+Tab')
  await expect(form.getByRole('button', { name: 'Close' })).toBeFocused()
  await keyboard.press('Tab')
  await keyboard.press('Tab')
  // End on the closed select opens its list. The Escape that follows closes the list alone, and
  // the dialog around it stays.
  await keyboard.press('End')
  await expect(page.getByRole('listbox')).toBeVisible()
  await keyboard.press('Escape')
  await expect(page.getByRole('listbox')).toBeHidden()
  await expect(select).toBeFocused()

  await select.click()
  await mouse.click(5, 5)
  await expect(page.getByRole('listbox')).toBeHidden()
  await expect(select).toBeFocused()
  // End moved through the options and a press outside closed the list, but neither counts as a
  // choice.
  expect(await gallery.reported('project')).toEqual([])

  await keyboard.press('Tab')
  await keyboard.press('Enter')
  // The focus starts on Cancel, so a second Enter pressed by habit does not delete.
  await expect(confirmation.getByRole('button', { name: 'Cancel' })).toBeFocused()
  await confirmation.getByRole('button', { name: 'Delete' }).click()
  // While the deletion runs, neither Escape nor a press outside may close the confirmation.
  await keyboard.press('Escape')
  await mouse.click(5, 5)
  await expect(confirmation.getByRole('button', { name: 'Deleting' })).toBeDisabled()

  // The event makes the pending deletion fail, after which the confirmation can be left again.
  await page.evaluate(() => window.dispatchEvent(new Event('deletion-failed')))
  await expect(confirmation.getByRole('button', { name: 'Cancel' })).toBeEnabled()
  await keyboard.press('Escape')
  await expect(confirmation).toBeHidden()
  // The focus goes back one layer at a time: first to the button that opened the confirmation, and
  // to the page's opener once the form has closed too.
  await expect(form.getByRole('button', { name: 'Delete' })).toBeFocused()

  await keyboard.press('Escape')
  await expect(form).toBeHidden()
  await expect(opener).toBeFocused()
})

test('the speaker menus work from the keyboard and close on a press outside', async ({
  page,
  gallery,
}) => {
  await gallery.open('popups', { lang: 'en' })
  const trigger = page.getByRole('button', { name: 'Speaker' })
  const menu = page.getByRole('menu')
  // The locator is looked up anew at each use, so it follows the focus from item to item.
  const focused = page.locator(':focus')

  await trigger.press('Enter')
  await expect(focused).toHaveText('Boris')
  await page.keyboard.press('End')
  await expect(focused).toHaveText('New speaker')
  await page.keyboard.press('Tab')
  await expect(focused).toHaveAccessibleDescription('This is the first line')
  // Enter on this entry leaves the menu open, as the arrow keys still move through it. ArrowUp
  // from Anna then wraps round to the last item.
  await page.keyboard.press('Enter')
  await page.keyboard.press('ArrowDown')
  await expect(focused).toHaveText('Anna')
  await page.keyboard.press('ArrowUp')
  await expect(focused).toHaveText('New speaker')
  await page.keyboard.press('Escape')
  await expect(menu).toBeHidden()
  await expect(trigger).toBeFocused()

  // The entries are functions, so the press happens when the loop calls it and not when the array
  // is built. A press on the trigger must close the menu for good, not close it and open it again.
  for (const closeWith of [() => trigger.click(), () => page.mouse.click(900, 400)]) {
    await trigger.click()
    await expect(menu).toBeVisible()
    await closeWith()
    await expect(menu).toBeHidden()
  }

  await page.getByRole('button', { name: 'Merge' }).press('Enter')
  await expect(menu).toHaveAccessibleName('Actions for speaker Anna')
  await page.keyboard.press('Enter')
  await expect(focused).toHaveText('Boris')
  await page.keyboard.press('Enter')
  expect(await gallery.reported('picked')).toEqual(['s2'])
})

test('lists, menus and hints opened near an edge stay inside the window', async ({
  page,
  gallery,
}) => {
  await page.setViewportSize({ width: 620, height: 560 })
  // A ratio just under 1 leaves room for edges that fall on fractions of a pixel.
  const whole = { ratio: 0.99 }
  await gallery.open('popups')

  await page.getByLabel('Corner select').click()
  await expect(page.getByRole('listbox')).toBeInViewport(whole)
  // The list may scroll, so it can be in view while its selected option is not; the option is
  // checked by itself.
  await expect(page.getByRole('option', { selected: true })).toBeInViewport(whole)
  await page.keyboard.press('Escape')

  await page.getByText('Corner menu').click()
  await expect(page.getByRole('menu')).toBeInViewport(whole)
  await page.keyboard.press('Escape')

  await page.getByText('Corner hint').hover()
  await expect(page.locator('.tip')).toBeInViewport(whole)

  await gallery.open('controls')
  const filter = page.getByRole('button', { name: 'Фильтр по тегам' })
  await filter.click()
  await expect(page.locator('.tag-filter-pop')).toBeInViewport(whole)
})
