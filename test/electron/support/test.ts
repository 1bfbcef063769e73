/*
 * Gives each test its own home folder, backend, desktop and Kelo, started as the test asks for
 * them. Playwright tears them down in reverse order of need, so Kelo ends before its desktop and
 * backend, and the folder goes last.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { test as base, expect } from '@playwright/test'
import { MAIN_PROCESS_FAULT } from '../../e2e/support/test.ts'
import { type StandInBackend, startBackend } from '../../support/backend/backend.ts'
import { type Desktop, startDesktop } from './desktop.ts'
import { createInstallation, type Installation } from './installation.ts'

interface Fixtures {
  home: string
  backend: StandInBackend
  desktop: Desktop
  /** An uncaught error of its main process fails the test. */
  kelo: Installation
}

export const test = base.extend<Fixtures>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads a fixture's needs from this pattern.
  async home({}, use) {
    const home = fs.mkdtempSync(path.join(os.tmpdir(), 'kelo-electron-'))
    await use(home)
    fs.rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  },

  // biome-ignore lint/correctness/noEmptyPattern: as above.
  async backend({}, use) {
    const backend = await startBackend()
    await use(backend)
    await backend.close()
  },

  async desktop({ home }, use) {
    const desktop = await startDesktop(home)
    await use(desktop)
    await desktop.stop()
  },

  async kelo({ home, desktop, backend }, use, testInfo) {
    const kelo = createInstallation(home, desktop.env, backend.url)
    await use(kelo)
    // Stops every process before the log is judged.
    await kelo.killAll()
    if (testInfo.status !== testInfo.expectedStatus) {
      await testInfo.attach('main process log', { body: kelo.log() })
    }
    // Comes after the attachment, because a failed expectation throws and would skip what follows.
    // The pattern is global, so a failure lists each matching line.
    expect(kelo.log().match(MAIN_PROCESS_FAULT)).toBeNull()
  },
})

export { expect }
