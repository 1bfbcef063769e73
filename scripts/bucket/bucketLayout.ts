// Everything under the three roots is public to read, and nothing else in the bucket is.

export const RELEASES_ROOT = 'releases'
export const LEGAL_ROOT = 'legal'
export const MODELS_ROOT = 'models'

const PLATFORMS = ['mac', 'win']
const ARCHES = ['arm64', 'x64']

function requireKnown(what: string, value: string, known: string[]): void {
  if (known.includes(value)) return
  throw new Error(`archPrefix: unknown ${what} "${value}" (expected ${known.join(' | ')})`)
}

/** The folder of one target's update feed. An architecture alone means macOS. */
export function archPrefix(platformOrArch: string, maybeArch?: string): string {
  const [platform, arch] =
    maybeArch === undefined ? ['mac', platformOrArch] : [platformOrArch, maybeArch]
  requireKnown('platform', platform, PLATFORMS)
  requireKnown('arch', arch, ARCHES)
  return `${RELEASES_ROOT}/${platform}-${arch}`
}
