/*
 * Pins down the text that is signed and the verdicts on it, with fresh keys on each run. One
 * payload is signed once with the release script's own function, and the tests vary the payload,
 * the signature or the keys around it. A change to the text on one side alone, script or app,
 * would therefore show up here.
 */
import { generateKeyPairSync, sign } from 'node:crypto'
import { expect, test } from 'vitest'
import { generateUpdateKeys, signPayload } from '../../../scripts/feed/updateSignature.ts'
import { canonicalSignedPayload, verifySignedUpdate } from './signature.ts'

/**
 * The fields stand in the reverse of the signed order, so the expected text proves that the order
 * does not come from the caller's object.
 */
const PAYLOAD = { sha512: 'a/b+c==', filename: 'Кело-1.2.0.exe', version: '1.2.0' }
const MISMATCH = 'signature does not match {version, filename, sha512}'
const { privateKey, publicKey } = generateUpdateKeys()
const signature = signPayload(PAYLOAD, privateKey)

test('the signed text has a fixed order and escapes neither slashes nor Cyrillic', () => {
  expect(canonicalSignedPayload(PAYLOAD)).toBe(
    '{"version":"1.2.0","filename":"Кело-1.2.0.exe","sha512":"a/b+c=="}',
  )
})

test('any one usable key is enough, and a line end after the signature does no harm', () => {
  // The empty entry is filtered out, the second cannot be read, and the third is a sound key of
  // another pair; the signature belongs to the last.
  const keys = ['', 'not-a-key', generateUpdateKeys().publicKey, publicKey]

  expect(verifySignedUpdate(PAYLOAD, `${signature}\n`, keys)).toEqual({ ok: true })
})

// A cut signature is a mismatch, not an error: 40 characters decode to 30 bytes, while Ed25519
// needs 64. With two fields empty, the reason names the version because it is checked first.
test.each([
  ['no key', {}, signature, [''], 'no update-signing public key available'],
  ['a blank signature', {}, ' \n', [publicKey], 'no signature'],
  ['a cut signature', {}, signature.slice(0, 40), [publicKey], MISMATCH],
  ['an unreadable key', {}, signature, ['not-a-key'], MISMATCH],
  ['another version', { version: '99.9.9' }, signature, [publicKey], MISMATCH],
  ['another name', { filename: 'other.exe' }, signature, [publicKey], MISMATCH],
  ['other bytes', { sha512: 'other' }, signature, [publicKey], MISMATCH],
  [
    'empty fields',
    { filename: '', version: '' },
    signature,
    [publicKey],
    'update signature payload: "version" must be a non-empty string',
  ],
])('refuses %s', (_, changes, given, keys, reason) => {
  expect(verifySignedUpdate({ ...PAYLOAD, ...changes }, given, keys)).toEqual({ ok: false, reason })
})

test('a key of another kind is passed over, even with its own good signature', () => {
  const pair = generateKeyPairSync('ed448')
  // The algorithm is null because Ed448, like Ed25519, brings its own hashing.
  const own = sign(null, Buffer.from(canonicalSignedPayload(PAYLOAD)), pair.privateKey)
  const key = pair.publicKey.export({ format: 'der', type: 'spki' }).toString('base64')

  // The signature does hold under this key, so the refusal rests on the check of the key's type.
  expect(verifySignedUpdate(PAYLOAD, own.toString('base64'), [key]).ok).toBe(false)
})
