import type { ModelDescriptor } from '@kelo/shared-types'
import type { ModuleDeps } from './moduleDeps.ts'

/** The agent's models, fetched once per run for all who ask. A failed fetch is not remembered. */
export function createAgentModels({ kelo }: Pick<ModuleDeps, 'kelo'>) {
  let cached: Promise<ModelDescriptor[]> | undefined

  function refreshModels(): Promise<ModelDescriptor[]> {
    const request = kelo.getModels().catch((error: unknown) => {
      if (cached === request) cached = undefined
      throw error
    })
    cached = request
    return request
  }

  return { actions: { refreshModels, getCachedModels: () => cached ?? refreshModels() } }
}
