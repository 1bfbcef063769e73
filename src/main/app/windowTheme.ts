import type { ResolvedTheme, ThemeMode } from '@kelo/shared-types'
import type { TitleBarOverlay } from '../shell/shell.ts'

// These are colours of the page's own palette, so that no seam shows when the page paints.

const TITLE_BAR_HEIGHT = 32

export const WINDOW_BG: Record<ResolvedTheme, string> = { light: '#fdfbf7', dark: '#1c1811' }

export const TITLE_BAR_OVERLAY: Record<ResolvedTheme, TitleBarOverlay> = {
  light: { color: '#fdfbf7', symbolColor: '#463e39', height: TITLE_BAR_HEIGHT },
  dark: { color: '#17130f', symbolColor: '#d6cbb6', height: TITLE_BAR_HEIGHT },
}

/** The theme that the page is about to choose. Its default for a first run is dark. */
export function startupWindowTheme(
  stored: ThemeMode | undefined,
  systemPrefersDark: boolean,
): ResolvedTheme {
  if (stored === 'system') return systemPrefersDark ? 'dark' : 'light'
  return stored ?? 'dark'
}
