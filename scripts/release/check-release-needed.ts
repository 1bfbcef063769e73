// Tells a pipeline, before any build, whether the local version is newer than the published one.

import manifest from '../../package.json' with { type: 'json' }
import { BUCKET_ENV_VARS, openBucket } from '../bucket/bucket.ts'
import { archPrefix } from '../bucket/bucketLayout.ts'
import { isMonotonicRelease } from '../feed/compareReleaseVersion.ts'
import { readPublishedVersion } from '../feed/publishedVersion.ts'
import { isPlatform } from '../feed/releaseTarget.ts'
import { requireEnv, requireHttps } from '../lib/environment.ts'
import { Refusal, runStep } from '../lib/pipelineStep.ts'

await runStep('check-release-needed', async ({ args: [platform, arch], say, handOn }) => {
  if (!platform || !arch) {
    throw new Refusal('usage: node scripts/release/check-release-needed.ts <mac|win> <arch>')
  }
  // The domain is not used here, but a pipeline without it should fail before it builds.
  requireEnv(process.env, [...BUCKET_ENV_VARS, 'KELO_S3_DOWNLOAD_DOMAIN'])
  requireHttps(process.env, 'KELO_S3_ENDPOINT', 'KELO_S3_DOWNLOAD_DOMAIN')

  const prefix = archPrefix(platform, arch)
  if (!isPlatform(platform)) throw new Error(`unknown release platform "${platform}"`)
  const published = await readPublishedVersion(openBucket(process.env), { platform, arch })
  const answer = isMonotonicRelease(manifest.version, published)
  say(
    `${prefix}: published=${published ?? '(none)'} local=${manifest.version} → should_publish=${answer}`,
  )
  handOn({ should_publish: String(answer) })
})
