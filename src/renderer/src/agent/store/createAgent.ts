/*
 * Builds the store and the modules around it, and joins their actions into one object. A question
 * goes from the composer to the consent gate and from there to the rounds, which turn to
 * `failures` when no answer comes. The order of creation follows that dependency backwards, since
 * each module is handed the ones it calls.
 */
import type { AgentStreamPushes } from '../../../../shared/api/index.ts'
import { teardownOf } from '../../lib/teardown.ts'
import { createConsentGate } from '../turns/consentGate.ts'
import { createFailures } from '../turns/failures.ts'
import { createRounds } from '../turns/rounds.ts'
import { createTurns } from '../turns/turns.ts'
import type { AgentDeps } from './agentDeps.ts'
import { createAgentStore } from './agentState.ts'
import { createComposer } from './composer.ts'
import { createConversations } from './conversations.ts'
import { createDemoPrompts } from './demoPrompts.ts'
import { createModelChoice } from './modelChoice.ts'

interface Surroundings extends Omit<AgentDeps, 'store'> {
  pushes: AgentStreamPushes | undefined
}

export type Agent = ReturnType<typeof createAgent>

/** Everything behind one account's panel. Nothing is heard until `start`, which may run again. */
export function createAgent({ app, actions, pushes }: Surroundings) {
  const store = createAgentStore()
  const deps = { store, app, actions }

  const turns = createTurns(deps)
  const modelChoice = createModelChoice(deps)
  const conversations = createConversations({ ...deps, turns })
  const failures = createFailures({ ...deps, turns, modelChoice })
  const rounds = createRounds({ ...deps, turns, conversations, failures })
  const gate = createConsentGate({ ...deps, turns, runAsk: rounds.runAsk })
  const composer = createComposer({ ...deps, ask: gate.ask })

  // The actions are spread into one object, so their names must differ between modules: a later
  // one would silently replace an earlier one.
  return {
    store,
    actions: {
      ...composer.actions,
      ...gate.actions,
      ...rounds.actions,
      ...conversations.actions,
      ...modelChoice.actions,
      ...createDemoPrompts(deps),
    },
    // Joined into one teardown, so the caller has a single function to call.
    start: () => teardownOf(rounds.start(pushes), modelChoice.start(), composer.start()),
  }
}
