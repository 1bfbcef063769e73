// Names the installer that was built into ./dist, and its digest, for the signing step:
// node scripts/release/artifact-digest.ts <mac|win> <arch>

import fs from 'node:fs'
import path from 'node:path'
import { sha512Base64 } from '../../src/main/updater/signature.ts'
import {
  installerExtension,
  manifestSnapshotName,
  parseReleaseArgs,
} from '../feed/releaseTarget.ts'
import { extractYamlFileNames, extractYamlVersion, installerAmong } from '../feed/updateManifest.ts'
import { Refusal, runStep } from '../lib/pipelineStep.ts'
import { DIST_DIR } from '../lib/project.ts'

await runStep('artifact-digest', async ({ args, say, handOn }) => {
  const target = parseReleaseArgs(args)
  if (!target.ok) throw new Refusal(target.error)

  const snapshotName = manifestSnapshotName(target.platform, target.arch)
  const snapshot = path.join(DIST_DIR, snapshotName)
  // The snapshot is what ties the files in the folder to a finished build, so without it nothing
  // is named for signing.
  if (!fs.existsSync(snapshot)) {
    throw new Refusal(`no manifest snapshot at ${snapshot} — build this target first`)
  }

  const manifest = fs.readFileSync(snapshot, 'utf8')
  const version = extractYamlVersion(manifest)
  // A manifest can list several files; only the one that is the platform's installer gets signed.
  const filename = installerAmong(extractYamlFileNames(manifest, snapshotName), target.platform)
  if (!filename) {
    throw new Refusal(`the manifest lists no ${installerExtension(target.platform)} installer`)
  }

  // Computed from the file's own bytes, not copied from the manifest.
  const sha512 = await sha512Base64(path.join(DIST_DIR, filename))
  say(`${version} ${filename} ${sha512}`)
  // These three values are the arguments that sign-update takes, in this order.
  handOn({ version, filename, sha512 })
})
