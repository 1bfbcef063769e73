import { randomBytes } from 'node:crypto'
import { vi } from 'vitest'
import { BackendClient } from '../../../src/main/backend/backendClient.ts'
import { createTokenStore } from '../../../src/main/backend/tokenStore.ts'
import { createAesSecrets, SECRETS_KEY_BYTES } from '../../../src/main/shell/browser/secrets.ts'
import { tempDir } from '../tempDir.ts'
import { testBackend } from './testBackend.ts'

/** A user-data folder and a secret store. `wait` stands for the token store's retry pauses. */
export function testProfile() {
  return {
    userDataDir: tempDir(),
    secrets: createAesSecrets(() => randomBytes(SECRETS_KEY_BYTES)),
    wait: vi.fn(async (_ms: number): Promise<unknown> => undefined),
  }
}

/** The stand-in backend with two accounts, and a real client that nobody has signed in to. */
export async function testCloud() {
  const backend = await testBackend()
  const profile = testProfile()
  const onLoggedOut = vi.fn()
  const onBeforeAuthChange = vi.fn()

  /** A new client on the same profile, as after a restart. */
  const launch = () =>
    new BackendClient({
      baseUrl: backend.url,
      getLocale: () => 'en',
      tokenStore: createTokenStore(profile),
      onLoggedOut,
      onBeforeAuthChange,
    })
  const client = launch()

  return {
    ...profile,
    backend,
    client,
    launch,
    onLoggedOut,
    onBeforeAuthChange,
    anna: backend.addAccount({ email: 'anna@example.com', hasCloudConsent: true }),
    boris: backend.addAccount({ email: 'boris@example.com', hasCloudConsent: true }),
    signIn: ({ email, password }: { email: string; password: string }, into = client) =>
      into.login(email, password),
    storedToken: () => createTokenStore(profile).load(),
  }
}

export type TestCloud = Awaited<ReturnType<typeof testCloud>>

/** The same with Anna signed in, and no change of account counted yet. */
export async function signedInCloud(): Promise<TestCloud> {
  const cloud = await testCloud()
  await cloud.signIn(cloud.anna)
  cloud.onBeforeAuthChange.mockClear()
  return cloud
}

/** An implementation for a spy that fails like the system does. */
export function failWith(code: string) {
  return (): never => {
    throw Object.assign(new Error(code), { code })
  }
}
