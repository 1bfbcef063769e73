import { createGeneration, type IsCurrent } from '../../../../shared/generation.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { onWindow, teardownOf } from '../../lib/teardown.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { sameAccount } from './epoch.ts'

/** The waits before the second, third and fourth attempt. */
const RETRY_DELAYS_MS = [4_000, 15_000, 45_000]

/** Whether the main process holds a session. What cannot be asked holds none. */
export async function mainHoldsSession(): Promise<boolean> {
  return (await window.keloAccount?.hasSession().catch(logFailure('hasSession'))) ?? false
}

export type Session = ReturnType<typeof createSession>

/**
 * Finds out at launch who is signed in. The main process gives up on a slow service after a few
 * seconds, so its "nobody" may be wrong, and is asked for again in the background.
 */
export function createSession({ store, kelo }: Pick<ModuleDeps, 'store' | 'kelo'>) {
  const lifetime = createGeneration()
  const chains = createGeneration()
  const sessionFlagRequest = createGeneration()
  let retryTimer: ReturnType<typeof setTimeout> | undefined
  /** An account has been restored, or the user or the service has decided otherwise. */
  let launchRetryDone = false

  async function loadSessionFlag(): Promise<void> {
    const isNewest = sessionFlagRequest.next()
    const sessionPersisted = await mainHoldsSession()
    if (isNewest()) store.set({ sessionPersisted })
  }

  async function attemptAuthRestore(attempt: number, ownsChain: IsCurrent): Promise<void> {
    const isAlive = lifetime.current()
    const isSameAccount = sameAccount(store)
    try {
      const answer = await kelo.getAuth()
      // First the flag, so that an offline start never shows the sign-in screen for a moment.
      await loadSessionFlag()
      if (!isAlive() || !isSameAccount() || launchRetryDone) return

      if (answer === null || answer === 'unavailable') {
        store.set({ restoreUnavailable: answer === 'unavailable' })
        if (ownsChain()) scheduleRetry(attempt, ownsChain)
      } else {
        launchRetryDone = true
        store.set({ auth: answer, restoreUnavailable: false })
        // After a registration whose account could not be read until now.
        if (answer.emailVerified) store.set({ verifyEmailOpen: false })
      }
    } catch (error) {
      logFailure('getAuth')(error)
    } finally {
      if (isAlive()) store.set({ authChecked: true })
    }
  }

  function scheduleRetry(attempt: number, ownsChain: IsCurrent): void {
    const delay = RETRY_DELAYS_MS[attempt]
    if (delay === undefined) return
    retryTimer = setTimeout(() => attemptAuthRestore(attempt + 1, ownsChain), delay)
  }

  /** A probe that is under way still applies its answer, but no longer schedules another. */
  function retryAuthRestore(): Promise<void> {
    clearTimeout(retryTimer)
    return attemptAuthRestore(0, chains.next())
  }

  return {
    actions: { retryAuthRestore },

    /** While it is set, every answer is dropped, so none can undo a sign-out or the guest choice. */
    setLaunchRetryDone(done: boolean): void {
      launchRetryDone = done
    },

    /** Someone has just signed in. Until the service shows the account, it is asked for again. */
    onSignedIn(isKnown: boolean): void {
      clearTimeout(retryTimer)
      launchRetryDone = isKnown
      if (!isKnown) void retryAuthRestore()
    },

    dropSessionFlag(): void {
      sessionFlagRequest.next()
      store.set({ sessionPersisted: false })
    },

    start() {
      void retryAuthRestore()
      void loadSessionFlag()
      return teardownOf(
        store.watch((state) => state.auth, loadSessionFlag),
        onWindow('online', () => {
          if (store.get().offlineSignedIn && !launchRetryDone) void retryAuthRestore()
        }),
        () => clearTimeout(retryTimer),
        lifetime.next,
      )
    },
  }
}
