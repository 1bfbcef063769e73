/*
 * Builds the fixed entries at the top of the sidebar, a group of actions and a group of
 * destinations, out of the same `NavItem`. Clicks are wrapped in `once` and end in an app action.
 * The highlights come back from the app state, reduced to booleans, so nothing here remembers what
 * was clicked.
 */
import type { Ref } from 'react'
import { useTranslation } from 'react-i18next'
import { once } from '../../lib/browser/doubleClick.ts'
import { isWindows, searchHotkeyLabel } from '../../lib/browser/platform.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { screenOf } from '../../state/window/navigation.ts'
import { NavItem } from './NavItem.tsx'
import type { SectionProps } from './shape.ts'

interface MainActionsProps extends SectionProps {
  /**
   * Owned by the sidebar, which moves the focus to this button when the projects section reports
   * an interruption.
   */
  recordButton: Ref<HTMLButtonElement>
}

export function MainActions({ shape, recordButton }: MainActionsProps) {
  const { t } = useTranslation('sidebar')
  const { startRecording, startImport, go } = useAppActions()
  const searching = useAppState((state) => state.route === 'search')
  // Taken from `modeCollapsed` and not from `collapsed`, so the rail's hints are in place from the
  // start of a collapse, while the labels are still there.
  const inRail = shape.modeCollapsed

  return (
    <div className="sidebar-group sidebar-actions">
      <NavItem
        ref={recordButton}
        className="sidebar-record"
        data-coach="record"
        icon="recordDot"
        label={t('startRecording')}
        inRail={inRail}
        onClick={once(startRecording)}
      />
      <NavItem
        data-coach="import"
        icon="upload"
        label={t('importFile')}
        inRail={inRail}
        onClick={once(startImport)}
      />
      <NavItem
        data-coach="search"
        icon="search"
        label={t('search')}
        shortcut={searchHotkeyLabel()}
        aria-keyshortcuts={isWindows() ? 'Control+K' : 'Meta+K'}
        active={searching}
        inRail={inRail}
        onClick={once(() => go('search'))}
      />
    </div>
  )
}

/**
 * `openProject(null)` leads to the library without a project filter, which is the very state that
 * `onAll` tests for.
 */
export function MainDestinations({ shape }: SectionProps) {
  const { t } = useTranslation('sidebar')
  const { go, openProject } = useAppActions()
  const onCalendar = useAppState((state) => state.route === 'calendar')
  // A project's list is the library screen as well, so the filter has to be checked too: with a
  // project chosen this item stays unmarked and leaves the mark to the project's row.
  const onAll = useAppState(
    (state) => screenOf(state) === 'library' && state.projectFilter === null,
  )

  return (
    <nav className="sidebar-group">
      <NavItem
        data-coach="calendar"
        icon="calendar"
        label={t('calendar')}
        active={onCalendar}
        inRail={shape.modeCollapsed}
        onClick={once(() => go('calendar'))}
      />
      <NavItem
        icon="message"
        label={t('allMeetings')}
        active={onAll}
        inRail={shape.modeCollapsed}
        onClick={once(() => openProject(null))}
      />
    </nav>
  )
}
