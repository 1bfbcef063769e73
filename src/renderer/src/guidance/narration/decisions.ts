import type {
  NarrationChain,
  NarrationCue,
  NarrationHint,
  NarrationRingTarget,
} from '../../../../shared/demo/narration.ts'
import type { CoachOrigin } from '../../state/firstSteps/coachState.ts'
import type { CoachKey } from '../../state/firstSteps/sequences.ts'
import { cueIndexAt, nextHinted } from './cues.ts'

/** More than a hold ever takes back, so that its own move is no rewind. */
const REWIND_SEC = 0.5
const STILL_THERE_SEC = 0.25

/** What one run of the demo remembers. Paragraphs are named by the index of their cue. */
export interface NarrationState {
  /** Null after a pause, so that playing on counts as entering the paragraph. */
  lastIdx: number | null
  lastT: number | null
  /** The paragraphs whose hint is used up, whether or not it found its control. */
  fired: readonly number[]
  /** The paragraph whose ring is live. It is drawn only while nothing stands in its way. */
  ringIdx: number | null
  ringShown: NarrationRingTarget | null
  /** The paragraph whose hint started the latest sequence. */
  chainIdx: number | null
  /** Where the narration waits for the user to finish a sequence. */
  gateSec: number | null
}

export const initialNarrationState: NarrationState = {
  lastIdx: null,
  lastT: null,
  fired: [],
  ringIdx: null,
  ringShown: null,
  chainIdx: null,
  gateSec: null,
}

/** The running guided sequence, as the narration sees it. */
export interface NarrationCoach {
  key: CoachKey | null
  origin: CoachOrigin | null
  engaged: boolean
  hidden: boolean
}

export interface DecideInput {
  /** The playhead, in seconds. */
  t: number
  cues: readonly NarrationCue[]
  /** The demo plays, and the first steps are open. */
  active: boolean
  /** The user has moved the playhead since the previous step. */
  userSeeked: boolean
  coach: NarrationCoach
  targetPresent(hint: NarrationHint): boolean
}

interface ReleaseInput {
  /** The playhead, in seconds. */
  t: number
  paused: boolean
  coach: NarrationCoach
}

export type NarrationEffect =
  | { type: 'showRing'; target: NarrationRingTarget }
  | { type: 'hideRing' }
  | { type: 'startChain'; chain: NarrationChain }
  | { type: 'dismissChain' }
  | { type: 'pause'; snapToSec: number }
  | { type: 'resume' }

export interface Decision {
  state: NarrationState
  effects: NarrationEffect[]
}

const isOpen = ({ key, hidden }: NarrationCoach) => key !== null && !hidden

const isIgnored = (coach: NarrationCoach) =>
  isOpen(coach) && coach.origin === 'narration' && !coach.engaged

function ringChange(state: NarrationState, target: NarrationRingTarget | null): NarrationEffect[] {
  if (target === state.ringShown) return []
  return [target ? { type: 'showRing', target } : { type: 'hideRing' }]
}

/** The user has pressed the ringed control. Its paragraph stays fired, so the ring is not back. */
export function dismissRing(state: NarrationState): Decision {
  return { state: { ...state, ringIdx: null, ringShown: null }, effects: ringChange(state, null) }
}

function rest(before: NarrationState, { coach, userSeeked }: DecideInput): Decision {
  const { state, effects } = dismissRing(before)
  return {
    state: { ...state, lastIdx: null, gateSec: userSeeked ? null : state.gateSec },
    effects: isIgnored(coach) ? [...effects, { type: 'dismissChain' }] : effects,
  }
}

/** Going back, or seeking into a paragraph, lets its hint come again. */
function rearm({ fired, lastT }: NarrationState, { t, userSeeked }: DecideInput, idx: number) {
  if (lastT !== null && t < lastT - REWIND_SEC) return fired.filter((index) => index < idx)
  return userSeeked ? fired.filter((index) => index !== idx) : fired
}

/** The next hinted paragraph, if the playhead has run into it while the user is busy with a step. */
function crossedStop({ lastIdx }: NarrationState, { t, cues, coach, userSeeked }: DecideInput) {
  if (lastIdx === null || userSeeked || !isOpen(coach) || !coach.engaged) return undefined
  const stop = nextHinted(cues, lastIdx)
  return stop && t >= stop.startSec ? stop : undefined
}

function hold(before: NarrationState, { cues }: DecideInput, { startSec }: NarrationCue): Decision {
  const { state, effects } = dismissRing(before)
  return {
    state: { ...state, lastIdx: cueIndexAt(cues, startSec), lastT: startSec, gateSec: startSec },
    effects: [...effects, { type: 'pause', snapToSec: startSec }],
  }
}

/** A new paragraph ends the narration's own sequence, if the user has ignored it or put it away. */
function endsSequence(state: NarrationState, coach: NarrationCoach, idx: number): boolean {
  if (idx === state.lastIdx) return false
  const isPutAway = coach.origin === 'narration' && coach.hidden && state.chainIdx !== idx
  return isPutAway || isIgnored(coach)
}

function narrate(state: NarrationState, input: DecideInput, idx: number): Decision {
  const { t, cues, coach, targetPresent } = input
  const next = { ...state, lastIdx: idx, lastT: t, gateSec: null }
  const effects: NarrationEffect[] = []
  if (next.ringIdx !== idx) next.ringIdx = null

  const dismissed = endsSequence(state, coach, idx)
  if (dismissed) {
    effects.push({ type: 'dismissChain' })
    next.chainIdx = null
  }

  const cue = cues[idx]
  // While a sequence shows, the hint waits: for the end of that, or of its own paragraph.
  const hint = isOpen(coach) && !dismissed ? undefined : cue?.hint
  if (cue && hint && t >= (cue.hintSec ?? cue.startSec) && !state.fired.includes(idx)) {
    next.fired = [...state.fired, idx]
    if (hint.kind === 'ring' && targetPresent(hint)) next.ringIdx = idx
    if (hint.kind === 'chain' && targetPresent(hint)) {
      effects.push({ type: 'startChain', chain: hint.chain })
      next.chainIdx = idx
    }
  }

  const rings = hint?.kind === 'ring' && next.ringIdx === idx && targetPresent(hint)
  next.ringShown = rings ? hint.target : null
  return { state: next, effects: [...effects, ...ringChange(state, next.ringShown)] }
}

/** One step of the guide. The caller keeps the new state before it applies the effects. */
export function decide(before: NarrationState, input: DecideInput): Decision {
  if (!input.active) return rest(before, input)

  const idx = cueIndexAt(input.cues, input.t)
  // The playhead may be reported once more, further on, before a hold's pause takes effect.
  const ranOn = before.gateSec !== null && before.lastIdx !== null && idx > before.lastIdx
  if (ranOn && !input.userSeeked) return { state: { ...before, lastIdx: idx }, effects: [] }

  const state = { ...before, fired: rearm(before, input, idx) }
  const stop = crossedStop(state, input)
  return stop ? hold(state, input, stop) : narrate(state, input, idx)
}

/** A held narration goes on once its sequence is over, unless the user has taken the player over. */
export function releaseGate(state: NarrationState, { coach, paused, t }: ReleaseInput): Decision {
  const waits = state.gateSec !== null && paused && Math.abs(t - state.gateSec) < STILL_THERE_SEC
  if (!waits || isOpen(coach)) return { state, effects: [] }
  return { state: { ...state, gateSec: null }, effects: [{ type: 'resume' }] }
}
