/*
 * Loads the models at the start and at each change of the account, and keeps the user's pick in
 * the agent's store. `resetRetiredModel` drops the pick once the service no longer allows it.
 */
import { logFailure } from '../../lib/errors/logFailure.ts'
import { modelParam } from '../turns/analytics.ts'
import type { AgentDeps } from './agentDeps.ts'

export type ModelChoice = ReturnType<typeof createModelChoice>

/** The model that the user has picked, among those on offer. */
export function createModelChoice({ store, app, actions }: AgentDeps) {
  function loadModels(): void {
    if (!app.get().auth) return
    actions
      .getCachedModels()
      .catch((error) => console.error('Kelo: failed to load agent models', error))
  }

  return {
    actions: {
      loadModels,

      selectModel(id: string): void {
        // An id that does not fit the pattern for statistics is still selected, only not tracked.
        const { model } = modelParam(id)
        if (model) actions.track('agent_model_selected', { model })
        store.set({ selectedModelId: id })
      },
    },

    resetRetiredModel(): void {
      store.set({ selectedModelId: null })
      actions.refreshModels().catch(logFailure('refresh models after model_not_allowed'))
    },

    start() {
      loadModels()
      return app.watch((state) => state.auth, loadModels)
    },
  }
}
