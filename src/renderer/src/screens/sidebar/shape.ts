import { useEffect, useState } from 'react'
import { prefersReducedMotion } from '../../lib/browser/reducedMotion.ts'
import { useAppState } from '../../state/useApp.ts'

/** As long as the shell takes to move the column. */
const COLLAPSE_MS = 300

export interface SidebarShape {
  /** The window is too narrow for anything but the rail. */
  compact: boolean
  /** The column is a rail or is on its way there. Whatever moves in step with it follows this. */
  modeCollapsed: boolean
  /** The column has arrived, and what only the full width has room for can be removed. */
  collapsed: boolean
}

/** What a section of the sidebar is given. */
export interface SectionProps {
  shape: SidebarShape
}

export function useSidebarShape(compact: boolean): SidebarShape {
  const chosen = useAppState((state) => state.sidebarMode === 'collapsed')
  const modeCollapsed = compact || chosen
  const [arrived, setArrived] = useState(modeCollapsed)
  if (arrived && !modeCollapsed) setArrived(false)

  useEffect(() => {
    if (!modeCollapsed) return
    const timer = setTimeout(() => setArrived(true), COLLAPSE_MS)
    return () => clearTimeout(timer)
  }, [modeCollapsed])

  return { compact, modeCollapsed, collapsed: modeCollapsed && (arrived || prefersReducedMotion()) }
}
