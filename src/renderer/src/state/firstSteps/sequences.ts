import { DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'
import type { NarrationChain } from '../../../../shared/demo/narration.ts'

/** The checklist's items, in its order. */
export const FIRST_STEP_KEYS = ['demo', 'agent', 'record'] as const
/** What the checklist offers once its items are done, in its order. */
export const COMPLETION_LINKS = ['templates', 'search', 'import', 'calendar'] as const

export type FirstStepKey = (typeof FIRST_STEP_KEYS)[number]
export type LinkChainKey = (typeof COMPLETION_LINKS)[number]

/** A guided sequence. It is named after its first step. */
export type ChainKey = FirstStepKey | LinkChainKey | NarrationChain

/** A step of a guided sequence. */
export type CoachKey =
  | ChainKey
  | 'demo-play'
  | 'agent-questions'
  | 'record-stop'
  | 'calendar-menu'
  | 'support-more'
  | 'support-contacts'
  | 'templates-settings'
  | 'templates-tab'

interface Step {
  chain: ChainKey
  n: 1 | 2 | 3
  total: number
  /** The `data-coach` mark of its control, where that is not the step's own key. */
  target?: string
  /** Where a press leads. The agent's panel and the recorder move their sequences on themselves. */
  next?: CoachKey
  /** The screen to which the control navigates. */
  nextScreen?: string
  /** For a control in a menu or a dialog: what follows when that closes without the press. */
  onTargetGone?: CoachKey | 'end'
  /** The control lies inside a modal dialog. */
  aboveModal?: true
}

export const STEPS: Readonly<Record<CoachKey, Step>> = {
  demo: {
    chain: 'demo',
    n: 1,
    total: 2,
    next: 'demo-play',
    nextScreen: `meeting:${DEMO_MEETING_ID}`,
  },
  'demo-play': { chain: 'demo', n: 2, total: 2 },

  agent: { chain: 'agent', n: 1, total: 2 },
  'agent-questions': { chain: 'agent', n: 2, total: 2 },

  record: { chain: 'record', n: 1, total: 2 },
  'record-stop': { chain: 'record', n: 2, total: 2 },

  calendar: { chain: 'calendar', n: 1, total: 2, next: 'calendar-menu', nextScreen: 'calendar' },
  'calendar-menu': { chain: 'calendar', n: 2, total: 2 },

  support: { chain: 'support', n: 1, total: 3, target: 'account', next: 'support-more' },
  'support-more': {
    chain: 'support',
    n: 2,
    total: 3,
    next: 'support-contacts',
    onTargetGone: 'support',
  },
  'support-contacts': { chain: 'support', n: 3, total: 3, onTargetGone: 'end' },

  templates: { chain: 'templates', n: 1, total: 3, target: 'account', next: 'templates-settings' },
  'templates-settings': {
    chain: 'templates',
    n: 2,
    total: 3,
    next: 'templates-tab',
    onTargetGone: 'templates',
  },
  'templates-tab': { chain: 'templates', n: 3, total: 3, onTargetGone: 'end', aboveModal: true },

  search: { chain: 'search', n: 1, total: 1 },
  import: { chain: 'import', n: 1, total: 1 },
}

export const markOf = (key: CoachKey): string => STEPS[key].target ?? key

export const isLastStep = (key: CoachKey): boolean => STEPS[key].n === STEPS[key].total

/**
 * Something in the state is still to move this step on, so neither a press nor "Got it" ends its
 * sequence. The record sequence lasts until the recording does.
 */
export const advancesInState = (key: CoachKey): boolean => !isLastStep(key) || key === 'record-stop'

/** Names what the main view shows. A step belongs to one screen, and ends when that is left. */
export function coachScreen(state: { route: string; selectedMeetingId: string | null }): string {
  return state.route === 'meeting' ? `meeting:${state.selectedMeetingId ?? ''}` : state.route
}

type AdvanceDecision =
  | { kind: 'none' }
  /** The next step's screen already shows. */
  | { kind: 'now'; next: CoachKey }
  /** The control opens a menu or a dialog, in which the next step lies. */
  | { kind: 'deferred'; next: CoachKey }
  /** The next step waits for the control's own navigation. */
  | { kind: 'pending'; next: CoachKey; screen: string }

/** What a press on a step's control does. */
export function advanceDecision(key: CoachKey, currentScreen: string): AdvanceDecision {
  const { next, nextScreen } = STEPS[key]
  if (!next) return { kind: 'none' }
  if (!nextScreen) return { kind: 'deferred', next }
  if (nextScreen === currentScreen) return { kind: 'now', next }
  return { kind: 'pending', next, screen: nextScreen }
}

/** A first step that would only lead to where the user already is gets skipped. */
export function chainStart(chain: ChainKey, screen: string, agentOpen: boolean): CoachKey {
  if (chain === 'agent' && agentOpen) return 'agent-questions'
  const decision = advanceDecision(chain, screen)
  return decision.kind === 'now' ? decision.next : chain
}

/** The counter as the user sees it, which leaves out the steps before `first`. */
export function shownStep(key: CoachKey, first: CoachKey | null): { n: number; total: number } {
  const { chain, n, total } = STEPS[key]
  const skipped = first && STEPS[first].chain === chain ? STEPS[first].n - 1 : 0
  return { n: n - skipped, total: total - skipped }
}
