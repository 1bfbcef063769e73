/*
 * Runs the pruning step against small hand-made buckets, one with a long backlog and one that
 * cannot be listed, and checks the requests and the log.
 */
import { expect, test, vi } from 'vitest'
import { pruneOldVersions } from './publish.ts'

/**
 * With `keep` at 1 the release itself is the one version left, so the whole backlog is stale.
 */
const RELEASE = { prefix: 'releases/mac-x64', version: '2.0.0', keep: 1 }

test('a long backlog goes in requests of a thousand keys, and failures are not counted', async () => {
  const backlog = Array.from({ length: 2500 }, (_, patch) => `Кело-1.0.${patch}.dmg`)
  const batches: number[] = []
  const log = { say: vi.fn(), warn: vi.fn() }
  const bucket = {
    // The batches below add up to 2500, so neither the current version nor the alias may be
    // pruned.
    list: async () => [...backlog, 'Кело-2.0.0.dmg', 'Kelo-latest-x64.dmg'],
    async delete(keys: string[]) {
      batches.push(keys.length)
      // One failure in each of three requests makes 2500 - 3 = 2497.
      return [{ Key: keys[0], Code: 'AccessDenied', Message: 'No' }]
    },
  }

  await pruneOldVersions(bucket, RELEASE, log)

  expect(batches).toEqual([1000, 1000, 500])
  expect(log.warn).toHaveBeenCalledWith('failed to prune Кело-1.0.0.dmg: AccessDenied No')
  expect(log.say).toHaveBeenCalledWith('pruned 2497/2500 old artifact(s) under releases/mac-x64')
})

test('a failure to prune does not fail the release', async () => {
  const log = { say: vi.fn(), warn: vi.fn() }
  const bucket = { list: () => Promise.reject(new Error('offline')), delete: vi.fn() }

  // The test would fail here if the rejected listing came through.
  await pruneOldVersions(bucket, RELEASE, log)

  expect(log.warn).toHaveBeenCalledWith(expect.stringMatching(/already succeeded\): offline$/))
})
