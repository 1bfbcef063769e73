/*
 * Pins down how the release arguments are read and which file names, packager arguments and
 * content types follow from a target. The parser returns a refusal as a value instead of throwing,
 * so both outcomes are compared as whole objects.
 */
import { expect, test } from 'vitest'
import {
  builderArgs,
  contentTypeFor,
  manifestSnapshotName,
  parseReleaseArgs,
  stableAlias,
} from './releaseTarget.ts'

// A lone architecture means mac, and flags may stand before or after the names.
test.each([
  ['mac arm64', { platform: 'mac', arch: 'arm64', skipBuild: false, buildOnly: false }],
  ['--build-only win x64', { platform: 'win', arch: 'x64', skipBuild: false, buildOnly: true }],
  ['x64 --skip-build', { platform: 'mac', arch: 'x64', skipBuild: true, buildOnly: false }],
])('reads the arguments %s', (line, target) => {
  expect(parseReleaseArgs(line.split(' '))).toEqual({ ok: true, ...target })
})

// The order of the checks decides the message. A lone `mac` is a known platform and lacks its
// architecture, while a lone `linux` is none and so is read as an architecture for mac.
// `constructor` exists on every plain object by inheritance, so only a check of own keys refuses
// it.
test.each([
  ['win x64 --publish --now', 'unknown option(s): --publish, --now'],
  ['--skip-build --build-only', '--skip-build and --build-only are mutually exclusive'],
  ['--skip-build', 'expected 1 or 2 positional arguments, got 0'],
  ['mac x64 extra', 'expected 1 or 2 positional arguments, got 3'],
  ['mac', 'missing arch for platform "mac"'],
  ['constructor x64', 'unknown platform "constructor" (expected mac | win)'],
  ['win arm64', 'platform "win" does not build arch "arm64" (supported: x64)'],
  ['linux', 'platform "mac" does not build arch "linux" (supported: arm64, x64)'],
])('refuses the arguments %s', (line, error) => {
  expect(parseReleaseArgs(line.split(' '))).toEqual({ ok: false, error })
})

// `as const` keeps the platforms as literal types, which the functions under test require.
test.each([
  ['mac', 'arm64', 'latest-mac-arm64.yml', 'arm64.dmg', '--publish never'],
  ['mac', 'x64', 'latest-mac-x64.yml', 'x64.dmg', '--x64 --publish never'],
  ['win', 'x64', 'latest-x64.yml', 'x64.exe', '--win --publish never'],
] as const)('names the files of %s %s', (platform, arch, snapshot, ending, packagerArgs) => {
  expect(manifestSnapshotName(platform, arch)).toBe(snapshot)
  expect(stableAlias(platform, arch, '1.2.3')).toEqual({
    name: `Kelo-latest-${ending}`,
    savedAs: `Kelo-1.2.3-${ending}`,
  })
  expect(builderArgs(platform, arch).join(' ')).toBe(packagerArgs)
})

test('a block map is opaque data, whatever it describes', () => {
  // The second name contains `.zip` but does not end with it, so it falls through to the default
  // type.
  expect(['a.zip', 'a.zip.blockmap'].map(contentTypeFor)).toEqual([
    'application/zip',
    'application/octet-stream',
  ])
})
