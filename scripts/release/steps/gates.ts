/*
 * Holds two conditions that stop a release by throwing a Refusal. One looks at the model pins
 * built into the source and needs no network, while the other asks the bucket which version of
 * this target is out and compares it with the new one.
 */
import { builtInPins } from '../../../src/main/models/pins.ts'
import type { Bucket } from '../../bucket/bucket.ts'
import { isMonotonicRelease } from '../../feed/compareReleaseVersion.ts'
import { readPublishedVersion } from '../../feed/publishedVersion.ts'
import { type Log, Refusal } from '../../lib/pipelineStep.ts'
import type { Release } from './settings.ts'

/** The application fetches no model that it could not verify, so such a build would never work. */
export function requirePinnedModels(): void {
  // An empty revision or digest counts as a gap, and all gaps are gathered before refusing. A
  // model with no revision and one file without a digest gives two lines.
  const gaps = Object.entries(builtInPins()).flatMap(([model, { revision, files }]) => [
    ...(revision ? [] : [`${model}: no revision`]),
    ...Object.entries(files).flatMap(([name, { sha256 }]) =>
      sha256 ? [] : `${model}: no digest for ${name}`,
    ),
  ])
  if (gaps.length === 0) return
  throw new Refusal(
    'refusing to release: this build could never download its models.',
    ...gaps.map((gap) => `  ${gap}`),
    'Complete src/main/models/pins.json as docs/releasing.md describes.',
  )
}

export async function requireNewerVersion(bucket: Bucket, release: Release, { say }: Log) {
  const { prefix, version } = release
  const published = await readPublishedVersion(bucket, release)
  // With nothing published yet `published` is null or undefined, which must pass as a first
  // release. The comparison is made per target, so one target may be ahead of another.
  if (!isMonotonicRelease(version, published)) {
    throw new Refusal(
      `refusing to publish ${version} for ${prefix}: already published ${published} is not strictly less. Bump the version first.`,
    )
  }
  say(`${prefix}: ${published ?? '(none published yet)'} → ${version}, proceeding`)
}
