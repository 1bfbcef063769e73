import type { Template } from '@kelo/shared-types'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { createGeneration } from '../../../../../shared/generation.ts'
import { resolveIpcError } from '../../../lib/errors/ipcError.ts'
import { logFailure } from '../../../lib/errors/logFailure.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'

type Fields = Pick<Template, 'name' | 'structure'>

interface View {
  /** When the list has no such template, its first one is chosen. */
  selectedId?: string
  /** A template that the service does not have yet covers the chosen one. */
  isNew?: boolean
  /** Absent until something is typed. */
  typed?: Fields
  error?: string
}

export type TemplateEditing = ReturnType<typeof useTemplateEditing>

export function useTemplateEditing() {
  const { t } = useTranslation('settings', { keyPrefix: 'templates.errors' })
  const { createTemplate, updateTemplate, deleteTemplate } = useAppActions()
  const templates = useAppState((state) => state.templates)
  const [view, setView] = useState<View>({})
  const [busy, setBusy] = useState(false)
  // The list stays usable during a request, whose success must not close what was opened since.
  const [views] = useState(createGeneration)

  const { selectedId, isNew = false } = view
  const shown = isNew ? undefined : (templates.find(({ id }) => id === selectedId) ?? templates[0])
  const fields: Fields | undefined = view.typed ?? shown
  const showError = (error?: string) => setView((latest) => ({ ...latest, error }))

  function open(next: View) {
    views.next()
    setView(next)
  }

  async function run(request: Promise<void>, after: View | null, fail: (error: unknown) => void) {
    const isSameView = views.current()
    setBusy(true)
    showError()
    await request.then(() => after && isSameView() && open(after), fail)
    setBusy(false)
  }

  function save({ name, structure }: Fields) {
    if (!name.trim() || !structure.trim()) return showError(t('fillRequired'))
    const sent = { name, structure }
    const request = shown ? updateTemplate(shown.id, sent) : createTemplate(sent)
    void run(request, isNew ? { selectedId } : null, (error) => {
      logFailure('save template')(error)
      showError(resolveIpcError(error, t('saveFailed')))
    })
  }

  function remove({ id }: Template) {
    void run(deleteTemplate(id), {}, (error) => {
      logFailure('delete template')(error)
      showError(t('deleteFailed'))
    })
  }

  return {
    templates,
    shown,
    isNew,
    fields,
    busy,
    error: view.error,
    select: (id: string) => id !== shown?.id && open({ selectedId: id }),
    startNew: (typed: Fields) => open({ selectedId, isNew: true, typed }),
    cancelNew: () => open({ selectedId }),
    type: (typed: Fields) => setView({ ...view, selectedId: shown?.id ?? selectedId, typed }),
    save,
    remove,
  }
}
