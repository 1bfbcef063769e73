/*
 * Puts the column together from its sections and leaves the content of each to its own component.
 * One `shape`, worked out here from `compact` and the app state, is handed to the sections so that
 * they agree on how far a collapse has come. The recent meetings and the resizer go only when
 * `collapsed` is set, which can be later than `modeCollapsed`.
 */
import { classNames, Resizer } from '@kelo/ui'
import { memo, useRef } from 'react'
import { useAppActions } from '../../state/useApp.ts'
import { AccountArea } from './account/AccountArea.tsx'
import { BrandRow } from './BrandRow.tsx'
import { MainActions, MainDestinations } from './MainItems.tsx'
import { Projects } from './projects/Projects.tsx'
import { RecentMeetings } from './RecentMeetings.tsx'
import { useSidebarShape } from './shape.ts'
import './sidebar.css'

interface SidebarProps {
  /** The width that the shell gives the column. */
  renderedWidth?: number
  /**
   * Narrows the sidebar whatever mode is stored. Absent means false.
   */
  compact?: boolean
}

/**
 * `memo` skips the redraws of the parent while both props are equal. Changes of the app state
 * still arrive, through the hooks.
 */
export const Sidebar = memo(function Sidebar(props: SidebarProps) {
  const { renderedWidth, compact = false } = props
  const { setSidebarWidth, setResizingPanel } = useAppActions()
  // `MainActions` attaches it to the record button, and `Projects` has the focus sent there
  // through `onInterrupted`.
  const recordButton = useRef<HTMLButtonElement>(null)
  const shape = useSidebarShape(compact)

  return (
    <aside
      className={classNames(
        'sidebar',
        shape.modeCollapsed && 'narrow',
        shape.collapsed && 'collapsed',
      )}
    >
      <div className="sidebar-column">
        <BrandRow shape={shape} renderedWidth={renderedWidth} />
        <MainActions shape={shape} recordButton={recordButton} />
        <div className="sidebar-list">
          <MainDestinations shape={shape} />
          <Projects
            shape={shape}
            onInterrupted={() => recordButton.current?.focus({ preventScroll: true })}
          />
          {!shape.collapsed && <RecentMeetings />}
        </div>
        <AccountArea shape={shape} />
      </div>
      {!shape.collapsed && (
        // The sidebar starts at the window's edge, so the pointer's position is the width.
        <Resizer
          side="right"
          onResize={setSidebarWidth}
          onDragStart={() => setResizingPanel(true)}
          onDragEnd={() => setResizingPanel(false)}
        />
      )}
    </aside>
  )
})
