import fs from 'node:fs'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { Secrets } from '../shell/shell.ts'
import { writeFileAtomicSync } from '../util/atomicFile.ts'
import { canEncrypt } from '../util/canEncrypt.ts'

// A keychain is often locked for a moment right after the computer starts or wakes.
const LOAD_RETRY_DELAYS_MS = [500, 1000]

/** "unavailable" is a stored token that cannot be read, which is not the same as signed out. */
export type LoadResult =
  { status: 'ok'; token: string } | { status: 'empty' } | { status: 'unavailable' }

/**
 * Keeps the refresh token and its account's id across launches, encrypted or not at all. Writes are
 * synchronous, so that nothing runs between the steps of a change of account.
 */
export interface TokenStore {
  /** Whether a sign-in can outlive this run. */
  isAvailable(): boolean
  /** False when there is no encryption and nothing was written. Throws when the write fails. */
  store(refreshToken: string): boolean
  /** Keeps a token that could not be stored, until it is cleared or another one is stored. */
  holdForThisRun(refreshToken: string): void
  load(): Promise<LoadResult>
  clear(): void
  hasPersistedSession(): boolean
  /** Null removes the stored id. */
  storeAccountId(accountId: string | null): void
  loadAccountId(): string | null
}

interface TokenStoreDeps {
  secrets: Secrets
  userDataDir: string
  wait?: (ms: number) => Promise<unknown>
}

export function createTokenStore({
  secrets,
  userDataDir,
  wait = delay,
}: TokenStoreDeps): TokenStore {
  const tokenFile = path.join(userDataDir, 'auth.bin')
  const accountFile = path.join(userDataDir, 'account.bin')
  // A cleared token whose file would not go away must not bring its session back.
  let isTokenFileStale = false
  let heldToken: string | null = null

  const hasPersistedSession = () => !isTokenFileStale && fs.existsSync(tokenFile)
  const isAvailable = () => canEncrypt(secrets)

  function read(file: string, failure: string): string | null {
    if (!isAvailable()) return null
    try {
      return secrets.decrypt(fs.readFileSync(file)) || null
    } catch (error) {
      console.error(failure, error)
      return null
    }
  }

  function loadOnce(): LoadResult {
    if (heldToken !== null) return { status: 'ok', token: heldToken }
    if (!hasPersistedSession()) return { status: 'empty' }
    const token = read(tokenFile, 'Kelo: keychain read failed')
    return token === null ? { status: 'unavailable' } : { status: 'ok', token }
  }

  return {
    isAvailable,
    hasPersistedSession,

    store(refreshToken) {
      if (!isAvailable()) return false
      writeFileAtomicSync(tokenFile, secrets.encrypt(refreshToken))
      isTokenFileStale = false
      heldToken = null
      return true
    },

    holdForThisRun(refreshToken) {
      heldToken = refreshToken
    },

    async load() {
      for (const pause of LOAD_RETRY_DELAYS_MS) {
        const result = loadOnce()
        if (result.status !== 'unavailable') return result
        await wait(pause)
      }
      return loadOnce()
    },

    clear() {
      heldToken = null
      // The id goes first: a crash in between may leave a token without its id, never the reverse.
      remove(accountFile, 'Kelo: failed to clear stored account id')
      isTokenFileStale = !remove(tokenFile, 'Kelo: failed to clear stored refresh token')
    },

    storeAccountId(accountId) {
      if (!isAvailable()) return
      try {
        if (accountId === null) fs.rmSync(accountFile, { force: true })
        else fs.writeFileSync(accountFile, secrets.encrypt(accountId))
      } catch (error) {
        // The only cost is that a start without a network cannot name the account.
        console.error('Kelo: failed to persist account id', error)
      }
    },

    loadAccountId() {
      if (!fs.existsSync(accountFile)) return null
      return read(accountFile, 'Kelo: stored account id unreadable')
    },
  }
}

function remove(file: string, failure: string): boolean {
  try {
    fs.rmSync(file, { force: true })
    return true
  } catch (error) {
    console.error(failure, error)
    return false
  }
}
