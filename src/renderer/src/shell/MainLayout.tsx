/*
 * Arranges the main window as a grid and adds what can lie over it: the drop overlay, the dialogs
 * and the guides. `useLayout` supplies the widths, which reach the styles both as grid columns and
 * as custom properties. The app state says whether the agent and the settings are open.
 */
import { classNames } from '@kelo/ui'
import { type CSSProperties, useCallback, useState } from 'react'
import { AgentPanel } from '../agent/panel/AgentPanel.tsx'
import { Coachmark } from '../guidance/coach/Coachmark.tsx'
import { NarrationGuide } from '../guidance/narration/NarrationGuide.tsx'
import { AddCalendarDialog } from '../screens/calendar/connections/AddCalendarDialog.tsx'
import { SettingsModal } from '../screens/settings/SettingsModal.tsx'
import { Sidebar } from '../screens/sidebar/Sidebar.tsx'
import { useAppState } from '../state/useApp.ts'
import { AgentToggle } from './AgentToggle.tsx'
import { DropOverlay, useFileDrop } from './fileDrop.tsx'
import { MainView } from './MainView.tsx'
import { ActivityPill } from './pills/ActivityPill.tsx'
import { useLayout } from './useLayout.ts'
import { useSearchHotkey } from './useSearchHotkey.ts'

/** The three columns: the sidebar, the screen of the current route, and the agent. */
export function MainLayout() {
  const agentOpen = useAppState((state) => state.agentOpen)
  const settingsOpen = useAppState((state) => state.settingsOpen)
  // Kept here because both the main view and the settings can open this dialog, and it must
  // survive the closing of either.
  const [addingCalendar, setAddingCalendar] = useState(false)
  // `MainView` is memoised; a new function at each render would redraw it with every step of a
  // resize.
  const openAddCalendar = useCallback(() => setAddingCalendar(true), [])
  const resizing = useAppState((state) => state.resizingPanel)
  const { sidebarWidth, sidebarCompact, railWidth, withRail, compactAgent, mainWorkingWidth } =
    useLayout()
  const { dragActive, dropHandlers } = useFileDrop()

  useSearchHotkey()

  // One element with two possible places: inside the agent panel when that is compact, otherwise
  // directly in the layout.
  const activity = <ActivityPill />
  // The minimum of 0 lets the middle column become narrower than its content, which would
  // otherwise push the rail outwards. Widths of 240 and 320 give `240px minmax(0, 1fr) 320px`. The
  // added type admits custom properties, which `CSSProperties` does not list.
  const columns: CSSProperties & Record<`--${string}`, string> = {
    gridTemplateColumns: `${sidebarWidth}px minmax(0, 1fr) ${railWidth}px`,
    '--sidebar-w': `${sidebarWidth}px`,
    '--rail-w': `${railWidth}px`,
    '--main-working-width': `${mainWorkingWidth}px`,
  }

  return (
    <div
      className={classNames(
        'app',
        withRail && 'rail-open',
        compactAgent && 'compact-agent-open',
        resizing && 'resizing',
      )}
      style={columns}
      {...dropHandlers}
    >
      <Sidebar renderedWidth={sidebarWidth} compact={sidebarCompact} />
      <MainView covered={compactAgent} onAddCalendar={openAddCalendar} />
      <AgentPanel
        visible={agentOpen}
        compact={compactAgent}
        activity={compactAgent ? activity : undefined}
      />
      {dragActive && <DropOverlay />}
      {!agentOpen && <AgentToggle />}
      {!compactAgent && activity}
      {settingsOpen && <SettingsModal onAddCalendar={openAddCalendar} />}
      {addingCalendar && <AddCalendarDialog onClose={() => setAddingCalendar(false)} />}
      <Coachmark />
      <NarrationGuide />
    </div>
  )
}
