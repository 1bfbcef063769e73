import type { MeResponse } from '@kelo/shared-types'
import { createGeneration } from '../../../shared/generation.ts'
import { createListeners, guarded } from '../../../shared/listeners.ts'
import { ACCOUNT_CHANGED_MESSAGE } from '../../backend/errors.ts'
import type { Settings } from '../../settings/settings.ts'

/** Whose account the page is working with, and whether it has agreed to cloud processing. */
export function createAccountState(settings: Settings) {
  const generation = createGeneration()
  const listeners = createListeners()
  let email: string | null = null

  function consentTime(): string | null {
    return (email && settings.read().cloudConsentByAccount?.[email]) || null
  }

  function markLocalConsent(): void {
    if (!email) return
    const others = settings.read().cloudConsentByAccount
    settings.patch({ cloudConsentByAccount: { ...others, [email]: new Date().toISOString() } })
  }

  /** Ends a consent with its account, or whoever registers that address next would have given it. */
  function dropConsent(of: string): void {
    const { [of]: _, ...others } = settings.read().cloudConsentByAccount ?? {}
    settings.patch({ cloudConsentByAccount: others })
  }

  return {
    email: () => email,
    dropConsent,
    /** When the account agreed on this device. */
    consentTime,
    markLocalConsent,

    /** The first step of every operation that sends meeting content anywhere. */
    requireConsent(): void {
      if (!consentTime()) throw new Error('CONSENT_REQUIRED')
    },

    /** Makes `me` the current account. Consent given elsewhere is copied here, and never removed. */
    syncConsentFromMe(me: MeResponse | null): void {
      email = me?.email || null
      try {
        if (me?.hasCloudConsent && !consentTime()) markLocalConsent()
      } catch (error) {
        // The sign-in stands; the user is only asked for consent once more.
        console.error('Kelo: could not record the cloud consent', error)
      }
    },

    /** The account is about to change: nothing that was asked before counts for the next one. */
    reset(): void {
      generation.next()
      email = null
      listeners.emit()
    },
    onChange: (listener: () => void) =>
      listeners.add(guarded(listener, 'Kelo: auth-change listener failed')),
    watch: generation.current,

    /** An outcome that a change of account overtook, even a failure, is reported as that change. */
    forThisSession<T>(request: () => Promise<T>): Promise<T> {
      const isSameAccount = generation.current()
      return request().finally(() => {
        if (!isSameAccount()) throw new Error(ACCOUNT_CHANGED_MESSAGE)
      })
    },
  }
}

export type AccountState = ReturnType<typeof createAccountState>
