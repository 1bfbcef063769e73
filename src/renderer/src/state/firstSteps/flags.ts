import { DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { teardownOf } from '../../lib/teardown.ts'
import type { PlaybackController } from '../../playback/controller.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { allFirstStepsDone, hasOwnMeeting, ITEM_FLAG } from './items.ts'
import type { FirstStepKey } from './sequences.ts'

const WRITE = {
  demoOpened: 'setDemoOpened',
  agentAsked: 'setAgentAsked',
  recordMarked: 'setRecordMarked',
  checklistClosed: 'setChecklistClosed',
  firstStepsAutoShown: 'setFirstStepsAutoShown',
} as const

export interface FlagsDeps extends ModuleDeps {
  playback: Pick<PlaybackController, 'onStarted' | 'onEnded'>
}

/** The checklist's flags. They belong to the installation, whoever is signed in. */
export function createFlags({ store, kelo, track, playback }: FlagsDeps) {
  let allDoneReported = false

  /** The new value holds for this run, whatever becomes of the write. */
  function save(flag: keyof typeof WRITE, value: boolean): void {
    kelo[WRITE[flag]](value).catch(logFailure(WRITE[flag]))
    store.set({ [flag]: value })
  }

  /** The user has really done what the item asks for. */
  function complete(item: FirstStepKey): void {
    const state = store.get()
    if (state[ITEM_FLAG[item]]) return
    if (state.demoSeeded || item === 'demo') {
      track('first_steps_item_completed', { item })
      track('first_steps_item_marked', { item, manual: false })
    }
    save(ITEM_FLAG[item], true)
  }

  /** A checklist that loads complete has no earlier value, and so reports nothing. */
  function reportAllDone(isDone: boolean | null, wasDone: boolean | null): void {
    if (!isDone || wasDone !== false || allDoneReported) return
    allDoneReported = true
    track('first_steps_all_completed')
  }

  const actions = {
    markAgentAsked: () => complete('agent'),

    /** The user's own tick, or its removal. */
    setFirstStepMarked(item: FirstStepKey, done: boolean): void {
      if (done) track('first_steps_item_marked', { item, manual: true })
      else track('first_steps_item_unmarked', { item })
      save(ITEM_FLAG[item], done)
    },

    /** There is no way back. */
    closeChecklist(): void {
      if (!store.get().checklistClosed) save('checklistClosed', true)
    },
  }

  const start = () =>
    teardownOf(
      playback.onStarted((id) => {
        if (id === DEMO_MEETING_ID) complete('demo')
      }),
      playback.onEnded((id) => {
        if (id === DEMO_MEETING_ID) track('narration_finished')
      }),
      store.watch(
        (state) => state.localLoaded && !state.recordMarked && hasOwnMeeting(state),
        (isDue) => isDue && complete('record'),
      ),
      store.watch((state) => (state.localLoaded ? allFirstStepsDone(state) : null), reportAllDone),
    )

  return { actions, start, markAutoShown: () => save('firstStepsAutoShown', true) }
}
