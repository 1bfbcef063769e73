// Launching and working with libraries of hour-long meetings: none, 200 and 2,000.

import type { Page } from '@playwright/test'
import { skipIntro } from '../test/e2e/support/skipIntro.ts'
import {
  type Application,
  CONTROLS,
  pageHeapMegabytes,
  painted,
  press,
  untilPage,
  withApplication,
} from './application/application.ts'
import { withPlainPage } from './application/plainPage.ts'
import { type Benchmark, elapsedMs, type Measurement, percentile } from './harness.ts'

const SMALL = 200
const LARGE = 2000
const LAUNCHES = 3
const ROUNDS = 9
const ABOUT_THE_SAME = 1.5

/** From the start of the main process to the drawn library, without the intro. Leaves that open. */
async function launchCosts({ page, kelo }: Application) {
  const times: number[] = []
  await withPlainPage(async (plainPage) => {
    await skipIntro(plainPage)
    for (let round = 0; round < LAUNCHES; round += 1) {
      // Leaves the previous round's page before its process is killed, so that each launch loads
      // from a blank page. Neither step is timed.
      await plainPage.goto('about:blank')
      await kelo.killAll()
      const launch = async () => {
        // The process starts inside the timed function, so the figure includes the wait for its
        // address.
        await plainPage.goto(`${await kelo.start().address}`)
        await plainPage.untilDrawn('.meeting-card, .library-empty')
      }
      times.push(await elapsedMs(launch))
    }
  })
  // The timed launches used the plain page. This one opens the application in `page`, where the
  // heap is read and where `actionCosts` carries on.
  await kelo.killAll()
  await kelo.launch()
  // The second selector is for the run with no meetings, where no card would ever appear.
  await untilPage(page, 'has', '.meeting-card, .library-empty')
  return { ms: percentile(times, 0.5), heap: await pageHeapMegabytes(page) }
}

/** Counts the page's processor time, since the wait for the next frame would hide a difference. */
async function createStopwatch(page: Page) {
  // `threadTicks` makes the metrics count the thread's processor time instead of time on the
  // clock.
  const devTools = await page.context().newCDPSession(page)
  await devTools.send('Performance.enable', { timeDomain: 'threadTicks' })
  async function workedMs(): Promise<number> {
    // Waits until the page is idle, so that work still queued is not charged to the next reading.
    await page.evaluate(() => new Promise((done) => requestIdleCallback(done)))
    const { metrics } = await devTools.send('Performance.getMetrics')
    // `TaskDuration` is a running total in seconds. If it is absent, NaN shows that nothing was
    // measured, where a zero would look like a result.
    return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN)
  }

  // `prepare` runs before the first reading and so costs nothing. If the total reads 1,250 ms
  // before an action and 1,290 ms once it is painted, that round took 40 ms.
  return async (action: () => Promise<unknown>, prepare = async () => {}) => {
    const times: number[] = []
    for (let round = 0; round < ROUNDS; round += 1) {
      await prepare()
      const before = await workedMs()
      await action()
      await painted(page)
      times.push((await workedMs()) - before)
    }
    return percentile(times, 0.5)
  }
}

async function actionCosts(page: Page) {
  const medianCost = await createStopwatch(page)
  const typeLetter = () => page.keyboard.type('я')
  const scroll = () => page.evaluate(() => document.querySelector('.library')?.scrollBy(0, 600))

  // Needs the library on screen, as `launchCosts` leaves it. Elsewhere the selector would find
  // nothing and the scroll would silently do nothing.
  const scrolling = await medianCost(scroll)
  // Going back to the library is the preparation, so only the opening counts. The last round
  // leaves a meeting open, which the transcript tab below needs.
  const opening = await medianCost(
    () => press(page, CONTROLS.card),
    () => press(page, CONTROLS.library),
  )
  await press(page, CONTROLS.transcriptTab)
  // Letters go to whatever has the focus, so the click first puts the caret into a paragraph.
  await page.getByRole('main').getByRole('textbox').locator('p').first().click()
  const editing = await medianCost(typeLetter)
  await press(page, CONTROLS.search)
  const searching = await medianCost(typeLetter)

  return new Map([
    ['Scroll the library by a screen', scrolling],
    ['Open a meeting from the library', opening],
    ['Type a letter into a transcript', editing],
    ['Type a letter into the search', searching],
  ])
}

/**
 * The order of the properties matters: `actionCosts` launches nothing itself and works in the
 * application that `launchCosts` leaves open.
 */
const measure = (meetings: number) =>
  withApplication({ meetings }, async (application) => ({
    launch: await launchCosts(application),
    actions: await actionCosts(application.page),
  }))

const benchmark: Benchmark = async () => {
  // Launch costs only, since without meetings there is no card to open or transcript to edit.
  const empty = await withApplication({ meetings: 0 }, launchCosts)
  const small = await measure(SMALL)
  const large = await measure(LARGE)

  const atLarge = (name: string, value: number, atSmall = Number.NaN): Measurement => ({
    name: `${name}, ${LARGE} meetings`,
    unit: 'ms',
    value,
    baseline: { name: `${SMALL} meetings`, value: atSmall },
  })
  const launches = [
    { meetings: SMALL, launch: small.launch },
    { meetings: LARGE, launch: large.launch },
  ].flatMap(({ meetings, launch }): Measurement[] => [
    {
      name: `From launch to a usable library, ${meetings} meetings`,
      unit: 'ms',
      value: launch.ms,
      baseline: { name: 'no meetings', value: empty.ms },
      expectedAtMost: 2.5,
    },
    {
      name: `The page's heap with the library open, ${meetings} meetings`,
      unit: 'MB',
      value: launch.heap,
      baseline: { name: 'no meetings', value: empty.heap },
      expectedAtMost: 4,
    },
  ])
  // Actions are matched with the small library's by name, so both runs must use the same keys; a
  // name without a partner gets a baseline of NaN.
  return [
    ...launches,
    ...[...large.actions].map(([name, value]) => ({
      ...atLarge(name, value, small.actions.get(name)),
      expectedAtMost: ABOUT_THE_SAME,
    })),
  ]
}

export default benchmark
