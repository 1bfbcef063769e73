/*
 * Runs the downloader against a local model host that can be told to misbehave, and checks how
 * failures are sorted into reasons. The transfer tests call `prepare`, set a fault for one file
 * where they need it, and then look at the outcome, the requests that reached the host or the
 * files in the folder. The timing tests fake the timers but leave `setImmediate` real, so network
 * and disk move on while the clock stands still.
 */
import fs from 'node:fs'
import path from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { generatedPins } from '../../../../test/support/generatedModels/modelsFolder.ts'
import { trustedModelHost } from '../../../../test/support/modelHost/localModels.ts'
import type { HostFault } from '../../../../test/support/modelHost/modelHost.ts'
import { tempDir } from '../../../../test/support/tempDir.ts'
import { ASR_DIR_NAME } from '../layout.ts'
import { modelUrl } from '../manifest.ts'
import { assertDigest, downloadFile, downloadWithRetry, type Transfer } from './downloadFile.ts'
import { downloadFailureReason } from './failures.ts'
import { STALL_TIMEOUT_MS } from './request.ts'

const FILE = 'tokens.txt'

afterEach(() => void vi.useRealTimers())

async function prepare() {
  const host = await trustedModelHost()
  const { revision, files } = generatedPins().asr
  const folder = tempDir()
  // A word that once made any failure pass for a lost connection.
  const url = modelUrl(`${host.url}/network`, ASR_DIR_NAME, FILE, `${revision}`)
  const transfer: Transfer = {
    source: { base: host.url },
    url,
    dest: path.join(folder, FILE),
    check: ({ sha256 }) => assertDigest(url, `${files[FILE]?.sha256}`, sha256),
  }
  // Lists the whole folder, so a forgotten ".part" file shows up as well as the finished one.
  return { host, transfer, written: () => fs.readdirSync(folder) }
}

// The last column counts requests. Hops 0 to 5 make six before the redirects are too many, and the
// message names the sixth target. A forbidden target is refused before it is asked, which leaves
// the one request that led there.
test.each<[HostFault, RegExp, string, number]>([
  [{ kind: 'status', status: 404 }, /^HTTP 404 for https:.*tokens\.txt$/, 'other', 1],
  [{ kind: 'status', status: 206 }, /^HTTP 206 for /, 'other', 1],
  [{ kind: 'status', status: 302 }, /^HTTP 302 for /, 'other', 1],
  [{ kind: 'redirect', to: 'same-origin' }, /^Too many redirects: .*(\/moved){6}/, 'other', 6],
  [{ kind: 'redirect', to: 'other-origin' }, /outside the download source: /, 'other', 1],
  [{ kind: 'redirect', to: 'plain-http' }, /^Refusing non-https model URL: http:/, 'other', 1],
  [{ kind: 'wrong-bytes' }, /^Checksum mismatch for .*: expected sha256 \w+, got/, 'checksum', 1],
])('fails on %o without a retry or a leftover', async (fault, message, reason, requests) => {
  const { host, transfer, written } = await prepare()
  host.setFault(FILE, fault)

  // Turns the rejection into a value. Should the download succeed, `error` is undefined and the
  // next line throws.
  const error = await downloadWithRetry(transfer).catch((failure) => failure)
  expect(error.message).toMatch(message)
  expect(downloadFailureReason(error)).toBe(reason)
  expect(host.requests).toHaveLength(requests)
  expect(written()).toEqual([])
})

test('follows five redirects within the source', async () => {
  const { host, transfer, written } = await prepare()
  // Five is the limit: hops 0 to 4 are redirected, and hop 5, the last one allowed, gets the file.
  host.setFault(FILE, { kind: 'redirect', to: 'same-origin' }, 5)
  await downloadFile(transfer)
  expect(written()).toEqual([FILE])
})

test('makes no request without a source', async () => {
  const { host, transfer } = await prepare()
  await expect(downloadFile({ ...transfer, source: { base: '' } })).rejects.toThrow(
    'Model download source is not configured',
  )
  expect(host.requests).toEqual([])
})

test('abandons a stalled transfer, tries again 1 s and 2 s later, and then gives up', async () => {
  const { host, transfer, written } = await prepare()
  host.setFault(FILE, { kind: 'stall' })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], now: 0 })
  const retries = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const arrivals: number[] = []
  const outcome = downloadWithRetry({
    ...transfer,
    onBytes: () => arrivals.push(Date.now()),
  }).catch((failure) => failure)
  // Waits for the condition and for a pending timer, since the stall timer is stopped while a
  // chunk is being written and starts again only afterwards. Advancing too early would find
  // nothing to fire.
  const fireTimerOnce = async (condition: () => boolean) => {
    while (!condition() || vi.getTimerCount() === 0) await new Promise(setImmediate)
    vi.advanceTimersToNextTimer()
  }

  // Each attempt ends with its stall timer. The first two are followed by the timer of the retry
  // delay, the third by none.
  for (const attempt of [1, 2, 3]) {
    await fireTimerOnce(() => arrivals.length === attempt)
    if (attempt < 3) await fireTimerOnce(() => retries.mock.calls.length === attempt)
  }

  const error = await outcome
  expect(error.message).toBe('Model download stalled: no network data for 60000 ms')
  expect(downloadFailureReason(error)).toBe('network')
  // The second attempt begins at 60000 + 1000 = 61000 ms, the third at 61000 + 60000 + 2000 =
  // 123000 ms.
  expect(arrivals).toEqual([0, STALL_TIMEOUT_MS + 1000, 2 * STALL_TIMEOUT_MS + 3000])
  expect(written()).toEqual([])
})

test('lets a slow transfer take as long as it needs', async () => {
  const { host, transfer, written } = await prepare()
  host.setFault(FILE, { kind: 'slow', pauseMs: 1 })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Two chunks bring the clock to 119998 ms, more than a limit on the whole transfer would allow.
  // The stall timer is stopped during the callback and starts afresh for the next chunk.
  await downloadFile({ ...transfer, onBytes: () => vi.advanceTimersByTime(STALL_TIMEOUT_MS - 1) })
  expect(written()).toEqual([FILE])
})

const coded = (code: string, message = 'failed') => Object.assign(new Error(message), { code })

// A code anywhere in the chain outweighs the wording: the missing folder has "network" in its
// path, yet ENOENT decides. The message is searched when no code is found at all.
test.each([
  ['a full disk', coded('ENOSPC'), 'disk'],
  ['being offline', coded('ENETUNREACH'), 'network'],
  ['a wrapped failure', new Error('failed', { cause: coded('EHOSTUNREACH') }), 'network'],
  ['every address failing', new AggregateError([coded('ECONNREFUSED')]), 'network'],
  ['a message without a code', new Error('read ETIMEDOUT'), 'network'],
  ['a missing folder', coded('ENOENT', 'open /network/models'), 'other'],
  ['an untrusted certificate', coded('DEPTH_ZERO_SELF_SIGNED_CERT'), 'other'],
  ['no error at all', undefined, 'other'],
])('classifies %s', (_, error, reason) => {
  expect(downloadFailureReason(error)).toBe(reason)
})
