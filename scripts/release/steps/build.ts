/*
 * Builds one release target into the dist folder, or checks a build that is already there. A build
 * clears the earlier manifests, prepares the native files, bundles the addresses and public keys
 * into the application, packs it and runs the artifact checks. Its last act is to copy the
 * manifest to the snapshot path, which later steps read to learn what was built.
 */
import fs from 'node:fs'
import path from 'node:path'
import { manifestName, manifestSnapshotName, type ReleaseTarget } from '../../feed/releaseTarget.ts'
import { type Log, Refusal } from '../../lib/pipelineStep.ts'
import { DIST_DIR } from '../../lib/project.ts'
import { bundle, pack, prepareNativeFiles } from '../../packaging/buildPackage.ts'
import { verifyBakedFeedUrl, verifyBakedModelsBase } from '../../packaging/checks/bakedValues.ts'
import { reportMacArtifact, verifyMacArtifact } from '../../packaging/checks/macArtifact.ts'
import { reportWinArtifact, verifyWinArtifact } from '../../packaging/checks/winArtifact.ts'
import type { Release } from './settings.ts'

/** A snapshot vouches for its build: it is written only once every check has passed. */
export function snapshotPath({ platform, arch }: ReleaseTarget): string {
  return path.join(DIST_DIR, manifestSnapshotName(platform, arch))
}

export function buildRelease(release: Release, log: Log): void {
  const { apiBaseUrl, feedUrl, modelsBase, publicKeys } = release
  const manifest = path.join(DIST_DIR, manifestName(release.platform))
  // Both go before the work starts. If a step below throws, no old snapshot is left to pass for
  // this build, and the existence check further down cannot be met by an old manifest.
  for (const earlier of [snapshotPath(release), manifest]) fs.rmSync(earlier, { force: true })

  prepareNativeFiles(release, log)
  // A missing key is baked in as an empty string. On the Mac that goes for both, since
  // `publicKeys` is empty there.
  bundle({
    KELO_API_BASE_URL: apiBaseUrl,
    KELO_MODELS_BASE_URL: modelsBase,
    KELO_UPDATE_PUBLIC_KEY: publicKeys[0] ?? '',
    KELO_UPDATE_PUBLIC_KEY_NEXT: publicKeys[1] ?? '',
  })
  log.say(`backend baked into this build: ${apiBaseUrl}`)
  log.say(`update feed baked into this build: ${feedUrl}`)
  log.say(`model base baked into this build: ${modelsBase}`)
  pack(release, feedUrl)

  verifyBakedModelsBase({ ...release, dist: DIST_DIR }, modelsBase, log)
  if (release.platform === 'win') reportWinArtifact(verifyWinArtifact(), log)
  else reportMacArtifact(verifyMacArtifact(release.arch), log)

  if (!fs.existsSync(manifest)) {
    throw new Refusal(
      `expected ${manifest} after build — has electron-builder.ts lost its publish block?`,
    )
  }
  // The manifest's name depends on the platform alone, so a build for another architecture
  // replaces it. The snapshot's name takes in the architecture too and outlasts that.
  fs.copyFileSync(manifest, snapshotPath(release))
}

/** A build that this run did not make must still have been made for this very feed. */
export function checkEarlierBuild(release: Release, log: Log): void {
  const build = { ...release, dist: DIST_DIR }
  verifyBakedFeedUrl(build, release.feedUrl, log)
  verifyBakedModelsBase(build, release.modelsBase, log)
}
