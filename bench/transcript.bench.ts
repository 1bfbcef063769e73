// The transcript editor in Chromium with a three-hour meeting, beside one of a tenth of its length.

import { type Browser, chromium } from '@playwright/test'
import { findChromium } from '../scripts/lib/systemTools.ts'
import { seed } from '../test/e2e/editors/editing.ts'
import { serveGallery } from '../test/gallery/fixture.ts'
import type { Benchmark, Measurement } from './harness.ts'

const SENTENCE =
  'Давайте вернёмся к смете: подрядчики просят ещё две недели, а бюджет на квартал уже почти исчерпан. '
/**
 * Counted in sentences of 100 characters, so a single segment of 2000 has 200,000.
 */
const THREE_HOURS = 2000

const turn = (text: string, index: number) => ({
  id: `g${index}`,
  speakerId: `s${(index % 2) + 1}`,
  tc: '00:00',
  text,
})

const SHAPES = [
  {
    name: '2,000 turns',
    variant: 'speaker',
    segments: (sentences: number) =>
      Array.from({ length: sentences }, (_, index) => turn(SENTENCE, index)),
  },
  {
    name: 'one segment of 200,000 characters',
    variant: 'plain',
    segments: (sentences: number) => [turn(SENTENCE.repeat(sentences), 0)],
  },
]

/** Runs in the page. Each time is a median, and includes the layout that follows the action. */
async function timeActions(variant: string) {
  // Looked up anew at each call, since switching meetings may replace the element.
  const editor = () => document.querySelector<HTMLElement>('[role="textbox"]')
  const press = (name: string) =>
    [...document.querySelectorAll('button')].find((button) => button.textContent === name)?.click()
  const type = () => document.execCommand('insertText', false, 'я')

  async function median(action: () => unknown, prepare: () => unknown = () => {}) {
    const times: number[] = []
    for (let round = 0; round < 9; round += 1) {
      prepare()
      // Gives the preparation a frame to settle before the clock starts.
      await new Promise(requestAnimationFrame)
      const start = performance.now()
      action()
      // React renders, and the editor reads the page, in microtasks.
      await Promise.resolve()
      // Asking for a box forces the layout now, so that it falls within the measured time.
      document.body.getBoundingClientRect()
      times.push(performance.now() - start)
    }
    // Of nine sorted times index 4 is the middle one, so a single slow round hardly moves the
    // result.
    return times.sort((a, b) => a - b)[4] ?? Number.NaN
  }

  // Serves as preparation, so that `blur` has a fresh edit to commit in each round.
  function focusAndType() {
    editor()?.focus()
    type()
  }

  press(variant)
  // Pressed twice a round when loading: once untimed, then once under the clock.
  const switchMeeting = () => press('Other meeting')
  return {
    Load: await median(switchMeeting, switchMeeting),
    'Type a letter into': await median(type, () => editor()?.focus()),
    'Commit one edit of': await median(() => editor()?.blur(), focusAndType),
    'Rename a speaker of': await median(() => press('Rename')),
  }
}

async function measure(browser: Browser, url: string, variant: string, segments: unknown) {
  const page = await browser.newPage()
  await seed(page, segments)
  await page.goto(`${url}?section=transcript`)
  await page.getByRole('textbox').waitFor()
  // A font that arrived later would add a layout of its own to some round.
  await page.evaluate(() => document.fonts.ready)
  // `timeActions` is sent to the page as source, so nothing of this module is within its reach;
  // the variant goes along as an argument.
  const times = await page.evaluate(timeActions, variant)
  await page.close()
  return new Map(Object.entries(times))
}

const benchmark: Benchmark = async () => {
  const gallery = await serveGallery()
  const browser = await chromium.launch({ executablePath: findChromium() })
  const measurements: Measurement[] = []

  try {
    for (const { name, variant, segments } of SHAPES) {
      const tenth = await measure(browser, gallery.url, variant, segments(THREE_HOURS / 10))
      const whole = await measure(browser, gallery.url, variant, segments(THREE_HOURS))
      // The two runs are paired by the action's name. At 3 ms for the tenth and 33 ms for the
      // whole the ratio is 11, within the 12 expected for ten times the text.
      for (const [action, value] of whole) {
        const baseline = { name: 'a tenth of it', value: tenth.get(action) ?? Number.NaN }
        measurements.push({
          name: `${action} ${name}`,
          unit: 'ms',
          value,
          baseline,
          expectedAtMost: 12,
        })
      }
    }
  } finally {
    // Runs even when a measurement throws, so that neither the browser nor the gallery's server is
    // left open.
    await browser.close()
    await gallery.close()
  }
  return measurements
}

export default benchmark
