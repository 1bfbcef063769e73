import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { test as base, expect } from '@playwright/test'
import { type StandInBackend, startBackend } from '../../support/backend/backend.ts'
import { createTestCalendars, type TestCalendars } from '../../support/calendar/testCalendars.ts'
import { writeGeneratedPins } from '../../support/generatedModels/modelsFolder.ts'
import { type ModelHost, startModelHost } from '../../support/modelHost/modelHost.ts'
import { createInstallation, type Installation } from './kelo.ts'

interface Fixtures {
  backend: StandInBackend
  /** Feeds and CalDAV accounts on real servers, which every launched Kelo can reach. */
  calendars: TestCalendars
  /** An installation of the test's own, with its own profile and port. */
  kelo: Installation
  /** `models.env` starts Kelo without any model, and with the local host as their source. */
  models: Pick<ModelHost, 'setFault' | 'requests'> & { env: NodeJS.ProcessEnv }
  /** Uncaught errors of either process, and policy violations. Any that remain fail the test. */
  faults: { tolerate(pattern: RegExp): void }
}

export const MAIN_PROCESS_FAULT = /^Kelo diag: (uncaughtException|unhandledRejection).*$/gm

export const test = base.extend<Fixtures>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads a fixture's needs from this pattern.
  async backend({}, use) {
    const backend = await startBackend()
    await use(backend)
    await backend.close()
  },

  // biome-ignore lint/correctness/noEmptyPattern: as above.
  async calendars({}, use) {
    const calendars = createTestCalendars()
    await use(calendars)
    await calendars.close()
  },

  async kelo({ page, backend }, use, testInfo) {
    const home = fs.realpathSync(fs.mkdtempSync(path.join(os.tmpdir(), 'kelo-e2e-')))
    const kelo = createInstallation(home, page, backend.url)
    await use(kelo)
    await page.close()
    await kelo.killAll()
    if (testInfo.status !== testInfo.expectedStatus) {
      await testInfo.attach('main process log', { body: kelo.log() })
    }
    fs.rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  },

  async models({ kelo }, use) {
    const host = await startModelHost()
    const env = { ...host.env, KELO_MODELS_DIR: writeGeneratedPins(kelo.scratch('pins')) }
    await use({ setFault: host.setFault, requests: host.requests, env })
    await host.close()
  },

  faults: [
    async ({ page, kelo }, use) => {
      const seen: string[] = []
      const tolerated = [/the main process is no longer running/]
      page.on('pageerror', (error) => seen.push(String(error)))
      page.on('console', (line) => {
        if (line.text().includes('Content Security Policy')) seen.push(line.text())
      })

      await use({ tolerate: (pattern) => tolerated.push(pattern) })

      seen.push(...(kelo.log().match(MAIN_PROCESS_FAULT) ?? []))
      expect(seen.filter((fault) => !tolerated.some((pattern) => pattern.test(fault)))).toEqual([])
    },
    { auto: true },
  ],
})

export { expect }
