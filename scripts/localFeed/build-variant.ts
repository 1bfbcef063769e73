// Builds a Windows installer that looks for updates on this machine, and trusts a throwaway key.

import fs from 'node:fs'
import path from 'node:path'
import { manifestSnapshotName } from '../feed/releaseTarget.ts'
import { Refusal, runStep } from '../lib/pipelineStep.ts'
import { DIST_DIR } from '../lib/project.ts'
import { bundle, pack, prepareNativeFiles } from '../packaging/buildPackage.ts'
import { copyVariant, flagValue, MANIFEST, readVariant, VARIANT } from './variant.ts'

const LOOPBACK_FEED = /^http:\/\/(localhost|127\.0\.0\.1)(:\d{1,5})?\/[\w./-]+$/

await runStep('build-variant', (step) => {
  const [feed, stash] = ['--feed', '--stash'].map((flag) => flagValue(step.args, flag))
  if (!feed || !stash) {
    throw new Refusal(
      'usage: node scripts/localFeed/build-variant.ts --feed <loopback http url> --stash <dir>',
    )
  }
  if (!LOOPBACK_FEED.test(feed)) {
    throw new Refusal(`refusing feed "${feed}": it must be http://localhost or 127.0.0.1`)
  }
  const publicKey = step.requireEnv('KELO_UPDATE_PUBLIC_KEY')

  // The variant overwrites a release's installer, which its snapshot must then no longer vouch for.
  const snapshot = manifestSnapshotName(VARIANT.platform, VARIANT.arch)
  fs.rmSync(path.join(DIST_DIR, snapshot), { force: true })
  prepareNativeFiles(VARIANT, step)
  bundle({ KELO_UPDATE_PUBLIC_KEY: publicKey, KELO_UPDATE_PUBLIC_KEY_NEXT: '' })
  step.say(`update feed baked into this build: ${feed}`)
  pack(VARIANT, feed)

  const { installerName } = readVariant(DIST_DIR)
  if (!installerName) throw new Refusal(`${MANIFEST} lists no installer`)
  copyVariant(DIST_DIR, stash, installerName)
  step.say(`stashed ${installerName} and ${MANIFEST} in ${stash}`)
})
