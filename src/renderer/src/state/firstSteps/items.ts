/*
 * Works out from the state which checklist items are done: by their stored flag, or by what the
 * list of meetings shows.
 */
import { DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'
import type { AppValues } from '../appState.ts'
import { FIRST_STEP_KEYS, type FirstStepKey } from './sequences.ts'

export const ITEM_FLAG = {
  demo: 'demoOpened',
  agent: 'agentAsked',
  record: 'recordMarked',
} as const

export const hasDemo = ({ meetings }: AppValues) =>
  meetings.some(({ id }) => id === DEMO_MEETING_ID)

export const hasOwnMeeting = ({ meetings }: AppValues) =>
  meetings.some(({ id }) => id !== DEMO_MEETING_ID)

/** The checklist shows, and the demo's narration gives its hints. */
export const firstStepsOpen = (state: AppValues) => state.demoSeeded && !state.checklistClosed

/** Done by a fact that no unmarking can undo. */
export function isItemLocked(state: AppValues, item: FirstStepKey): boolean {
  // With one own meeting and no demo, `demo` and `record` are both locked. An empty list locks
  // `demo` too, so the answer means little before the library has loaded.
  return (item === 'demo' && !hasDemo(state)) || (item === 'record' && hasOwnMeeting(state))
}

export function isItemDone(state: AppValues, item: FirstStepKey): boolean {
  return state[ITEM_FLAG[item]] || isItemLocked(state, item)
}

export function doneCount(state: AppValues): number {
  return FIRST_STEP_KEYS.filter((item) => isItemDone(state, item)).length
}

export function allFirstStepsDone(state: AppValues): boolean {
  // Without a seeded demo the list is never complete, whatever the flags say.
  return state.demoSeeded && doneCount(state) === FIRST_STEP_KEYS.length
}
