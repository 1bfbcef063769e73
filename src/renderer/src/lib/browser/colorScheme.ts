import type { ResolvedTheme, ThemeMode } from '@kelo/shared-types'

/** Undefined where the system's preference cannot be asked for. */
export function darkSchemeQuery(): MediaQueryList | undefined {
  return window.matchMedia?.('(prefers-color-scheme: dark)')
}

export function resolveTheme(mode: ThemeMode, systemPrefersDark: boolean): ResolvedTheme {
  if (mode !== 'system') return mode
  return systemPrefersDark ? 'dark' : 'light'
}
