import { compareReleaseVersion } from './compareReleaseVersion.ts'

export const DEFAULT_KEEP = 2

const versionIn = (key: string) => /-(\d+\.\d+\.\d+)(?=[-.]|$)/.exec(key)?.[1]

/**
 * The keys of all but the `keep` highest versions. Those of `live` stay in any case, since what a
 * failed publish left behind may carry a higher number.
 */
export function keysToPrune(keys: string[], keep = DEFAULT_KEEP, live?: string): string[] {
  const stale = [...new Set(keys.flatMap((key) => versionIn(key) ?? []))]
    .sort(compareReleaseVersion)
    .slice(0, -keep)
    .filter((version) => !live || compareReleaseVersion(version, live) !== 0)
  return keys.filter((key) => stale.includes(versionIn(key) ?? ''))
}
