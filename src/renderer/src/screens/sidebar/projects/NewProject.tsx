/*
 * Lets the user add a project from the sidebar, through a field in the list or through a dialog,
 * depending on the sidebar's shape. Both forms hand the name to the same create function and learn
 * from its boolean whether to finish. The open flag and the last refusal live in the outer
 * component, so a refusal can be shown by whichever form is in use.
 */
import { CloseButton } from '@kelo/ui'
import { PROJECT_NAME_MAX } from '@kelo/validation'
import { type FormEvent, useId, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { ErrorLine } from '../../../components/ErrorLine.tsx'
import { InlineField } from '../../../components/inlineField/InlineField.tsx'
import { Modal } from '../../../components/modal/Modal.tsx'
import type { ProjectRefusal } from '../../../state/meetings/projects.ts'
import { useAppActions } from '../../../state/useApp.ts'
import { NavItem } from '../NavItem.tsx'
import type { SectionProps } from '../shape.ts'

/** Turns into a field where there is room for one, and opens a dialog where there can be none. */
export function NewProject({ shape }: SectionProps) {
  const { t } = useTranslation('sidebar')
  const { addProject, setSidebarMode } = useAppActions()
  const [open, setOpen] = useState(false)
  const [refusal, setRefusal] = useState<ProjectRefusal | null>(null)

  function begin() {
    setRefusal(null)
    // A rail chosen by the user can be widened to make room for the field. In a compact window it
    // cannot, so the mode is left alone and the dialog opens.
    if (shape.modeCollapsed && !shape.compact) setSidebarMode('expanded')
    setOpen(true)
  }

  /** Answers whether the project is there now. */
  async function create(name: string): Promise<boolean> {
    // The answer is null on success and a reason otherwise; storing it either way also clears the
    // message of an earlier try.
    const refused = await addProject(name)
    setRefusal(refused)
    return refused === null
  }

  // Leaves the refusal standing, so its message can outlast the field until the next attempt
  // begins.
  const close = () => setOpen(false)
  // A compact shape always counts as collapsed too, so the field and the dialog never show
  // together.
  const inPlace = open && !shape.modeCollapsed

  return (
    <>
      {inPlace && (
        <InlineField
          className="project-field"
          maxLength={PROJECT_NAME_MAX}
          label={t('projectNamePlaceholder')}
          placeholder={t('projectNamePlaceholder')}
          discardOnLeave
          onCommit={create}
          onClose={close}
        />
      )}
      <NavItem
        hidden={inPlace}
        className="project-new"
        icon="plusCircle"
        label={t('newProject')}
        inRail={shape.modeCollapsed}
        onClick={begin}
      />
      {refusal && !shape.modeCollapsed && <Refusal reason={refusal} />}
      {open && shape.compact && (
        <NewProjectDialog refusal={refusal} onCreate={create} onClose={close} />
      )}
    </>
  )
}

function Refusal({ reason }: { reason: ProjectRefusal }) {
  const { t } = useTranslation('settings')
  // Only a taken name has words of its own; other reasons share the general message.
  const error = reason === 'exists' ? 'exists' : 'createFailed'
  return <ErrorLine text={t(`storage.projects.errors.${error}`)} />
}

interface NewProjectDialogProps {
  refusal: ProjectRefusal | null
  onCreate: (name: string) => Promise<boolean>
  onClose: () => void
}

function NewProjectDialog({ refusal, onCreate, onClose }: NewProjectDialogProps) {
  const { t } = useTranslation(['sidebar', 'common'])
  const titleId = useId()
  const field = useRef<HTMLInputElement>(null)
  const [name, setName] = useState('')
  const [busy, setBusy] = useState(false)
  // Trimming serves this check alone. The name is passed on as typed.
  const blank = name.trim() === ''

  async function submit(event: FormEvent) {
    event.preventDefault()
    // The button is not disabled during a request, so this is what stops a second click from
    // creating the project twice.
    if (blank || busy) return
    setBusy(true)
    // After success busy stays set, because closing removes the dialog; only a refusal frees the
    // form for another try.
    if (await onCreate(name)) onClose()
    else setBusy(false)
  }

  return createPortal(
    <Modal labelledBy={titleId} initialFocusRef={field} onClose={onClose}>
      <form className="dialog-form project-dialog" onSubmit={submit}>
        <h2 id={titleId}>{t('newProject')}</h2>
        <input
          ref={field}
          className="input"
          aria-label={t('projectNamePlaceholder')}
          placeholder={t('projectNamePlaceholder')}
          value={name}
          maxLength={PROJECT_NAME_MAX}
          onChange={(event) => setName(event.target.value)}
        />
        {refusal && <Refusal reason={refusal} />}
        <button type="submit" className="btn primary" disabled={blank}>
          {t('createProject')}
        </button>
        <CloseButton className="set-close" aria-label={t('common:cancel')} onClick={onClose} />
      </form>
    </Modal>,
    document.body,
  )
}
