// Builds one target and publishes it to its update feed. See docs/releasing.md.

import manifest from '../../package.json' with { type: 'json' }
import { FOR_LARGE_UPLOADS, openBucket } from '../bucket/bucket.ts'
import { RELEASE_COMMAND } from '../feed/releaseTarget.ts'
import { runStep } from '../lib/pipelineStep.ts'
import { DIST_DIR } from '../lib/project.ts'
import { buildRelease, checkEarlierBuild, snapshotPath } from './steps/build.ts'
import { requireNewerVersion, requirePinnedModels } from './steps/gates.ts'
import { planUploads } from './steps/planUploads.ts'
import { pruneOldVersions, upload, verifyPublic } from './steps/publish.ts'
import { readRelease } from './steps/settings.ts'

await runStep('release', async (step) => {
  const release = readRelease(step.args, process.env, manifest.version)
  const { platform, arch, prefix, version } = release
  const { say } = step
  // Stands before the branch below, so that --build-only cannot make a build with unpinned models
  // either.
  requirePinnedModels()

  // Returns before a bucket is opened, so this mode sends no request and does not ask whether the
  // version is newer.
  if (release.buildOnly) {
    say('--build-only: skipping the version gate (nothing will be published)')
    buildRelease(release, step)
    say(`--build-only: ${platform} ${arch} built, manifest snapshotted to ${snapshotPath(release)}`)
    say('nothing uploaded. Publish with:')
    say(`  ${RELEASE_COMMAND} ${platform} ${arch} --skip-build`)
    return
  }

  const bucket = openBucket(process.env, FOR_LARGE_UPLOADS)
  // Comes before the build, so that a version which cannot be published does not cost a build
  // first.
  await requireNewerVersion(bucket, release, step)
  if (release.skipBuild) {
    say(`--skip-build: uploading what is already in ${DIST_DIR}`)
    // The files may come from another version or configuration, so they are checked before use.
    checkEarlierBuild(release, step)
  } else {
    buildRelease(release, step)
  }

  // The plan is complete before the first upload starts, so a missing file or signature leaves the
  // bucket as it was.
  await upload(bucket, prefix, await planUploads(release, step), step)
  await verifyPublic(bucket, release)
  say(`${prefix} published at ${version}`)
  // Must stay last: if the public check throws, the older versions remain in the bucket.
  await pruneOldVersions(bucket, release, step)
})
