/*
 * Checks the styles as the browser computes them. Colour tokens are read from the root element in
 * both themes, turned into six-digit hex by `plainColour`, and measured pair by pair against the
 * least contrast listed in `relations`. Two more tests wait for the bundled fonts and go through
 * the gallery sections in a small window, looking for accessibility faults and sideways overflow.
 */
import type { Page } from '@playwright/test'
import { expect, test } from '../../gallery/fixture.ts'
import { expectAccessible } from '../support/accessibility.ts'

const SLOTS = [1, 2, 3, 4, 5, 6]
const GROUNDS = ['bg', 'surface', 'surface-2']
const SECTIONS = [
  'foundations',
  'atoms',
  'controls',
  'popups',
  'codeEntry',
  'announcements',
  'transcript',
  'summary',
  'notes',
]

/**
 * Both names are token names without the leading dashes, and `least` is a contrast ratio.
 */
type Relation = [foreground: string, ground: string, least: number]

const on = (grounds: string[], foreground: string, least: number) =>
  grounds.map((ground): Relation => [foreground, ground, least])

/**
 * The slots take their limit from the caller because it differs by theme: 7 for light, 4.5 for
 * dark. A token can stand on either side, as `danger` does: ground for `on-danger`, and text on
 * the plain surfaces.
 */
const relations = (slotContrast: number): Relation[] => [
  ...SLOTS.map((slot): Relation => [`cal-${slot}-fg`, `cal-${slot}-bg`, slotContrast]),
  ['cal-today-mark-fg', 'cal-today-mark-bg', 4.5],
  ['cal-today-mark-bg', 'surface', 3],
  ['cal-now', 'surface', 3],
  ...on(['surface', 'cal-today-bg', 'cal-weekend-bg'], 'cal-hour-fg', 4.5),
  ['cal-rec-fg', 'cal-rec-bg', 4.5],
  ['accent-strong', 'surface', 3],
  ['on-accent', 'accent-fill', 4.5],
  ['on-danger', 'danger', 4.5],
  ...['text', 'muted', 'faint'].flatMap((text) => on(GROUNDS, text, 4.5)),
  ...on([...GROUNDS, 'accent-soft'], 'accent-text', 4.5),
  ...on([...GROUNDS, 'accent-2-soft'], 'accent-2-text', 4.5),
  ...on([...GROUNDS, 'danger-soft'], 'danger', 4.5),
]

/**
 * Takes `#rrggbb` and gives 0 for black up to 1 for white. The slices are at 1-3, 3-5 and 5-7, so
 * a short `#fff` would leave the last one empty and make the result NaN; colours pass through
 * `plainColour` first.
 */
function luminance(colour: string): number {
  const weights = [0.2126, 0.7152, 0.0722]
  return weights.reduce((sum, weight, index) => {
    const channel = Number.parseInt(colour.slice(1 + 2 * index, 3 + 2 * index), 16) / 255
    return (
      sum + weight * (channel <= 0.03928 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4)
    )
  }, 0)
}

function contrast(one: string, other: string): number {
  const both = [luminance(one), luminance(other)]
  // The lighter colour goes on top, so the order of the arguments does not matter. Black and white
  // give 1.05 / 0.05 = 21.
  return (Math.max(...both) + 0.05) / (Math.min(...both) + 0.05)
}

/** The root's tokens by their names without the dashes, less those that the CSS compiler adds. */
async function readTokens(page: Page): Promise<Record<string, string>> {
  const entries = await page.evaluate(() =>
    [...document.documentElement.computedStyleMap()]
      .filter(([name]) => name.startsWith('--') && !name.startsWith('--lightningcss'))
      .map(([name, value]) => [name.slice(2), String(value)]),
  )
  return Object.fromEntries(entries)
}

/**
 * A missing token turns into an empty string and fails the check under its own name, as does a
 * colour that is not lower-case hex.
 */
function plainColour(tokens: Record<string, string>, name: string): string {
  // The build shortens #ffffff to #fff.
  const colour = (tokens[name] ?? '').replace(/^#(\w)(\w)(\w)$/, '#$1$1$2$2$3$3')
  expect(colour, `--${name}`).toMatch(/^#[0-9a-f]{6}$/)
  return colour
}

test('both themes have every token, and their colours can be told apart', async ({
  page,
  gallery,
}) => {
  await gallery.open('foundations', { theme: 'light' })
  const light = await readTokens(page)
  await gallery.open('foundations', { theme: 'dark' })
  const dark = await readTokens(page)
  // Sorted, since the themes may declare their tokens in different orders.
  expect(Object.keys(dark).sort()).toEqual(Object.keys(light).sort())

  for (const [theme, tokens, slotContrast] of [
    ['light', light, 7],
    ['dark', dark, 4.5],
  ] as const) {
    // The grid line is in no relation, so it is only checked for being a plain colour.
    plainColour(tokens, 'cal-grid-line')
    for (const [foreground, ground, least] of relations(slotContrast)) {
      const ratio = contrast(plainColour(tokens, foreground), plainColour(tokens, ground))
      // A soft failure lets the loop go on, so one run lists each pair that is too weak.
      expect.soft(ratio, `${theme}: --${foreground} on --${ground}`).toBeGreaterThanOrEqual(least)
    }
  }

  const fills = SLOTS.map((slot) => plainColour(light, `cal-${slot}-bg`))
  expect(Math.min(...fills.map(luminance))).toBeGreaterThan(0.6)
  // Six slots and the recording fill make seven, so two equal fills would shrink the set.
  expect(new Set([...fills, plainColour(light, 'cal-rec-bg')]).size).toBe(7)
})

test('the bundled fonts load under the content-security policy', async ({ page, gallery }) => {
  await gallery.open('foundations')
  // Fonts load in the background, so this is polled. The set folds several weights of one family
  // into one name.
  const loadedFamilies = () =>
    page.evaluate(() => {
      const loaded = [...document.fonts].filter((font) => font.status === 'loaded')
      return [...new Set(loaded.map((font) => font.family))].sort()
    })
  await expect.poll(loadedFamilies).toEqual(['Fraunces', 'Inter', 'JetBrains Mono', 'Lora'])
})

test('the controls are accessible and fit the smallest window', async ({ page, gallery }) => {
  await page.setViewportSize({ width: 620, height: 560 })
  await page.emulateMedia({ reducedMotion: 'reduce' })
  for (const section of SECTIONS) {
    await gallery.open(section)
    await expectAccessible(page.locator('main.gallery'), section)
    expect(await page.evaluate(() => document.body.scrollWidth), section).toBeLessThanOrEqual(620)
  }
})
