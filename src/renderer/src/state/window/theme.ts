import type { ThemeMode } from '@kelo/shared-types'
import { darkSchemeQuery } from '../../lib/browser/colorScheme.ts'
import { teardownOf } from '../../lib/teardown.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { storeTheme } from '../preferences.ts'

export function createTheme({ store }: Pick<ModuleDeps, 'store'>) {
  function setTheme(theme: ThemeMode): void {
    storeTheme(theme)
    store.set({ theme })
  }

  function paint(): void {
    const { theme: mode, resolvedTheme: theme } = store.get()
    document.documentElement.dataset.theme = theme
    // A lost report only leaves the window's own frame in the previous colours.
    window.keloWindow?.setTitleBarTheme({ theme, mode }).catch(() => {})
  }

  return {
    actions: {
      setTheme,
      /** Leaves "system" for the opposite of what shows. */
      toggleTheme: () => setTheme(store.get().resolvedTheme === 'dark' ? 'light' : 'dark'),
    },

    start() {
      // Followed in every mode, so that the answer is already right when "system" is chosen.
      const query = darkSchemeQuery()
      const follow = () => store.set({ systemPrefersDark: query?.matches ?? false })
      query?.addEventListener('change', follow)
      paint()

      return teardownOf(
        store.watch((state) => [state.theme, state.resolvedTheme], paint),
        () => query?.removeEventListener('change', follow),
      )
    },
  }
}
