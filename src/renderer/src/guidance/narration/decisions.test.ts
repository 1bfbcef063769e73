/*
 * Feeds the narration's pure decision functions with made-up paragraphs and playheads, and
 * compares the effects they return. A run passes the state from one frame to the next, as playing
 * does, so the order of its frames matters. The tests after the runs start from a held narration
 * and check what releases it and what keeps it waiting.
 */
import { expect, test } from 'vitest'
import type { NarrationCue } from '../../../../shared/demo/narration.ts'
import {
  type DecideInput,
  decide,
  initialNarrationState,
  type NarrationCoach,
  releaseGate,
} from './decisions.ts'

/**
 * A paragraph's hint comes at its start unless hintSec delays it: the second starts at 10 but
 * hints at 15. Those at 0 and 50 have none, so a hold skips them.
 */
const cues: NarrationCue[] = [
  { startSec: 0 },
  { startSec: 10, hintSec: 15, hint: { kind: 'ring', target: 'tab-transcript' } },
  { startSec: 20, hint: { kind: 'ring', target: 'tab-summary' } },
  { startSec: 30, hint: { kind: 'chain', chain: 'agent' } },
  { startSec: 40, hintSec: 41, hint: { kind: 'chain', chain: 'record' } },
  { startSec: 50 },
  { startSec: 60, hint: { kind: 'ring', target: 'projects' } },
]

const none: NarrationCoach = { key: null, origin: null, engaged: false, hidden: false }
/**
 * An open sequence of the narration that nobody has engaged with may be dismissed. One with the
 * user as its origin may not, and the hint waits for it instead.
 */
const ignored: NarrationCoach = { ...none, key: 'agent', origin: 'narration' }
const engaged = { ...ignored, engaged: true }
const putAway = { ...engaged, hidden: true }
const users: NarrationCoach = { ...ignored, origin: 'user' }
const absent = { targetPresent: () => false }
const paused = { active: false }

/** A position, the effects expected there, and what differs from plain playing. */
type Frame = [t: number, effects: string, input?: Partial<DecideInput>]

/**
 * In the background run, frame 21 leaves the playhead in paragraph 2. At 55 the next hinted
 * paragraph after it is 3, at 30, so the narration goes back there. Frame 56 is a late report from
 * before the pause takes effect, and causes nothing. In the rewind run, going from 33 to 21 is
 * more than half a second back, so the hints from paragraph 2 on are armed again.
 */
const RUNS: Record<string, Frame[]> = {
  'a ring comes at its time, and goes with its paragraph': [
    [-1, ''],
    [12, ''],
    [15, 'showRing tab-transcript'],
    [16, ''],
    [21, 'showRing tab-summary'],
    [51, 'hideRing'],
  ],
  'a hint without its control is spent': [
    [21, '', absent],
    [22, ''],
    [31, '', absent],
    [32, ''],
  ],
  'a ring yields to a sequence and to the loss of its control, and returns': [
    [21, 'showRing tab-summary'],
    [22, 'hideRing', absent],
    [23, 'showRing tab-summary'],
    [24, 'hideRing', { coach: users }],
    [25, 'showRing tab-summary', { coach: { ...users, hidden: true } }],
  ],
  'a pause ends a ring and an ignored sequence for good': [
    [21, 'showRing tab-summary'],
    [22, 'hideRing', paused],
    [22, ''],
    [31, 'startChain agent'],
    [32, '', { ...paused, coach: engaged }],
    [32, '', { ...paused, coach: users }],
    [32, 'dismissChain', { ...paused, coach: ignored }],
    [32, ''],
  ],
  'a seek into a paragraph, or a rewind while paused, arms its hint again': [
    [21, 'showRing tab-summary'],
    [31, 'startChain agent, hideRing'],
    [33, 'startChain agent', { userSeeked: true }],
    [33, '', paused],
    [21, 'showRing tab-summary'],
    [31, 'startChain agent, hideRing'],
  ],
  "a hint waits for the user's sequence to close": [
    [31, '', { coach: users }],
    [32, 'startChain agent'],
    [33, ''],
  ],
  'an ignored sequence gives way to the next hint': [
    [31, 'startChain agent'],
    [41, 'dismissChain, startChain record', { coach: ignored }],
  ],
  'a sequence that was put away lasts for its paragraph': [
    [41, 'startChain record'],
    [42, '', { ...paused, coach: putAway }],
    [42, '', { coach: putAway }],
    [51, 'dismissChain', { coach: putAway }],
  ],
  'an engaged sequence holds at the start of the next hinted paragraph, once': [
    [41, 'startChain record'],
    [51, '', { coach: engaged }],
    [60.2, 'pause 60', { coach: engaged }],
    [60.3, '', { coach: engaged }],
  ],
  'a jump of a window in the background is taken back': [
    [21, 'showRing tab-summary'],
    [55, 'hideRing, pause 30', { coach: { ...users, engaged: true } }],
    [56, '', { coach: engaged }],
  ],
  "the user's seek never holds": [
    [31, 'startChain agent'],
    [45, '', { coach: engaged, userSeeked: true }],
  ],
}

/**
 * Defaults to plain playing with the controls present and no sequence open. A frame overrides just
 * what differs.
 */
function frame(t: number, input?: Partial<DecideInput>): DecideInput {
  return {
    t,
    cues,
    active: true,
    userSeeked: false,
    coach: none,
    targetPresent: () => true,
    ...input,
  }
}

test.each(Object.entries(RUNS))('%s', (_, frames) => {
  let state = initialNarrationState
  const seen = frames.map(([t, , input]) => {
    const decision = decide(state, frame(t, input))
    state = decision.state
    // An effect becomes its values joined by spaces, so a startChain effect for agent reads
    // "startChain agent". This relies on type being the first property.
    return [t, decision.effects.map((effect) => Object.values(effect).join(' ')).join(', ')]
  })
  expect(seen).toEqual(frames.map(([t, effects]) => [t, effects]))
})

const held = { ...initialNarrationState, gateSec: 40 }

// The playhead may be off by less than 0.25 s: 40.2 is still at the hold, 39.7 is not. An open
// sequence keeps the hold, and a player that already plays has nothing to resume.
test.each([
  [{}, true],
  [{ coach: putAway, t: 40.2 }, true],
  [{ coach: engaged }, false],
  [{ paused: false }, false],
  [{ t: 39.7 }, false],
])('a hold with %o is released: %s', (input, isReleased) => {
  const { state, effects } = releaseGate(held, { coach: none, paused: true, t: 40, ...input })
  expect([state.gateSec, effects]).toEqual(isReleased ? [null, [{ type: 'resume' }]] : [40, []])
})

test("a hold outlasts its own pause, but not the user's play", () => {
  // An inactive frame without a seek keeps the hold, since the guide's own pause looks just like
  // this.
  expect(decide(held, frame(40, paused)).state.gateSec).toBe(40)
  // An active frame means that the user has pressed play. With no last paragraph known, no stop
  // counts as crossed, so the hold is dropped even though the sequence is still engaged.
  expect(decide(held, frame(40, { coach: engaged })).state.gateSec).toBeNull()
})
