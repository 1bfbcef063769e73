import { Icon } from '@kelo/ui'
import { PROJECT_NAME_MAX } from '@kelo/validation'
import { useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { DEFAULT_PROJECT_NAME } from '../../../../../shared/meetings/projects.ts'
import { InlineField, useFocusReturn } from '../../../components/inlineField/InlineField.tsx'
import { DeletionDialog } from '../../../components/modal/DeletionDialog.tsx'
import { logAndRethrow, logFailure } from '../../../lib/errors/logFailure.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { leadingTo, NavItem } from '../NavItem.tsx'
import type { SectionProps } from '../shape.ts'
import { ProjectMenu } from './ProjectMenu.tsx'

export type RowActivity = 'menu' | 'renaming' | 'deleting'

interface ProjectRowProps extends SectionProps {
  name: string
  count: number
  activity: RowActivity | null
  onActivity: (activity: RowActivity | null) => void
}

export function ProjectRow(props: ProjectRowProps) {
  const { name, count, shape, activity, onActivity, onNavigate } = props
  const { t } = useTranslation('sidebar')
  const { openProject, renameProject, deleteProject } = useAppActions()
  const active = useAppState((state) => state.route === 'library' && state.projectFilter === name)
  const menuButton = useRef<HTMLButtonElement>(null)
  const focusReturn = useFocusReturn()
  const [newName, setNewName] = useState<string>()

  function commitProjectRename(typed: string) {
    const wanted = typed.trim()
    if (!wanted || wanted === name) return
    setNewName(wanted)
    renameProject(name, wanted).catch(logFailure('renameProject'))
  }

  async function confirmProjectDelete() {
    await deleteProject(name).catch(logAndRethrow('deleteProject'))
    // The row usually goes with its project, but an entry saved meanwhile brings the name back.
    onActivity(null)
  }

  /** The button takes the focus first, so that the confirmation gives it back there. */
  function leaveMenu(next: RowActivity | null) {
    menuButton.current?.focus()
    onActivity(next)
  }

  if (activity === 'renaming') {
    return (
      <InlineField
        className="project-field"
        maxLength={PROJECT_NAME_MAX}
        label={t('renameProjectAriaLabel')}
        initial={name}
        onLeave="commit"
        onCommit={commitProjectRename}
        onClose={(how) => {
          focusReturn.after(how)
          onActivity(null)
        }}
      />
    )
  }

  return (
    <div
      className="project-row"
      data-project={name}
      // Its new name may give the project another place in the list.
      data-focus-heir={newName && `[data-project=${JSON.stringify(newName)}] > button`}
    >
      <NavItem
        ref={focusReturn.ref}
        icon="folder"
        label={name}
        railHint={`${name} · ${count}`}
        active={active}
        inRail={shape.modeCollapsed}
        onClick={leadingTo(onNavigate, () => openProject(name))}
      />
      {!shape.collapsed && (
        <div className="project-slot sidebar-fades">
          <span className="project-count">{count}</span>
          {name !== DEFAULT_PROJECT_NAME && (
            <button
              ref={menuButton}
              type="button"
              className="icon-btn"
              aria-label={t('projectMenuAriaLabel')}
              aria-description={name}
              aria-haspopup="menu"
              aria-expanded={activity === 'menu'}
              onClick={() => onActivity(activity === 'menu' ? null : 'menu')}
            >
              <Icon name="more" size={15} />
            </button>
          )}
        </div>
      )}
      {activity === 'menu' && menuButton.current && (
        <ProjectMenu
          button={menuButton.current}
          onRename={() => leaveMenu('renaming')}
          onDelete={() => leaveMenu('deleting')}
          onClose={() => leaveMenu(null)}
        />
      )}
      {activity === 'deleting' &&
        createPortal(
          <div data-sidebar-popup>
            <DeletionDialog
              title={t('deleteConfirm.title')}
              sub={t('deleteConfirm.sub', { name })}
              onDelete={confirmProjectDelete}
              onCancel={() => onActivity(null)}
            />
          </div>,
          document.body,
        )}
    </div>
  )
}
