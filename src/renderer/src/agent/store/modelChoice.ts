import type { ModelDescriptor } from '@kelo/shared-types'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { modelParam } from '../turns/analytics.ts'
import type { AgentDeps } from './agentDeps.ts'

export type ModelChoice = ReturnType<typeof createModelChoice>

/** The models on offer, and the one that the user has picked. */
export function createModelChoice({ store, app, actions }: AgentDeps) {
  const show = (models: ModelDescriptor[]) => store.set({ models })

  function load(): void {
    if (!app.get().auth) return
    actions
      .getCachedModels()
      .then(show, (error) => console.error('Kelo: failed to load agent models', error))
  }

  return {
    actions: {
      selectModel(id: string): void {
        const { model } = modelParam(id)
        if (model) actions.track('agent_model_selected', { model })
        store.set({ selectedModelId: id })
      },
    },

    resetRetiredModel(): void {
      store.set({ selectedModelId: null })
      actions.refreshModels().then(show, logFailure('refresh models after model_not_allowed'))
    },

    start() {
      load()
      return app.watch((state) => state.auth, load)
    },
  }
}
