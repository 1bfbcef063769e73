/*
 * Carries out a planned release against the bucket: it uploads the files, reads the manifest back
 * over its public address, and deletes old versions. The steps differ in how they fail. An upload
 * error or a manifest that cannot be read publicly, or shows another version, is thrown to the
 * caller, whereas a pruning error ends as a warning.
 */
import { errorMessage } from '../../../src/shared/errors.ts'
import { type Bucket, readPublicly } from '../../bucket/bucket.ts'
import { RELEASES_ROOT } from '../../bucket/bucketLayout.ts'
import { keysToPrune } from '../../feed/pruneOldReleases.ts'
import { manifestName } from '../../feed/releaseTarget.ts'
import { topLevelValue } from '../../feed/updateManifest.ts'
import { type Log, Refusal } from '../../lib/pipelineStep.ts'
import type { Upload } from './planUploads.ts'
import type { Release } from './settings.ts'

/**
 * S3 accepts at most 1000 keys in one delete request.
 */
const MAX_KEYS_PER_DELETE = 1000

export async function upload(bucket: Bucket, prefix: string, uploads: Upload[], { say }: Log) {
  for (const { name, read, contentType, savedAs } of uploads) {
    const key = `${prefix}/${name}`
    // Each upload is awaited before the next begins. That keeps the planned order, with the
    // manifest last, and `read` loads one file at a time. Without `savedAs` the disposition is
    // undefined.
    await bucket.putObject(key, read(), {
      ContentType: contentType,
      ContentDisposition: savedAs && `attachment; filename="${savedAs}"`,
    })
    say(`uploaded ${key}`)
    if (savedAs) say(`stable key updated: ${key} (downloads as ${savedAs})`)
  }
}

/** Reads the manifest the way installed copies will. */
export async function verifyPublic(bucket: Bucket, { feedUrl, platform, version }: Release) {
  const url = `${feedUrl}/${manifestName(platform)}`
  // This goes through the public address and not the bucket's own client, whose credentials could
  // hide a missing read policy.
  const { ok, status, body } = await readPublicly(url)
  if (!ok) {
    throw new Refusal(
      `uploaded, but ${url} is NOT publicly readable (HTTP ${status}).`,
      'Downloads and auto-update will fail for everyone.',
      'The bucket needs a policy that allows s3:GetObject to every principal on',
      `"arn:aws:s3:::${bucket.name}/${RELEASES_ROOT}/*".`,
      'docs/releasing.md says how to set it.',
    )
  }

  // A good status is not enough, since a cache or a wrongly bound domain can answer with another
  // manifest. A body without a version is refused as well.
  const served = topLevelValue(body, 'version')
  if (served !== version) {
    throw new Refusal(
      `${url} is reachable but serves version ${served ?? '(unparseable)'}, not the published ${version}.`,
      "This usually means KELO_S3_DOWNLOAD_DOMAIN isn't bound to this bucket yet, or",
      'its edge is serving a stale cached response. The publish did NOT verify.',
    )
  }
}

/** Never throws: the release is live by now, and the next one prunes what this one leaves. */
export async function pruneOldVersions(
  bucket: Pick<Bucket, 'list' | 'delete'>,
  { prefix, keep, version }: Pick<Release, 'prefix' | 'keep' | 'version'>,
  { say, warn }: Log,
): Promise<void> {
  try {
    // The slash at the end keeps out a folder whose name merely begins with this prefix.
    const stale = keysToPrune(await bucket.list(`${prefix}/`), keep, version)
    if (stale.length === 0) return say(`${prefix}: nothing to prune`)

    // Counts down from the full number, as a delete request reports its failures: 2500 keys with
    // three failures are logged as 2497/2500.
    let deleted = stale.length
    for (let first = 0; first < stale.length; first += MAX_KEYS_PER_DELETE) {
      const failures = await bucket.delete(stale.slice(first, first + MAX_KEYS_PER_DELETE))
      // A key that could not be deleted is warned about, and the remaining batches still run.
      for (const { Key, Code, Message } of failures) {
        warn(`failed to prune ${Key}: ${Code} ${Message}`)
      }
      deleted -= failures.length
    }
    say(`pruned ${deleted}/${stale.length} old artifact(s) under ${prefix}`)
  } catch (error) {
    warn(
      `pruning old artifacts under ${prefix} failed (release itself already succeeded): ${errorMessage(error)}`,
    )
  }
}
