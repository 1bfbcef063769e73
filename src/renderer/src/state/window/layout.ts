import { clamp } from '../../lib/clamp.ts'
import type { AppState } from '../appState.ts'
import { SIDEBAR_WIDTH } from './panels.ts'

const COMPACT_BELOW = 720
const NARROW_SIDEBAR = 60
const MIN_MAIN_COLUMN = 360
/** Sidebar and screen together. In less, the screen scrolls sideways rather than being squeezed. */
const WORKING_WIDTH = 860

type Panels = Pick<AppState, 'sidebarMode' | 'sidebarWidth' | 'agentOpen' | 'agentWidth'>

/** What a window of this width makes of the user's choices. It never changes them. */
export function layoutOf(windowWidth: number, panels: Panels) {
  const sidebarCompact = windowWidth < COMPACT_BELOW
  const sidebarWidth =
    sidebarCompact || panels.sidebarMode === 'collapsed'
      ? NARROW_SIDEBAR
      : clamp(panels.sidebarWidth, SIDEBAR_WIDTH.min, windowWidth - MIN_MAIN_COLUMN)
  const agentFits = windowWidth - sidebarWidth >= MIN_MAIN_COLUMN + panels.agentWidth
  const withRail = panels.agentOpen && agentFits

  return {
    sidebarCompact,
    sidebarWidth,
    /** The agent stands beside the screen. */
    withRail,
    railWidth: withRail ? panels.agentWidth : 0,
    /** The agent covers the screen. */
    compactAgent: panels.agentOpen && !agentFits,
    mainWorkingWidth: WORKING_WIDTH - sidebarWidth,
  }
}
