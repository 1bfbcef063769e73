/*
 * Reads the command line and the environment once and gives the other release steps a single
 * `Release` object. Arguments are parsed first, then required variables, https and the download
 * domain are checked, and the addresses are derived from one public base. Each fault is thrown as
 * a Refusal. The feed and the models share that base, so both move together when it changes.
 */
import { BUCKET_ENV_VARS } from '../../bucket/bucket.ts'
import { archPrefix, MODELS_ROOT } from '../../bucket/bucketLayout.ts'
import { DEFAULT_KEEP } from '../../feed/pruneOldReleases.ts'
import { parseReleaseArgs, type ReleaseTarget, USAGE } from '../../feed/releaseTarget.ts'
import { requireEnv, requireHttps } from '../../lib/environment.ts'
import { Refusal } from '../../lib/pipelineStep.ts'

/** Everything that one run of the release script is told, or derives from that. */
export interface Release extends ReleaseTarget {
  /**
   * Publishes the build already in dist, which must be of this version.
   */
  skipBuild: boolean
  buildOnly: boolean
  version: string
  /** The target's folder in the bucket. */
  prefix: string
  apiBaseUrl: string
  /**
   * Baked into the build and read again after publishing, so both must see the same value.
   */
  feedUrl: string
  modelsBase: string
  /** The current key, then the next. Only Windows has any. */
  publicKeys: string[]
  /**
   * Made beforehand by the signing step; `signingKey` is the alternative for a local release.
   */
  signature?: string
  signingKey?: string
  /** How many versions pruning leaves. */
  keep: number
}

const ALIAS_ADVICE = "the storage provider's bucket-subdomain alias (a CNAME record)"

/**
 * Checks what `requireHttps` does not. Its order matters for the message: a text that is no URL is
 * reported as such before its parts are looked at.
 */
function validateDownloadDomain(domain: string, rawBucketUrl: string): void {
  const refusal = (fault: string) => new Refusal(`KELO_S3_DOWNLOAD_DOMAIN ${fault}: "${domain}"`)
  const url = URL.parse(domain)
  if (!url) throw refusal('is not a valid URL')
  // Tested on the raw text, because a lone `?` at the end leaves the parsed query empty and would
  // go unnoticed.
  if (/[?#]/.test(domain)) throw refusal('must be a bare origin, no query/fragment')
  // The paths are joined with a slash of their own, so one here would be doubled.
  if (domain.endsWith('/')) throw refusal('must not have a trailing slash')
  if (url.hostname === URL.parse(rawBucketUrl)?.hostname) {
    throw new Refusal(
      `KELO_S3_DOWNLOAD_DOMAIN "${domain}" is the same host as KELO_S3_PUBLIC_BASE_URL.`,
      `Bind ${ALIAS_ADVICE} on a separate`,
      'hostname, or a future bucket migration will strand every install again.',
    )
  }
}

function choosePublicBase(domain: string | undefined, rawBucketUrl: string, buildOnly: boolean) {
  if (domain) {
    validateDownloadDomain(domain, rawBucketUrl)
    return domain
  }
  // A build that is not published may carry the bucket's raw address. An empty domain counts as
  // unset and ends up here too.
  if (buildOnly) return rawBucketUrl
  throw new Refusal(
    'missing required env vars: KELO_S3_DOWNLOAD_DOMAIN',
    `Set up ${ALIAS_ADVICE} and point the variable at it:`,
    "a real publish without it bakes the bucket's raw URL into the app,",
    'which strands every install on the next bucket migration.',
  )
}

function readKeep(value: string | undefined): number {
  if (!value) return DEFAULT_KEEP
  // Digits alone are allowed, so `1.5`, `-2` and `1e3` are refused by the pattern, and `0` by the
  // comparison.
  if (/^\d+$/.test(value) && Number(value) > 0) return Number(value)
  throw new Refusal(`KELO_RELEASE_KEEP must be a positive whole number (got: ${value})`)
}

/** Refuses whatever can be refused before any time is spent on a build. */
export function readRelease(args: string[], env: NodeJS.ProcessEnv, version: string): Release {
  const parsed = parseReleaseArgs(args)
  if (!parsed.ok) throw new Refusal(parsed.error, `usage: ${USAGE}`)
  const { platform, arch, skipBuild, buildOnly } = parsed

  const isWindows = platform === 'win'
  // The first update key is demanded for Windows only; a Mac build goes through without it.
  const required = requireEnv(env, [
    ...BUCKET_ENV_VARS,
    'KELO_S3_PUBLIC_BASE_URL',
    'KELO_API_BASE_URL',
    ...(isWindows ? (['KELO_UPDATE_PUBLIC_KEY'] as const) : []),
  ])
  // An unset domain passes here and is dealt with by `choosePublicBase`, which knows whether this
  // is a build alone.
  requireHttps(env, 'KELO_S3_ENDPOINT', 'KELO_S3_PUBLIC_BASE_URL', 'KELO_S3_DOWNLOAD_DOMAIN')
  const rawBucketUrl = required.KELO_S3_PUBLIC_BASE_URL
  const publicBase = choosePublicBase(env.KELO_S3_DOWNLOAD_DOMAIN, rawBucketUrl, buildOnly)

  const prefix = archPrefix(platform, arch)
  // Blank and unset keys are dropped below. A current key with no next one gives a list of one,
  // and a Mac target gets an empty list even if the variables are set.
  const keys = isWindows ? [env.KELO_UPDATE_PUBLIC_KEY, env.KELO_UPDATE_PUBLIC_KEY_NEXT] : []
  return {
    platform,
    arch,
    skipBuild,
    buildOnly,
    version,
    prefix,
    apiBaseUrl: required.KELO_API_BASE_URL,
    // Never taken from the environment, where one target's address could outlive its build.
    feedUrl: `${publicBase}/${prefix}`,
    modelsBase: `${publicBase}/${MODELS_ROOT}`,
    publicKeys: keys.flatMap((key) => key?.trim() || []),
    signature: env.KELO_UPDATE_SIGNATURE?.trim(),
    signingKey: env.KELO_UPDATE_SIGNING_KEY?.trim(),
    keep: readKeep(env.KELO_RELEASE_KEEP),
  }
}
