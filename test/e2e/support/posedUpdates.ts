import fs from 'node:fs'
import path from 'node:path'
import { ROOT } from '../../../scripts/lib/project.ts'
import type { NativeUpdates } from '../../../src/main/shell/nativeUpdates.ts'
import { createScriptedUpdates } from '../../support/shell/scriptedUpdates.ts'
import type { FeedConfig } from '../../support/updateFeed/windowsUpdates.ts'

/** The installation's own resources: those of the checkout, and room for `app-update.yml`. */
export function layOutResources(home: string): string {
  const resources = path.join(home, 'resources')
  if (!fs.existsSync(resources)) {
    fs.mkdirSync(resources)
    for (const name of fs.readdirSync(path.join(ROOT, 'resources'))) {
      fs.symlinkSync(path.join(ROOT, 'resources', name), path.join(resources, name), 'junction')
    }
  }
  return resources
}

/** With a feed it is the real Windows updater, and without one an updater that the test plays. */
export async function createPosedUpdates(home: string, version: string, feed?: FeedConfig) {
  const scripted = createScriptedUpdates()
  let isCheckAdmitted = false
  const controls = {
    /** What the native updater was asked to do. The real one notes only its "install". */
    updaterCalls: () => scripted.calls,
    /** Raises an event of the played updater. */
    updaterReports: scripted.report,
    /**
     * Lets one check through to the real updater. It gets no others, because the check that follows
     * every start by 30 seconds would reset the status in the middle of a slow test.
     */
    admitUpdateCheck() {
      isCheckAdmitted = true
    },
  }
  if (!feed) return { updates: scripted.updates, controls }

  // Loaded only here, because it takes longer than the rest of a launch should.
  const { createWindowsUpdates } = await import('../../support/updateFeed/windowsUpdates.ts')
  const real = createWindowsUpdates({
    version,
    feed,
    resourcesDir: layOutResources(home),
    dataDir: home,
    handOver: () => scripted.calls.push('install'),
  })
  const updates: NativeUpdates = {
    ...real,
    open(options) {
      const native = real.open(options)
      return {
        ...native,
        async checkForUpdates() {
          if (!isCheckAdmitted) return
          isCheckAdmitted = false
          await native.checkForUpdates()
        },
      }
    },
  }
  return { updates, controls }
}
