// The platforms and architectures that are released, and every name that follows from them.

interface PlatformFacts {
  arches: string[]
  /** The name that the packager writes and that installed copies fetch. */
  manifest: string
  installerExtension: string
}

const PLATFORMS = {
  mac: { arches: ['arm64', 'x64'], manifest: 'latest-mac.yml', installerExtension: '.dmg' },
  // The speech recogniser has no build for Windows on ARM, which runs x64 under emulation.
  win: { arches: ['x64'], manifest: 'latest.yml', installerExtension: '.exe' },
} satisfies Record<string, PlatformFacts>

export type ReleasePlatform = keyof typeof PLATFORMS

export interface ReleaseTarget {
  platform: ReleasePlatform
  arch: string
}

const FLAGS = ['--skip-build', '--build-only']

const CONTENT_TYPES = {
  '.dmg': 'application/x-apple-diskimage',
  '.zip': 'application/zip',
  '.exe': 'application/vnd.microsoft.portable-executable',
  '.yml': 'text/yaml',
}

export const RELEASE_COMMAND = 'node scripts/release/release.ts'
export const USAGE = `${RELEASE_COMMAND} <mac|win> <arch> [--skip-build|--build-only] (legacy form \`${RELEASE_COMMAND} <arm64|x64>\` still means mac)`

export type ReleaseArgs =
  | ({ ok: true; skipBuild: boolean; buildOnly: boolean } & ReleaseTarget)
  | { ok: false; error: string }

export const isPlatform = (name: string): name is ReleasePlatform => Object.hasOwn(PLATFORMS, name)

export function parseReleaseArgs(args: string[]): ReleaseArgs {
  const refuse = (error: string): ReleaseArgs => ({ ok: false, error })
  const flags = args.filter((arg) => arg.startsWith('--'))
  const positional = args.filter((arg) => !arg.startsWith('--'))

  const unknown = flags.filter((flag) => !FLAGS.includes(flag))
  if (unknown.length > 0) return refuse(`unknown option(s): ${unknown.join(', ')}`)
  const skipBuild = flags.includes('--skip-build')
  const buildOnly = flags.includes('--build-only')
  if (skipBuild && buildOnly) return refuse('--skip-build and --build-only are mutually exclusive')

  const [first, second] = positional
  if (first === undefined || positional.length > 2) {
    return refuse(`expected 1 or 2 positional arguments, got ${positional.length}`)
  }
  if (second === undefined && isPlatform(first)) {
    return refuse(`missing arch for platform "${first}"`)
  }

  const [platform, arch] = second === undefined ? ['mac', first] : [first, second]
  if (!isPlatform(platform)) {
    return refuse(`unknown platform "${platform}" (expected ${Object.keys(PLATFORMS).join(' | ')})`)
  }
  const { arches } = PLATFORMS[platform]
  if (!arches.includes(arch)) {
    return refuse(
      `platform "${platform}" does not build arch "${arch}" (supported: ${arches.join(', ')})`,
    )
  }
  return { ok: true, platform, arch, skipBuild, buildOnly }
}

export const manifestName = (platform: ReleasePlatform): string => PLATFORMS[platform].manifest

/** The packager gives every architecture's manifest one name; the copy under this one survives. */
export function manifestSnapshotName(platform: ReleasePlatform, arch: string): string {
  return manifestName(platform).replace(/\.yml$/, `-${arch}.yml`)
}

export function installerExtension(platform: ReleasePlatform): string {
  return PLATFORMS[platform].installerExtension
}

/** The download page links to `name` for good; the saved file tells its version. */
export function stableAlias(platform: ReleasePlatform, arch: string, version: string) {
  const ending = `${arch}${installerExtension(platform)}`
  return { name: `Kelo-latest-${ending}`, savedAs: `Kelo-${version}-${ending}` }
}

/** The packager never publishes by itself. Without a flag it builds for an ARM Mac, its host. */
export function builderArgs(platform: ReleasePlatform, arch: string): string[] {
  const never = ['--publish', 'never']
  if (platform === 'win') return ['--win', ...never]
  return arch === 'x64' ? ['--x64', ...never] : never
}

/** Takes a whole name or a bare extension. */
export function contentTypeFor(name: string): string {
  const known = Object.entries(CONTENT_TYPES).find(([ending]) => name.endsWith(ending))
  return known?.[1] ?? 'application/octet-stream'
}
