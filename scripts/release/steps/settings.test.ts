/*
 * Feeds `readRelease` command lines and environments, and checks the refusals and the derived
 * addresses. A valid environment is the base, and each case overrides a few variables, so a
 * refusal can be traced to those.
 */
import { expect, test } from 'vitest'
import { readRelease } from './settings.ts'

const ENV = {
  KELO_S3_ENDPOINT: 'https://s3.example.com',
  KELO_S3_BUCKET: 'kelo',
  KELO_S3_ACCESS_KEY_ID: 'id',
  KELO_S3_SECRET_ACCESS_KEY: 'secret',
  KELO_S3_PUBLIC_BASE_URL: 'https://s3.example.com/kelo',
  KELO_S3_DOWNLOAD_DOMAIN: 'https://get.example.com',
  KELO_API_BASE_URL: 'https://api.example.com',
  KELO_UPDATE_PUBLIC_KEY: 'key',
}
/**
 * The case is spread last, so an undefined value also removes a variable from the base.
 */
const read = (line: string, env: NodeJS.ProcessEnv) =>
  readRelease(line.split(' '), { ...ENV, ...env }, '1.0.0')
const domain = (value: string) => ({ KELO_S3_DOWNLOAD_DOMAIN: value })

// Empty and undefined both count as missing, and the missing names come in one message. The case
// with `S3` and port 8443 is the same host because parsing lowers the case and `hostname` leaves
// the port out.
test.each([
  [
    { KELO_API_BASE_URL: '', KELO_UPDATE_PUBLIC_KEY: undefined },
    'missing required env vars: KELO_API_BASE_URL, KELO_UPDATE_PUBLIC_KEY',
  ],
  [{ KELO_S3_ENDPOINT: 'http://s3' }, 'KELO_S3_ENDPOINT must start with https:// (got: http://s3)'],
  [domain(''), 'missing required env vars: KELO_S3_DOWNLOAD_DOMAIN'],
  [domain('HTTPS://get.example.com'), 'must start with https://'],
  [domain('https://'), 'is not a valid URL'],
  [domain('https://get.example.com?'), 'no query/fragment'],
  [domain('https://get.example.com/'), 'must not have a trailing slash'],
  [domain('https://S3.example.com:8443'), 'is the same host as KELO_S3_PUBLIC_BASE_URL.'],
  [{ KELO_RELEASE_KEEP: '0' }, 'must be a positive whole number'],
  [{ KELO_RELEASE_KEEP: '1.5' }, 'must be a positive whole number'],
])('refuses %j', (env, message) => {
  expect(() => read('win x64 --skip-build', env)).toThrow(message)
})

test("a build alone may do without the domain, and then bakes the bucket's own address", () => {
  const env = { ...domain(''), KELO_UPDATE_PUBLIC_KEY: '', KELO_RELEASE_KEEP: '3' }

  // The line names no platform and the result is a Mac target, which is why the blank public key
  // is accepted.
  expect(read('x64 --build-only', env)).toMatchObject({
    feedUrl: 'https://s3.example.com/kelo/releases/mac-x64',
    modelsBase: 'https://s3.example.com/kelo/models',
    keep: 3,
  })
})
