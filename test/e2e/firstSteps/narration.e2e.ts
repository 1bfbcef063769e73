/*
 * Plays the recorded demo in a running app and checks when its hints appear, when playback waits
 * for the user, and which usage events the backend receives. Every test begins with the demo
 * already playing, slowed to a tenth of its speed, and moves the playhead with `seek` and `reach`.
 * The first test lets an observer inside the page note the hints as they come, while the second
 * tries the hinted controls and watches whether the playhead stops. Both finish by comparing the
 * ordered list of usage events.
 */
import type { Page } from '@playwright/test'
import { expectAccessible } from '../support/accessibility.ts'
import { expect, test } from '../support/test.ts'
import { usageEvents } from '../support/usageEvents.ts'
import {
  answer,
  bubble,
  control,
  expectRingAt,
  exposePlayer,
  FIRST_STEPS_OPEN,
  layer,
  playDemo,
  playhead,
  playPast,
  reach,
  seek,
} from './guidance.ts'

/**
 * Shared between the browser and the test: `noteHints` fills the list inside the page, and the
 * first test reads it back through `page.evaluate`.
 */
declare global {
  interface Window {
    /** Where the playhead was as each mark came, and which control the mark stood at. */
    hints: { at: number; mark?: string }[]
  }
}

// An init script only affects documents loaded after it is added, so the player must be exposed
// before the launch. `playDemo` returns once the playhead has left 0, so a test can seek straight
// away.
test.beforeEach(async ({ kelo, page }) => {
  await exposePlayer(page)
  await kelo.launch({ settings: FIRST_STEPS_OPEN })
  await playDemo(page)
})

/**
 * Starts an empty list, so a hint already on screen is not noted; call it before the first one is
 * due. Without `subtree` the observer sees only nodes added directly to the body, and those
 * without a scrim are skipped.
 */
async function noteHints(page: Page): Promise<void> {
  await page.evaluate(() => {
    window.hints = []
    new MutationObserver((changes) => {
      for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
        const hole = node instanceof Element && node.querySelector('.coach-scrim')
        if (!hole) continue
        // The control is looked up at the middle of the scrim's box: x 100 and width 40 give a
        // probe at 120. This works only while the layer lets hits through to what lies beneath;
        // otherwise `mark` is undefined and the comparison of names fails.
        const { x, y, width, height } = hole.getBoundingClientRect()
        const control = document.elementFromPoint(x + width / 2, y + height / 2)
        const mark = control?.closest<HTMLElement>('[data-coach]')?.dataset.coach
        window.hints.push({ at: window.player.currentTime, mark })
      }
    }).observe(document.body, { childList: true })
  })
}

test('left alone, the demo plays to its end and gives each hint once, at its time', async ({
  page,
  backend,
}) => {
  // Seconds into the narration for each mark. The order of the keys counts too, as it is both the
  // order of the visits and the expected order of the hints.
  const due = {
    'tab-transcript': 15,
    'tab-summary': 25,
    agent: 37,
    record: 55,
    projects: 75,
    calendar: 82,
    import: 91,
    account: 104,
  }
  await noteHints(page)
  for (const [mark, seconds] of Object.entries(due)) {
    // For 15 this lands at 14.92, which leaves about 0.8 s of real time before the moment is
    // crossed.
    await reach(page, seconds)
    await expectRingAt(page, mark)
  }
  const hints = await page.evaluate(() => window.hints)
  // Comparing the whole list also catches a hint that came twice. The next check pairs times with
  // marks by index, so it relies on this one, and it keeps any hint that came early, such as 14.97
  // for 15.
  expect(hints.map(({ mark }) => mark)).toEqual(Object.keys(due))
  expect(hints.filter(({ at }, index) => at < Number(Object.values(due)[index]))).toEqual([])

  await reach(page, await page.evaluate(() => window.player.duration))
  await expect(layer(page)).toHaveCount(0)
  // The expected paragraphs go from 5 to 7, and the comparison is exact, so an event for paragraph
  // 6 would fail here.
  await expect
    .poll(() => usageEvents(backend, /^narration/))
    .toEqual([
      'narration_started',
      ...[1, 2, 3, 4, 5, 7, 8, 9, 10].map(
        (paragraph) => `narration_paragraph_reached ${paragraph}`,
      ),
      'narration_finished',
    ])
})

test('the narration waits for a user who tries a hint, and for nobody else', async ({
  page,
  backend,
}) => {
  await seek(page, 15)
  await expectRingAt(page, 'tab-transcript')
  await control(page, 'tab-transcript').click()
  await expect(control(page, 'tab-transcript')).toHaveAttribute('aria-selected', 'true')
  await expect(layer(page)).toHaveCount(0)
  // Opens the summary before its hint is due, so crossing 25 s must bring no mark.
  await control(page, 'tab-summary').click()
  await seek(page, 25)
  await playPast(page, 25.02)
  await expect(layer(page)).toHaveCount(0)

  await seek(page, 37)
  await expectRingAt(page, 'agent')
  // The agent hint has been left untried, so playback must run through 53 s without waiting. From
  // 52.92 to 53.02 takes about a second at this speed.
  await reach(page, 53)
  await playPast(page, 53.02)
  await expect(layer(page)).toHaveCount(0)

  const closeAgent = () => page.getByRole('button', { name: 'Скрыть агента' }).click()
  // Used for both ways of ending the wait, picking a question and closing the agent. The playhead
  // has to rest at exactly 53, so a pause at 53.01 would fail.
  async function waitAtTheQuestions() {
    await expectRingAt(page, 'agent-questions')
    await reach(page, 53)
    await expect.poll(() => playhead(page)).toEqual({ at: 53, paused: true })
  }

  await seek(page, 37)
  await expectRingAt(page, 'agent')
  await control(page, 'agent').click()
  await waitAtTheQuestions()
  await expectAccessible(bubble(page))
  await control(page, 'agent-questions').getByRole('button').first().click()
  await playPast(page, 53.02)

  // The agent is still open from the last pass, so the hint goes straight to the questions and
  // shows no step counter. It is closed again before the next seek, which expects the first
  // control.
  await seek(page, 37)
  await expectRingAt(page, 'agent-questions')
  await expect(bubble(page)).not.toContainText('Шаг')
  await closeAgent()
  await seek(page, 37)
  await expectRingAt(page, 'agent')
  await control(page, 'agent').click()
  await waitAtTheQuestions()
  await closeAgent()
  await playPast(page, 53.02)

  await seek(page, 104)
  await expectRingAt(page, 'account', 'Шаг 1 из 3')
  await control(page, 'account').click()
  await expectRingAt(page, 'support-more', 'Шаг 2 из 3')
  // Hovering alone moves the chain to its third step. The click that follows must leave the bubble
  // up, since `answer` needs its button.
  await control(page, 'support-more').hover()
  await expectRingAt(page, 'support-contacts', 'Шаг 3 из 3')
  await control(page, 'support-more').click()
  await answer(page, 'Понятно')
  await page.mouse.click(900, 700)

  await page.getByRole('button', { name: 'Пауза', exact: true }).click()
  await page.getByRole('button', { name: 'Остановить', exact: true }).click()
  // The playhead was sent to 37 s four times, but only the two passes that waited at 53 s count as
  // gated.
  await expect
    .poll(() => usageEvents(backend, /gated|paused|stopped|coach_step_closed/))
    .toEqual([
      'narration_gated agent',
      'narration_gated agent',
      'coach_step_closed support 3 ok',
      'narration_paused 10',
      'narration_stopped 10',
    ])
})
