/*
 * Keeps the template list in the store in step with the account and with the user's edits. A
 * change of account empties the list and loads it anew, and each edit applies the service's answer
 * to the list through list.change.
 */
import type { TemplateCreateRequest, TemplateUpdateRequest } from '@kelo/validation'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { teardownOf } from '../../lib/teardown.ts'
import { createLoadedList } from '../loadedList.ts'
import type { ModuleDeps } from '../moduleDeps.ts'

/** The summary templates of the signed-in account. */
export function createTemplates({ store, kelo }: Pick<ModuleDeps, 'store' | 'kelo'>) {
  const list = createLoadedList(store, 'templates', kelo.listTemplates)

  function loadTemplates(): void {
    // Without an account nothing is requested, so a guest's list stays empty.
    if (store.get().auth) list.get().catch(logFailure('listTemplates'))
  }

  function loadForNewOwner(): void {
    list.reset()
    store.set({ templates: [], templatesLoad: 'none' })
    loadTemplates()
  }

  return {
    actions: {
      /** For every screen that is about to show them. */
      loadTemplates,

      // With a and b listed and b created, the old b is filtered out and the answer appended, so b
      // appears once.
      createTemplate: (template: TemplateCreateRequest) =>
        list.change(kelo.createTemplate(template), (templates, created) => [
          // A list that arrived first may hold it already.
          ...templates.filter(({ id }) => id !== created.id),
          created,
        ]),

      // The answer is laid over the old entry, which keeps its place. An id that is not listed
      // changes nothing.
      updateTemplate: (id: string, patch: TemplateUpdateRequest) =>
        list.change(kelo.updateTemplate(id, patch), (templates, changed) =>
          templates.map((template) =>
            template.id === id ? { ...template, ...changed } : template,
          ),
        ),

      deleteTemplate: (id: string) =>
        list.change(kelo.deleteTemplate(id), (templates) =>
          templates.filter((template) => template.id !== id),
        ),
    },

    start: () =>
      teardownOf(
        store.watch((state) => [state.auth?.email, state.sessionEpoch], loadForNewOwner),
        list.reset,
      ),
  }
}
