/*
 * Lists the projects and lets one be created, renamed or deleted at a time. `step` says which
 * project is being named or deleted, and the edits go through `useProjectEdits`, which supplies
 * the busy flag and the error. A press made while an edit is running is kept in `waiting` and
 * carried out by `goOn` when that edit has succeeded. Names identify projects throughout, as list
 * keys and in steps.
 */
import { Icon } from '@kelo/ui'
import { PROJECT_NAME_MAX } from '@kelo/validation'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { DEFAULT_PROJECT_NAME, projectOf } from '../../../../../shared/meetings/projects.ts'
import { ErrorLine } from '../../../components/ErrorLine.tsx'
import { InlineField } from '../../../components/inlineField/InlineField.tsx'
import { ConfirmDeleteModal } from '../../../components/modal/ConfirmDeleteModal.tsx'
import { tipIfClipped, tipLabel } from '../../../components/tooltip/tip.ts'
import { passToNextRow } from '../../../lib/browser/focusKeeper.ts'
import type { State } from '../../../state/appStore.ts'
import { useAppState } from '../../../state/useApp.ts'
import { useProjectEdits } from './useProjectEdits.ts'
import './projects.css'

/** Stands for the project that is yet to be named. No real one has an empty name. */
const NEW_PROJECT = ''

/**
 * One step at most is open, so opening a second one replaces the first. `project` is the name
 * before the edit, or `NEW_PROJECT`.
 */
interface Step {
  is: 'naming' | 'deleting'
  project: string
}

/** Unlike the pickers, the list has the catch-all project only while it is in use. */
function listedProjects({ projectNames, meetings, projectsExtra }: State): string[] {
  // In use means being listed among the extra projects or having at least one meeting that
  // `projectOf` places there.
  const hasCatchAll =
    projectsExtra.includes(DEFAULT_PROJECT_NAME) ||
    meetings.some((meeting) => projectOf(meeting) === DEFAULT_PROJECT_NAME)
  // With the catch-all and "Work" as names and the catch-all unused, the list is just "Work". The
  // order of `projectNames` is kept.
  return projectNames.filter((name) => hasCatchAll || name !== DEFAULT_PROJECT_NAME)
}

export function ProjectsManager() {
  const { t } = useTranslation(['settings', 'common'])
  const projects = useAppState(listedProjects)
  const edits = useProjectEdits()
  const [step, setStep] = useState<Step>()
  const isAt = (is: Step['is'], project: string) => step?.is === is && step.project === project
  const errorText = edits.error ? t(`storage.projects.errors.${edits.error}`) : undefined

  // Pressing a button leaves the field, whose name is saved before the button gets its turn.
  const waiting = useRef<Step>(undefined)

  // While an edit runs, the press is remembered and not acted on. A later press overwrites an
  // earlier one, so the last wins.
  function begin(is: Step['is'], project: string) {
    if (edits.busy) {
      waiting.current = { is, project }
      return
    }
    // The error line is shared, so a message from the previous step would otherwise appear beside
    // this one.
    edits.clearError()
    setStep({ is, project })
  }

  function goOn() {
    // Taken and cleared at once, so a remembered press is carried out one time. If "Delete" on B
    // was pressed while A was being renamed, this opens the deletion of B; with nothing
    // remembered, `next` is undefined and the step closes.
    const next = waiting.current
    waiting.current = undefined
    // A field closes only after the press that has left it, which may have begun another step.
    setStep((current) => (current === step ? next : current))
  }

  /** A refused name stays in its field, and what was pressed meanwhile is dropped. */
  async function submit(edit: Promise<boolean>): Promise<boolean> {
    // The answer goes back to the field as well, which needs it to tell a taken name from a
    // refused one.
    const taken = await edit
    if (!taken) waiting.current = undefined
    return taken
  }

  async function remove(project: string) {
    // After a failure the step stays as it is, so the dialog remains open with its error and can
    // be tried again.
    if (await edits.remove(project)) goOn()
  }

  // Hidden while naming, not removed, so the same button elements are there again when the field
  // closes.
  const buttons = (project: string) => (
    <>
      <button
        type="button"
        className="icon-btn"
        hidden={isAt('naming', project)}
        {...tipLabel(t('common:rename'))}
        aria-description={project}
        onClick={() => begin('naming', project)}
      >
        <Icon name="edit" size={15} />
      </button>
      <button
        type="button"
        className="icon-btn danger"
        hidden={isAt('naming', project)}
        {...tipLabel(t('common:delete'))}
        aria-description={project}
        onClick={() => begin('deleting', project)}
      >
        <Icon name="trash" size={15} />
      </button>
    </>
  )

  // The catch-all gets no buttons, so it cannot be renamed or deleted here. An empty new name
  // counts as taken without calling `create`, which lets the field close quietly. During a
  // deletion the dialog shows the error, and the line under the list stays blank to avoid saying
  // it twice.
  return (
    <div className="set-projects">
      <ul>
        {projects.map((project) => (
          <li
            key={project}
            ref={passToNextRow}
            className="set-project"
            data-named={project}
            aria-label={project}
          >
            <Icon name="folder" size={16} />
            {isAt('naming', project) ? (
              <InlineField
                label={t('storage.projects.renameAriaLabel')}
                initial={project}
                inNamedRow
                maxLength={PROJECT_NAME_MAX}
                onCommit={(name) => submit(edits.rename(project, name))}
                onClose={goOn}
              />
            ) : (
              <span className="ellipsis" {...tipIfClipped(project)}>
                {project}
              </span>
            )}
            {project !== DEFAULT_PROJECT_NAME && buttons(project)}
          </li>
        ))}
      </ul>
      <ErrorLine text={step?.is !== 'deleting' && errorText} />
      <div className="set-project">
        {isAt('naming', NEW_PROJECT) && (
          <>
            <Icon name="plusCircle" size={16} />
            <InlineField
              label={t('storage.projects.newNameAriaLabel')}
              placeholder={t('storage.projects.namePlaceholder')}
              maxLength={PROJECT_NAME_MAX}
              onCommit={(name) => name === '' || submit(edits.create(name))}
              onClose={goOn}
            />
          </>
        )}
        <button
          type="button"
          className="link-btn"
          hidden={isAt('naming', NEW_PROJECT)}
          onClick={() => begin('naming', NEW_PROJECT)}
        >
          <Icon name="plusCircle" size={16} />
          {t('storage.projects.new')}
        </button>
      </div>
      {step?.is === 'deleting' && (
        <ConfirmDeleteModal
          title={t('storage.projects.confirmDelete.title')}
          sub={t('storage.projects.confirmDelete.sub', { name: step.project })}
          cancelLabel={t('common:cancel')}
          confirmLabel={t('common:delete')}
          deletingLabel={t('common:deleting')}
          busy={edits.busy}
          error={errorText}
          onCancel={() => setStep(undefined)}
          onConfirm={() => remove(step.project)}
        />
      )}
    </div>
  )
}
