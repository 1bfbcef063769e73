/*
 * Checks that the parts of the demo that are written separately, its paragraphs, cues and prompts,
 * still agree on their timecodes.
 */
import { formatNoteTc } from '@kelo/validation'
import { expect, test } from 'vitest'
import { DEMO_AGENT_PROMPTS } from './agentPrompts.ts'
import { buildDemoMeeting } from './demoMeeting.ts'
import { DEMO_NARRATION_CUES } from './narration.ts'

/**
 * Month 8 is September. The two minutes of the demo run from 23:59 to 00:01, so the range crosses
 * midnight while the date must stay on the 27th.
 */
const demo = buildDemoMeeting(new Date(2026, 8, 27, 23, 59))
const timecodes = demo.segments.map((segment) => segment.tc)

test('dates the demo by its start, and gives it nothing that a calendar could link to', () => {
  expect(demo).toMatchObject({ date: '2026-09-27', dateLabel: '27 сентября', time: '23:59-00:01' })
  expect(demo).not.toHaveProperty('startedAtUtc')
})

test('starts a cue with each paragraph and shows its hint before the next one', () => {
  expect(DEMO_NARRATION_CUES.map((cue) => formatNoteTc(cue.startSec))).toEqual(timecodes)
  for (const [index, { startSec, hintSec, hint }] of DEMO_NARRATION_CUES.entries()) {
    if (!hint) continue
    expect(hintSec).toBeGreaterThanOrEqual(startSec)
    // The last cue has no successor, so the length of the demo bounds it: 104 is below 2 * 60.
    expect(hintSec).toBeLessThan(DEMO_NARRATION_CUES[index + 1]?.startSec ?? demo.durationMin * 60)
  }
})

test('cites only paragraphs that exist', () => {
  const cited = DEMO_AGENT_PROMPTS.flatMap((prompt) => prompt.citations ?? [])
  expect(timecodes).toEqual(expect.arrayContaining(cited.map((citation) => citation.tc)))
})

test('uses no dash, never declines the name and makes no claim about where data stays', () => {
  // «Кело» itself passes, since no letter follows its «о».
  expect(JSON.stringify([demo, DEMO_AGENT_PROMPTS])).not.toMatch(
    /[—–]|Кел(?:[ауеы]|о\p{L})|не покидает|(?<!\p{L})облак/iu,
  )
})
