import type { ResolvedTheme, ThemeMode } from '@kelo/shared-types'
import { DOCUMENT_TEXT_MAX, setTitleBarThemeSchema } from '@kelo/validation'
import { type Locale, toLocale } from '../../shared/locale.ts'
import type { Clipboard } from '../shell/desktop.ts'
import { parsed, type SomeHandlers } from './handlers.ts'

export interface DesktopDeps {
  clipboard: Pick<Clipboard, 'writeText'>
  setLocale(locale: Locale): void
  patchSettings?(update: { uiTheme: ThemeMode }): void
  /** Repaints the window's buttons, where the platform has the application paint them. */
  applyTitleBarTheme?(theme: ResolvedTheme): void
}

export function desktopHandlers(deps: DesktopDeps) {
  return {
    'kelo:setLocale': (locale) => deps.setLocale(toLocale(locale)),

    'kelo:setTitleBarTheme': parsed(setTitleBarThemeSchema, ({ theme, mode }) => {
      // The mode is stored, not the theme, so that "system" is resolved anew at the next launch.
      deps.patchSettings?.({ uiTheme: mode })
      deps.applyTitleBarTheme?.(theme)
    }),

    'kelo:copyText': async (text) => {
      if (typeof text !== 'string' || text.length > DOCUMENT_TEXT_MAX) return false
      await deps.clipboard.writeText(text)
      return true
    },
  } satisfies SomeHandlers
}
