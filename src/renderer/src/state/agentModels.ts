import type { ModelDescriptor } from '@kelo/shared-types'
import { createLoaded } from './loaded.ts'
import type { ModuleDeps } from './moduleDeps.ts'

/** The agent's models, fetched once per run for all who ask. */
export function createAgentModels({ store, kelo }: Pick<ModuleDeps, 'store' | 'kelo'>) {
  const list = createLoaded<ModelDescriptor[]>({
    load: kelo.getModels,
    read() {
      const { agentModels, agentModelsLoad } = store.get()
      return agentModelsLoad === 'loaded' ? agentModels : undefined
    },
    write: (agentModels) => store.set({ agentModels, agentModelsLoad: 'loaded' }),
    mark: (agentModelsLoad) => store.set({ agentModelsLoad }),
  })

  return { actions: { refreshModels: list.reload, getCachedModels: list.get } }
}
