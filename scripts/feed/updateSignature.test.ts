/*
 * Signs a release with a key pair made for the run, then checks which signature files are planned
 * for upload and when the plan is refused.
 */
import { expect, test } from 'vitest'
import { generateUpdateKeys, planWindowsSignatureUploads, signPayload } from './updateSignature.ts'

const { privateKey, publicKey } = generateUpdateKeys()
const signature = signPayload({ version: '1.2.0', filename: 'Kelo.exe', sha512: 'D' }, privateKey)
/**
 * The signature ends in a line break, as if read from a file; the planned bodies must come without
 * it.
 */
const RELEASE = {
  platform: 'win' as const,
  version: '1.2.0',
  installerName: 'Kelo.exe',
  installerSha512: 'D',
  stableAliasName: 'Kelo-latest-x64.exe',
  signature: `${signature}\n`,
  publicKeys: [publicKey],
}

test('Windows gets the signature under both names, and macOS none', () => {
  expect(planWindowsSignatureUploads(RELEASE)).toEqual([
    { key: 'Kelo.exe.sig', body: signature },
    { key: 'Kelo-latest-x64.exe.sig', body: signature },
  ])
  // macOS returns before the signature is verified, so the empty key list does no harm.
  expect(planWindowsSignatureUploads({ ...RELEASE, platform: 'mac', publicKeys: [] })).toEqual([])
})

test('an installer other than the signed one is not uploaded', () => {
  expect(() => planWindowsSignatureUploads({ ...RELEASE, installerSha512: 'E' })).toThrow(
    /^refusing to upload Kelo.exe: signature does not match/,
  )
})
