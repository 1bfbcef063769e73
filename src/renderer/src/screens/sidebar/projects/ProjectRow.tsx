/*
 * Renders one project of the sidebar list together with whatever is going on in it: its menu, its
 * rename field or its deletion dialog. The row does not store that activity but receives it and
 * asks the parent for changes, so menu choices travel up and come back as a new prop. The
 * project's name is its identity in each action, not just its label.
 */
import { Icon } from '@kelo/ui'
import { PROJECT_NAME_MAX } from '@kelo/validation'
import { useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { DEFAULT_PROJECT_NAME } from '../../../../../shared/meetings/projects.ts'
import { InlineField } from '../../../components/inlineField/InlineField.tsx'
import { DeletionDialog } from '../../../components/modal/DeletionDialog.tsx'
import { once } from '../../../lib/browser/doubleClick.ts'
import { passToNextRow } from '../../../lib/browser/focusKeeper.ts'
import { logAndRethrow, logFailure } from '../../../lib/errors/logFailure.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { NavItem } from '../NavItem.tsx'
import type { SectionProps } from '../shape.ts'
import { ProjectMenu } from './ProjectMenu.tsx'

/**
 * A row has one of these at a time, and null stands for none; picking a menu item therefore
 * replaces the menu with what it opens.
 */
export type RowActivity = 'menu' | 'renaming' | 'deleting'

interface ProjectRowProps extends SectionProps {
  name: string
  count: number
  activity: RowActivity | null
  onActivity: (activity: RowActivity | null) => void
}

export function ProjectRow(props: ProjectRowProps) {
  const { name, count, shape, activity, onActivity } = props
  const { t } = useTranslation('sidebar')
  const { openProject, renameProject, deleteProject } = useAppActions()
  const active = useAppState((state) => state.route === 'library' && state.projectFilter === name)
  // Stays null where no button is rendered, in the collapsed column and for the default project,
  // and then no menu can be rendered either.
  const menuButton = useRef<HTMLButtonElement>(null)

  async function confirmProjectDelete() {
    // The failure is rethrown so that the dialog hears of it and the line that closes it is not
    // reached. The user can then try again.
    await deleteProject(name).catch(logAndRethrow('deleteProject'))
    // The row usually goes with its project, but an entry saved meanwhile brings the name back.
    onActivity(null)
  }

  // While renaming, the row is hidden but stays mounted, so its ref and its data-named mark remain
  // in the DOM beside the field.
  const row = (
    <div
      ref={passToNextRow}
      className="project-row"
      data-named={name}
      hidden={activity === 'renaming'}
    >
      <NavItem
        icon="folder"
        label={name}
        railHint={`${name} · ${count}`}
        active={active}
        inRail={shape.modeCollapsed}
        onClick={once(() => openProject(name))}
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
          onRename={() => onActivity('renaming')}
          onDelete={() => onActivity('deleting')}
          onClose={() => onActivity(null)}
        />
      )}
      {activity === 'deleting' && (
        <DeletionDialog
          title={t('deleteConfirm.title')}
          sub={t('deleteConfirm.sub', { name })}
          onDelete={confirmProjectDelete}
          onCancel={() => onActivity(null)}
        />
      )}
    </div>
  )

  // The field is a sibling of the row, since inside it would be hidden as well. A failed rename is
  // logged and not passed on, so the field closes and the old name stays.
  return (
    <>
      {row}
      {activity === 'renaming' && (
        <InlineField
          className="project-field"
          maxLength={PROJECT_NAME_MAX}
          label={t('renameProjectAriaLabel')}
          initial={name}
          inNamedRow
          onCommit={(newName) => renameProject(name, newName).catch(logFailure('renameProject'))}
          onClose={() => onActivity(null)}
        />
      )}
    </>
  )
}
