import { S3ServiceException } from '@aws-sdk/client-s3'
import type { Bucket } from '../bucket/bucket.ts'
import { archPrefix } from '../bucket/bucketLayout.ts'
import { manifestName, type ReleaseTarget } from './releaseTarget.ts'
import { extractYamlVersion } from './updateManifest.ts'

const isMissing = (error: unknown) =>
  error instanceof S3ServiceException &&
  (error.name === 'NoSuchKey' || error.$metadata.httpStatusCode === 404)

/**
 * Undefined when nothing is published. It reads with credentials: an anonymous reader is told 403
 * for a missing key too, and could not tell a first release from a refusal.
 */
export async function readPublishedVersion(
  bucket: Pick<Bucket, 'getObject'>,
  { platform, arch }: ReleaseTarget,
): Promise<string | undefined> {
  try {
    const manifest = await bucket.getObject(
      `${archPrefix(platform, arch)}/${manifestName(platform)}`,
    )
    return manifest.length > 0 ? extractYamlVersion(manifest.toString()) : undefined
  } catch (error) {
    if (isMissing(error)) return undefined
    throw error
  }
}
