/*
 * Imports the development script with everything it would start replaced by mocks, and checks the
 * environment it hands to `runKelo`.
 */
import { expect, test, vi } from 'vitest'
import { runKelo } from './lib/launch.ts'

vi.mock('vite', () => ({ createServer: async () => ({ listen() {}, close() {} }) }))
vi.mock('./lib/build.ts', () => ({ buildIfStale() {} }))
vi.mock('./lib/localRun.ts', () => ({ prepareLocalRun: async () => ({}) }))
vi.mock('./lib/launch.ts', () => ({ runKelo: vi.fn(async () => 0) }))

test('development leaves the archive of an installed Kelo alone', async () => {
  // An empty value counts as unset there, so a folder set in the developer's shell cannot change
  // the result.
  vi.stubEnv('KELO_USER_DATA_DIR', '')
  await import('./dev.ts')
  expect(runKelo).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ KELO_USER_DATA_DIR: expect.stringMatching(/dev-profile$/) }),
  )
})
