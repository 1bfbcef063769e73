/*
 * Reads the meetings, tasks, projects and settings through `kelo` and puts them in the store in a
 * single `set`. `localLoaded` then tells that the attempt is over, whether or not the lists could
 * be read. `start` and `loadLibrary` share `load` and give it a check from the same `lifetime`, so
 * a load that ends after the teardown from `start` writes nothing.
 */
import type { AppSettings } from '@kelo/shared-types'
import { createGeneration, type IsCurrent } from '../../../shared/generation.ts'
import { logFailure } from '../lib/errors/logFailure.ts'
import type { FirstStepsFlags } from './firstSteps/coachState.ts'
import type { ModuleDeps } from './moduleDeps.ts'

function gateFlags({ onboardingDone, authSkipped }: AppSettings) {
  return { onboardingDone, guestMode: authSkipped }
}

function firstStepsFlags(settings: AppSettings): FirstStepsFlags {
  const { agentAsked, demoSeeded, demoOpened, checklistClosed, recordMarked } = settings
  // Only a stored false stays false. Settings without the flag give true.
  const firstStepsAutoShown = settings.firstStepsAutoShown !== false
  return { agentAsked, demoSeeded, demoOpened, checklistClosed, recordMarked, firstStepsAutoShown }
}

/** Loads what lives on the device, whoever is signed in. */
export function createStartup({ store, kelo, track }: ModuleDeps) {
  const lifetime = createGeneration()

  async function load(isAlive: IsCurrent): Promise<void> {
    const library = Promise.all([kelo.listMeetings(), kelo.listTasks(), kelo.listProjects()])
    // Kept as a promise of its own, so that the catch can still take the settings when it was a
    // list that failed.
    const settingsRead = kelo.getSettings()
    try {
      const [[meetings, tasks, projectsExtra], settings] = await Promise.all([
        library,
        settingsRead,
      ])
      if (!isAlive()) return
      const flags = { ...gateFlags(settings), ...firstStepsFlags(settings) }
      // Null clears what an earlier failed load left in `unreadArchive`, so a retry through
      // `loadLibrary` removes that mark.
      const lists = { meetings, tasks, projectsExtra, unreadArchive: null }
      store.set({ ...lists, ...flags, localLoaded: true })
      track('app_start', { is_first_launch: !settings.onboardingDone })
    } catch (error) {
      logFailure('initial data load')(error)
      // A library that cannot be read is no reason to send a returning user through the setup.
      const known = await settingsRead.then(
        (settings) => ({ ...gateFlags(settings), unreadArchive: settings }),
        () => ({}),
      )
      // Asked again because the catch has waited too. When the settings failed as well, `known` is
      // empty and only `localLoaded` changes.
      if (isAlive()) store.set({ ...known, localLoaded: true })
    }
  }

  return {
    actions: {
      loadLibrary: () => load(lifetime.current()),

      markIntroDone: () => store.set({ introDone: true }),

      finishOnboarding(): void {
        store.set({ onboardingDone: true, route: 'library' })
        kelo.setOnboardingDone(true).catch(logFailure('setOnboardingDone'))
      },
    },

    start() {
      void load(lifetime.current())
      return lifetime.next
    },
  }
}
