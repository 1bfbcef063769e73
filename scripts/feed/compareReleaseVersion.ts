function numbersOf(version: string): number[] {
  const match = /^(\d+)\.(\d+)\.(\d+)/.exec(version.trim())
  if (!match) throw new Error(`compareReleaseVersion: not a valid X.Y.Z version: "${version}"`)
  return match.slice(1).map(Number)
}

/** Negative when `a` is the lower one. Whatever follows the third number is ignored. */
export function compareReleaseVersion(a: string, b: string): number {
  const [ours, theirs] = [numbersOf(a), numbersOf(b)]
  return ours.map((number, index) => number - (theirs[index] ?? 0)).find(Boolean) ?? 0
}

export function isMonotonicRelease(candidate: string, published: string | undefined): boolean {
  return !published || compareReleaseVersion(candidate, published) > 0
}
