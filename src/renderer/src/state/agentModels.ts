import { createLoadedList } from './loadedList.ts'
import type { ModuleDeps } from './moduleDeps.ts'

/** The agent's models, fetched once per run for all who ask. */
export function createAgentModels({ store, kelo }: Pick<ModuleDeps, 'store' | 'kelo'>) {
  const list = createLoadedList(store, 'agentModels', kelo.getModels)
  return { actions: { refreshModels: list.reload, getCachedModels: list.get } }
}
