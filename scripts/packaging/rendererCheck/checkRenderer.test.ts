/*
 * Runs checkRenderer against a hand-made page under fake timers, so that its waits cost no real
 * time, and compares the verdict and the printed lines. A Scene names only what differs from a
 * page that would pass. The last test makes the real bundle and reads which modules it still
 * imports.
 */
import fs from 'node:fs'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tempDir } from '../../../test/support/tempDir.ts'
import { bundleRendererCheck } from './bundleRendererCheck.ts'
import { checkRenderer, type HiddenPage } from './checkRenderer.ts'

interface Scene {
  origin?: string | null
  children?: number
  env?: NodeJS.ProcessEnv
  load?: () => Promise<unknown>
}

async function check({ origin = 'app://kelo', children = 1, env = {}, load }: Scene) {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const lines: string[] = []
  const page: HiddenPage = {
    load: load ?? (async () => {}),
    // checkRenderer evaluates two expressions: the one that begins with typeof asks for the
    // bridge, the other for the child count.
    evaluate: async (expression) => (expression.startsWith('typeof') ? 'object' : children),
    onConsole(listener) {
      listener({ level: 'info', message: 'chatter' })
      listener({ level: 'error', message: 'no handler' })
    },
    handle(channel, handler) {
      if (channel !== 'kelo:getAuth' || !origin) return
      // The request comes 1000 ms after registration, inside the 1500 ms that checkRenderer waits
      // after loading. The handler throws for an untrusted origin, and the catch keeps that from
      // becoming an unhandled rejection.
      setTimeout(() => Promise.try(handler, { origin }).catch(() => {}), 1000)
    },
  }
  // Not awaited yet, because its waits end only when the timers are run below.
  const verdict = checkRenderer(page, env, (line) => lines.push(line))
  await vi.runAllTimersAsync()
  return { passed: await verdict, lines }
}

test('a page that mounts and is trusted passes, whatever its console says', async () => {
  expect(await check({})).toEqual({
    passed: true,
    lines: [
      '[verify] #root child count: 1',
      '[verify] window.kelo present: object',
      '[verify] IPC sender origin: app://kelo → trusted: true',
      '[verify] console warnings/errors:',
      '  no handler',
      '[verify] PASS — renderer mounted + IPC trusted',
    ],
  })
})

test.each<[string, Scene]>([
  ['does not mount', { children: 0 }],
  ['sends no request', { origin: null }],
  ['has another origin', { origin: 'app://other' }],
  ['is not the development server', { env: { KELO_DEV_SERVER_URL: 'http://127.0.0.1:5181/' } }],
  ['fails to load', { load: () => Promise.reject(new Error('ERR_FAILED')) }],
  ['never loads', { load: () => new Promise(() => {}) }],
])('a page that %s fails', async (_, scene) => {
  const { passed, lines } = await check(scene)

  expect([passed, lines.at(-1)]).toEqual([false, '[verify] FAIL'])
})

test('the check becomes one script that needs nothing but Electron', async () => {
  const script = fs.readFileSync(await bundleRendererCheck(tempDir()), 'utf8')

  expect(script.match(/(?<=^import .*from ")(?!node:)[^"]+/gm)).toEqual(['electron'])
})
