import type { UpdaterStatus } from '@kelo/shared-types'
import { DAY_MS, MINUTE_MS } from '../../shared/time.ts'
import type { NativeUpdater } from '../shell/nativeUpdates.ts'

const CHECK_DELAY_MS = 30_000
const CHECK_INTERVAL_MS = DAY_MS
const FOREGROUND_CHECK_THROTTLE_MS = 5 * MINUTE_MS

/** A check would take away what the user is looking at or about to act on. */
const UNDISTURBED_STATES: UpdaterStatus['state'][] = ['downloading', 'ready', 'blocked']

interface CheckDeps {
  native: Pick<NativeUpdater, 'checkForUpdates'>
  isPackaged: boolean
  state(): UpdaterStatus['state']
}

/** When to look for an update. What a check finds arrives as the native updater's events. */
export function createChecks({ native, isPackaged, state }: CheckDeps) {
  let timers: NodeJS.Timeout[] = []
  let lastCheckedAt = Number.NEGATIVE_INFINITY

  function checkForUpdates(): void {
    if (!isPackaged) {
      console.warn('Kelo: checkForUpdates skipped — app not packaged')
      return
    }
    if (UNDISTURBED_STATES.includes(state())) return
    lastCheckedAt = Date.now()
    native.checkForUpdates().catch((error) => console.error('Kelo: checkForUpdates failed', error))
  }

  return {
    checkForUpdates,

    checkForUpdatesOnForeground(): void {
      if (!isPackaged) return
      // The last check may lie ahead, if the clock was put back since.
      const distance = Math.abs(Date.now() - lastCheckedAt)
      if (distance >= FOREGROUND_CHECK_THROTTLE_MS) checkForUpdates()
    },

    start(): void {
      if (!isPackaged) return
      timers = [
        setTimeout(checkForUpdates, CHECK_DELAY_MS),
        setInterval(checkForUpdates, CHECK_INTERVAL_MS),
      ]
    },

    stop(): void {
      timers.forEach(clearTimeout)
    },
  }
}
