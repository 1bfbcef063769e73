import type { MeResponse } from '@kelo/shared-types'
import { createGeneration, type IsCurrent } from '../../../shared/generation.ts'
import { createListeners, guarded } from '../../../shared/listeners.ts'
import { ACCOUNT_CHANGED_MESSAGE, isConsentRefusal } from '../../backend/errors.ts'
import type { Settings } from '../../settings/settings.ts'

/** Whose account the page is working with, and whether it has agreed to cloud processing. */
export function createAccountState(settings: Settings) {
  const generation = createGeneration()
  const consentChanges = createGeneration()
  const listeners = createListeners()
  let email: string | null = null
  /** Every account's consent, as last heard of. The settings keep it for the next start. */
  let consents: Record<string, string> | undefined

  const knownConsents = () => (consents ??= settings.read().cloudConsentByAccount ?? {})
  const store = guarded(settings.patch, 'Kelo: could not store the cloud consent')

  function consentTime(): string | null {
    return (email && knownConsents()[email]) || null
  }

  /** What is heard last holds, be it from the user, the account or a refusal. */
  function markLocalConsent(of: string | null, hasAgreed: boolean): void {
    if (!of) return
    const { [of]: time, ...others } = knownConsents()
    if (hasAgreed === Boolean(time)) return
    consentChanges.next()
    consents = hasAgreed ? { ...others, [of]: new Date().toISOString() } : others
    store({ cloudConsentByAccount: consents })
  }

  return {
    email: () => email,
    /** When the account agreed, as far as this device knows. */
    consentTime,
    markLocalConsent,
    watchConsent: consentChanges.current,

    /** The one way out for what was said in a meeting: only a yes opens it, and a refusal closes it. */
    async withConsent<T>(send: () => Promise<T>): Promise<T> {
      if (!consentTime()) throw new Error('CONSENT_REQUIRED')
      const sender = email
      const isUnchanged = consentChanges.current()
      try {
        return await send()
      } catch (error) {
        if (isConsentRefusal(error) && isUnchanged()) markLocalConsent(sender, false)
        throw error
      }
    },

    /** Makes `me` the current account. It knows no consent that changed after it was asked for. */
    acceptMe<T extends MeResponse | null>(me: T, knowsConsent: IsCurrent = () => true): T {
      email = me?.email || null
      if (me?.hasCloudConsent !== undefined && knowsConsent())
        markLocalConsent(email, me.hasCloudConsent)
      return me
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
