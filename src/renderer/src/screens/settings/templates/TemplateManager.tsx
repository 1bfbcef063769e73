/*
 * Puts the list of templates beside an editor for the one shown. `useTemplateEditing` holds the
 * selection, the typed fields and the actions, and its result is spread into both halves, so they
 * cannot disagree. The templates are loaded on mounting, and a failed load takes the editor's
 * place unless a new template is being written. Built-in templates can be viewed and copied but
 * not edited.
 */
import { BUSY_BUTTON, classNames, Icon } from '@kelo/ui'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { LoadFailed } from '../../../components/cloud/LoadFailed.tsx'
import { ErrorLine } from '../../../components/ErrorLine.tsx'
import { tipIfClipped } from '../../../components/tooltip/tip.ts'
import { once } from '../../../lib/browser/doubleClick.ts'
import { hasFailed } from '../../../state/loaded.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { type TemplateEditing, useTemplateEditing } from './useTemplateEditing.ts'

export function TemplateManager() {
  const editing = useTemplateEditing()
  const { loadTemplates } = useAppActions()
  const load = useAppState((state) => state.templatesLoad)
  // Passed directly as the effect, so whatever `loadTemplates` returns is taken as the cleanup. It
  // has to return nothing or a function, not a promise.
  useEffect(loadTemplates, [loadTemplates])

  // A draft does not depend on the loaded list, so a failed load must not replace the editor and
  // hide what has been typed.
  return (
    <div className="templates">
      <TemplateList {...editing} />
      {hasFailed(load) && !editing.isNew ? (
        <LoadFailed what="templates" load={load} retry={loadTemplates} />
      ) : (
        <TemplateEditor {...editing} />
      )}
    </div>
  )
}

/**
 * The click handler is optional because the draft's entry is already the current one and has
 * nothing to select.
 */
function Entry({ name, on, onClick }: { name: string; on: boolean; onClick?: () => void }) {
  return (
    <button
      type="button"
      className={classNames('list-row', on && 'on')}
      aria-current={on}
      onClick={onClick}
    >
      <span className="ellipsis" {...tipIfClipped(name)}>
        {name}
      </span>
    </button>
  )
}

function TemplateList({ templates, shown, isNew, fields, select, startNew }: TemplateEditing) {
  const { t } = useTranslation('settings', { keyPrefix: 'templates.list' })
  // The draft is not among `templates`, so it gets an entry of its own at the end. That entry
  // follows the name as it is typed and shows the "new template" text while the name is empty.
  return (
    <div className="templates-list">
      {templates.map(({ id, name }) => (
        <Entry key={id} name={name} on={id === shown?.id} onClick={() => select(id)} />
      ))}
      {isNew && <Entry name={fields?.name || t('newTemplate')} on />}
      <button type="button" className="list-row templates-new" onClick={startNew}>
        <Icon name="plusCircle" size={16} />
        {t('newTemplate')}
      </button>
    </div>
  )
}

function TemplateEditor(editing: TemplateEditing) {
  const { shown, fields, busy } = editing
  const { t } = useTranslation(['settings', 'common'])
  // Without fields there is nothing to edit, so only the list remains. This has to come after the
  // translation hook.
  if (!fields) return null
  const { name, structure } = fields
  // A draft has no `shown` template and so counts as editable.
  const readOnly = shown?.builtin ?? false
  // Also the React key of the dismiss button. When a draft becomes a saved template it goes from
  // 'create' to 'save', so "Delete" is a new element and does not inherit focus from "Cancel".
  const saveLabel = shown ? 'save' : 'create'
  // A new template closes once the service has it, with whatever would be typed until then.
  const isClosing = busy && !shown

  // "Delete" asks nothing, and may take the place of "Cancel".
  function dismiss() {
    // A stored template is removed, a draft merely dropped; `shown` tells the two apart.
    if (shown) editing.remove(shown)
    else editing.cancelNew()
  }

  // Built-in templates disable the fields, while a draft being saved makes them read-only, which
  // stops typing but keeps focus. Each change hands over both name and structure, the untouched
  // one as it was. Copying starts from a translated name built on the original's, with the same
  // structure.
  return (
    <div className="templates-editor">
      <label className="field">
        <span className="field-label">{t('templates.fields.name')}</span>
        <input
          className="input"
          value={name}
          disabled={readOnly}
          readOnly={isClosing}
          onChange={(event) => editing.type({ name: event.target.value, structure })}
        />
      </label>
      <label className="field">
        <span className="field-label">{t('templates.fields.structure')}</span>
        <textarea
          className="input"
          rows={8}
          value={structure}
          disabled={readOnly}
          readOnly={isClosing}
          onChange={(event) => editing.type({ name, structure: event.target.value })}
        />
        {readOnly && <span className="set-hint">{t('templates.builtinHint')}</span>}
      </label>
      <ErrorLine text={editing.error} />
      {readOnly ? (
        <div className="templates-actions">
          <button
            type="button"
            className="btn"
            onClick={() =>
              editing.startCopy({ name: t('templates.copyName', { name }), structure })
            }
          >
            <Icon name="copy" size={14} />
            {t('templates.actions.copy')}
          </button>
        </div>
      ) : (
        <div className="templates-actions">
          <button
            type="button"
            className="btn primary"
            onClick={() => editing.save(fields)}
            {...(busy && BUSY_BUTTON)}
          >
            {t(`templates.actions.${busy ? 'saving' : saveLabel}`)}
          </button>
          <button
            key={saveLabel}
            type="button"
            className={classNames('btn', shown && 'destructive')}
            onClick={once(dismiss)}
            {...(busy && BUSY_BUTTON)}
          >
            {t(shown ? 'common:delete' : 'common:cancel')}
          </button>
        </div>
      )}
    </div>
  )
}
