import type { Template } from '@kelo/shared-types'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { createGeneration } from '../../../../../shared/generation.ts'
import { resolveIpcError } from '../../../lib/errors/ipcError.ts'
import { logFailure } from '../../../lib/errors/logFailure.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'

type Fields = Pick<Template, 'name' | 'structure'>

const BLANK: Fields = { name: '', structure: '' }
/** Stands for the id of a template that the service does not have yet. */
const NEW_ID = ''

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
  // What failed after another template was opened is shown once its own template is opened again.
  const [failed] = useState(() => new Map<string, View>())

  const { selectedId, isNew = false } = view
  const shown = isNew ? undefined : (templates.find(({ id }) => id === selectedId) ?? templates[0])
  const fields: Fields | undefined = view.typed ?? shown
  /** The view with the template that it shows, even after the list has changed. */
  const pinned: View = { ...view, selectedId: shown?.id ?? selectedId }
  const showError = (error?: string) => setView((latest) => ({ ...latest, error }))

  function open(next: View) {
    views.next()
    setView(next)
  }

  function choose(id: string, next: View) {
    open(failed.get(id) ?? next)
    failed.delete(id)
  }

  async function run(
    request: Promise<void>,
    after: View | null,
    errorText: (error: unknown) => string,
  ) {
    const isSameView = views.current()
    const succeed = () => after && isSameView() && open(after)
    function fail(reason: unknown) {
      const error = errorText(reason)
      if (isSameView()) showError(error)
      else failed.set(shown?.id ?? NEW_ID, { ...pinned, error })
    }
    setBusy(true)
    showError()
    await request.then(succeed, fail)
    setBusy(false)
  }

  function save({ name, structure }: Fields) {
    if (!name.trim() || !structure.trim()) return showError(t('fillRequired'))
    const sent = { name, structure }
    const request = shown ? updateTemplate(shown.id, sent) : createTemplate(sent)
    void run(request, isNew ? { selectedId } : null, (error) => {
      logFailure('save template')(error)
      return resolveIpcError(error, t('saveFailed'))
    })
  }

  function remove({ id }: Template) {
    void run(deleteTemplate(id), {}, (error) => {
      logFailure('delete template')(error)
      return t('deleteFailed')
    })
  }

  return {
    templates,
    shown,
    isNew,
    fields,
    busy,
    error: view.error,
    select: (id: string) => id !== shown?.id && choose(id, { selectedId: id }),
    startNew: () => choose(NEW_ID, { selectedId, isNew: true, typed: BLANK }),
    startCopy: (typed: Fields) => open({ selectedId, isNew: true, typed }),
    cancelNew: () => open({ selectedId }),
    type: (typed: Fields) => setView({ ...pinned, typed }),
    save,
    remove,
  }
}
