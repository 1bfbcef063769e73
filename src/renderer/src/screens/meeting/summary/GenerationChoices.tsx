/*
 * Holds the two choices that go into a summary, for both the generate card and the regenerate
 * dialog: a row of template chips and a switch for the notes. The chips only report the pressed
 * id, so the caller decides how long that choice lasts, while the switch writes straight to the
 * generation.
 */
import { classNames, Toggle } from '@kelo/ui'
import { type ReactNode, useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { LoadFailed } from '../../../components/cloud/LoadFailed.tsx'
import { hasFailed } from '../../../state/loaded.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import type { GenerationProps } from './useSummaryGeneration.ts'

interface TemplateChipsProps {
  selectedId: string | undefined
  onSelect: (templateId: string) => void
  /** Stands at the end of the row. */
  children?: ReactNode
}

export function TemplateChips({ selectedId, onSelect, children }: TemplateChipsProps) {
  const { t } = useTranslation('settings')
  const { loadTemplates } = useAppActions()
  const templates = useAppState((s) => s.templates)
  const load = useAppState((s) => s.templatesLoad)
  // The action is itself the effect, so the list is requested when the chips mount; a failed load
  // offers the same action as its retry.
  useEffect(loadTemplates, [loadTemplates])
  if (hasFailed(load)) return <LoadFailed what="templates" load={load} retry={loadTemplates} />

  return (
    <fieldset className="summary-templates" aria-label={t('templates.title')}>
      {templates.map(({ id, name }) => (
        <button
          key={id}
          type="button"
          className={classNames('chip', id === selectedId && 'on')}
          aria-pressed={id === selectedId}
          onClick={() => onSelect(id)}
        >
          <span className="ellipsis">{name}</span>
        </button>
      ))}
      {children}
    </fieldset>
  )
}

export function IncludeNotesSwitch({ meeting, generation }: GenerationProps) {
  const { t } = useTranslation('notes')
  const { track } = useAppActions()
  // With no notes there is nothing to choose, and the order then carries includeNotes as undefined
  // unless the switch had been turned off.
  if (meeting.notes.length === 0) return null

  function flip() {
    // The new value is derived from the generation's own, so the choice and the tracked event
    // agree.
    const on = !generation.includeNotes
    generation.chooseNotes(on)
    track('summary_notes_switch_toggled', { on })
  }

  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is a button, which a label can name
    <label className="summary-notes-switch">
      <Toggle on={generation.includeNotes} set={flip} />
      {t('includeNotes')}
    </label>
  )
}
