// The library in Chromium against the real main process, with 2,000 meetings beside 200.

import {
  type Application,
  CONTROLS,
  painted,
  press,
  untilPage,
  withApplication,
} from './application/application.ts'
import { type Benchmark, elapsedMs, percentile } from './harness.ts'

const SMALL = 200
const LARGE = 2000
/** Short meetings: the time that long transcripts take to load is in the launch benchmark. */
const SEGMENTS = 30
const ROUNDS = 5

/**
 * The median times from a press in the sidebar to the first cards, from there to the last, and from
 * the answer to the question to where that one is gone.
 */
async function timeLibrary({ page, kelo }: Application, meetings: number) {
  async function jumpToEnd() {
    await page.evaluate(() => {
      const library = document.querySelector('.library')
      library?.scrollTo(0, library.scrollHeight)
    })
    await untilPage(page, 'has', `.meeting-card:nth-child(${meetings})`)
    await painted(page)
  }
  async function confirmDeletion(card: string) {
    await press(page, '[role=dialog] .btn.danger')
    await untilPage(page, 'lacks', card)
    await painted(page)
  }

  await kelo.launch()
  const first: number[] = []
  const last: number[] = []
  const deletion: number[] = []
  for (let round = 0; round < ROUNDS; round += 1) {
    await press(page, CONTROLS.search)
    first.push(await elapsedMs(() => press(page, CONTROLS.library)))
    last.push(await elapsedMs(jumpToEnd))
  }
  for (let number = meetings; number > meetings - ROUNDS; number -= 1) {
    const card = `.meeting-card:nth-child(${number})`
    await press(page, `${card} .meeting-card-delete`)
    deletion.push(await elapsedMs(() => confirmDeletion(card)))
  }
  const median = (times: number[]) => percentile(times, 0.5)
  return { first: median(first), last: median(last), deletion: median(deletion) }
}

const measure = (meetings: number) =>
  withApplication({ meetings, segments: SEGMENTS }, (application) =>
    timeLibrary(application, meetings),
  )

const benchmark: Benchmark = async () => {
  const small = await measure(SMALL)
  const large = await measure(LARGE)
  const growth = (name: string, key: keyof typeof large, expectedAtMost: number) => ({
    name: `${name}, ${LARGE} meetings`,
    unit: 'ms' as const,
    value: large[key],
    baseline: { name: `${SMALL} meetings`, value: small[key] },
    expectedAtMost,
  })
  return [
    growth('Open the library', 'first', 1.5),
    growth('Jump to the end of the library', 'last', (LARGE / SMALL) * 1.2),
    growth('Delete the last entry of the library', 'deletion', 3),
  ]
}

export default benchmark
