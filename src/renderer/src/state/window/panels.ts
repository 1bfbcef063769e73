/*
 * Writes the sidebar, agent panel and dialog fields of the store, and leaves the route alone.
 * Widths are brought into range before they are stored; `layoutOf` may then show a narrower
 * sidebar without changing the stored choice.
 */
import { clampWhole } from '../../lib/clamp.ts'
import type { AppState, SettingsSection } from '../appState.ts'
import type { ModuleDeps } from '../moduleDeps.ts'

/**
 * `layoutOf` shares the minimum, but takes its upper limit from the window's width.
 */
export const SIDEBAR_WIDTH = { min: 200, max: 380 }
const AGENT_WIDTH = { min: 300, max: 520 }

/** The sidebar, the agent panel, and the menus and dialogs that lie over the screens. */
export function createPanels({ store, track }: Pick<ModuleDeps, 'store' | 'track'>) {
  return {
    actions: {
      toggleAgent(): void {
        const agentOpen = !store.get().agentOpen
        store.set({ agentOpen })
        // Only opening is counted, not closing.
        if (agentOpen) track('agent_panel_opened')
      },

      setSidebarMode: (sidebarMode: AppState['sidebarMode']) => store.set({ sidebarMode }),
      // A drag to 150 stores 200, and one to 900 stores 380.
      setSidebarWidth: (width: number) =>
        store.set({ sidebarWidth: clampWhole(width, SIDEBAR_WIDTH.min, SIDEBAR_WIDTH.max) }),
      setAgentWidth: (width: number) =>
        store.set({ agentWidth: clampWhole(width, AGENT_WIDTH.min, AGENT_WIDTH.max) }),
      setResizingPanel: (resizingPanel: boolean) => store.set({ resizingPanel }),

      openAccount: () => store.set({ accountOpen: true }),
      closeAccount: () => store.set({ accountOpen: false }),

      // Closes the account in the same change. The reverse does not hold: `openAccount` leaves
      // open settings open.
      openSettings: (settingsSection: SettingsSection) =>
        store.set({ settingsOpen: true, settingsSection, accountOpen: false }),
      closeSettings: () => store.set({ settingsOpen: false }),
      setSettingsSection: (settingsSection: SettingsSection) => store.set({ settingsSection }),

      closeMicAccessAlert: () => store.set({ micAccessAlert: null }),
    },
  }
}
