import { createGeneration, type IsCurrent } from '../../shared/generation.ts'
import { type AuthTokens, subOf } from './authTokens.ts'
import { ACCOUNT_CHANGED_MESSAGE } from './errors.ts'
import type { TokenStore } from './tokenStore.ts'

/** The time between two changes of account. A request belongs to the one in which it started. */
export type Epoch = IsCurrent

export function assertEpoch(epoch: Epoch): void {
  if (!epoch()) throw new Error(ACCOUNT_CHANGED_MESSAGE)
}

/** Who is signed in. Every change is one synchronous step, in memory and on disk. */
export interface Session {
  accessToken(): string | null
  userId(): string | null
  exists(): boolean
  epoch(): Epoch
  /** A check that holds until another token pair is accepted. */
  watchTokens(): IsCurrent
  /** A change of account: a sign-in or a registration. */
  begin(tokens: AuthTokens): void
  /** The same account goes on with a refreshed pair. */
  renew(tokens: AuthTokens): void
  /** A change of account: nobody is signed in. */
  end(): void
}

export interface SessionDeps {
  tokenStore: TokenStore
  /** Called right before every change of account, while the old access token is still held. */
  onBeforeAuthChange?: () => void
}

export function createSession({ tokenStore, onBeforeAuthChange }: SessionDeps): Session {
  const epochs = createGeneration()
  const tokenPairs = createGeneration()
  let accessToken: string | null = null
  /** Undefined until the stored id has been read. */
  let knownUserId: string | null | undefined

  function userId(): string | null {
    if (knownUserId === undefined) knownUserId = tokenStore.loadAccountId()
    return knownUserId
  }

  function authChanging(): void {
    epochs.next()
    try {
      onBeforeAuthChange?.()
    } catch (error) {
      // A listener must not be able to keep the old account signed in.
      console.error('Kelo: onBeforeAuthChange failed', error)
    }
  }

  function setSession({ token, refreshToken }: AuthTokens): void {
    const id = subOf(token)
    // A crash between the writes must never leave one account's id beside another's token.
    if (id !== userId()) tokenStore.storeAccountId(null)
    tokenPairs.next()
    accessToken = token
    knownUserId = id

    if (tryToStore(refreshToken)) {
      tokenStore.storeAccountId(id)
    } else {
      // What is left on disk is a spent token, or another account's.
      tokenStore.clear()
      tokenStore.holdForThisRun(refreshToken)
    }
  }

  function tryToStore(refreshToken: string): boolean {
    try {
      if (tokenStore.store(refreshToken)) return true
      console.warn('Kelo: no encryption, so the session lasts for this run only')
    } catch (error) {
      console.error('Kelo: failed to store the session, so it lasts for this run only', error)
    }
    return false
  }

  return {
    accessToken: () => accessToken,
    userId,
    exists: () => accessToken !== null || tokenStore.hasPersistedSession(),
    epoch: epochs.current,
    watchTokens: tokenPairs.current,
    renew: setSession,

    begin(tokens) {
      authChanging()
      setSession(tokens)
    },

    end() {
      authChanging()
      accessToken = null
      knownUserId = null
      tokenStore.clear()
    },
  }
}
