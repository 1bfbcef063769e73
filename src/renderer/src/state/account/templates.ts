import type { Template } from '@kelo/shared-types'
import type { TemplateCreateRequest, TemplateUpdateRequest } from '@kelo/validation'
import { createGeneration } from '../../../../shared/generation.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { teardownOf } from '../../lib/teardown.ts'
import type { ModuleDeps } from '../moduleDeps.ts'

/** The summary templates of the signed-in account. */
export function createTemplates({ store, kelo }: Pick<ModuleDeps, 'store' | 'kelo'>) {
  const owners = createGeneration()

  async function take(request: Promise<Template[]>): Promise<void> {
    const isSameOwner = owners.current()
    const templates = await request
    if (isSameOwner()) store.set({ templates })
  }

  function loadForNewOwner(): void {
    owners.next()
    if (store.get().auth) take(kelo.listTemplates()).catch(logFailure('listTemplates'))
  }

  return {
    actions: {
      createTemplate: (template: TemplateCreateRequest) => take(kelo.createTemplate(template)),
      updateTemplate: (id: string, patch: TemplateUpdateRequest) =>
        take(kelo.updateTemplate(id, patch)),
      deleteTemplate: (id: string) => take(kelo.deleteTemplate(id)),
    },

    start: () =>
      teardownOf(
        store.watch((state) => [state.auth?.email, state.sessionEpoch], loadForNewOwner),
        owners.next,
      ),
  }
}
