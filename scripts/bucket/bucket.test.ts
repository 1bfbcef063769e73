/*
 * Checks the two bucket scripts and the bucket client against a local bucket server that each test
 * starts for itself. The scripts run through `runScript` and are judged by exit status and printed
 * text, while the client is called directly where only its error messages matter. A test steers
 * the server through `front`, which also shows the policy and the requests it received, and uses
 * `admin` to store objects beforehand.
 */
import http from 'node:http'
import path from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { writeFiles } from '../../test/support/release/binaries.ts'
import { startBucket } from '../../test/support/release/bucket.ts'
import { runScript } from '../../test/support/release/runScript.ts'
import { tempDir } from '../../test/support/tempDir.ts'
import { openBucket } from './bucket.ts'

const REMINDER = 'content for "terms" changed — bump LEGAL_DOCUMENT_VERSIONS["tos"]'

/**
 * The bucket and the uploaded files get separate temporary folders. The server is closed by the
 * test's own finish hook, so a failed expectation does not leave it running.
 */
async function start() {
  const bucket = await startBucket(tempDir())
  onTestFinished(bucket.close)
  const folder = tempDir()
  return {
    ...bucket,
    setPolicy: (env = {}) => runScript(['bucket/setup-bucket-policy'], { ...bucket.env, ...env }),
    // The edition becomes part of the file's bytes, so two editions differ and the same one
    // repeats exactly. The capital letters in the default name also exercise the case-blind check
    // of the extension.
    upload(slug: string, edition: string, name = 'document.PDF') {
      const file = path.join(writeFiles(folder, { [name]: `%PDF-1.4\n${edition}` }), name)
      return runScript(['bucket/upload-legal-doc', slug, file], bucket.env)
    },
  }
}

const failure = (text: string) => ({ status: 1, stderr: expect.stringContaining(text) })

test('the policy is proved from outside, in both directions', async () => {
  const { setPolicy, front, env } = await start()

  const scoped = await setPolicy()
  expect(scoped).toMatchObject({ status: 0, stderr: '' })
  // A dot does not match a line break here, so the two successful checks and the closing line must
  // follow each other directly and in this order.
  expect(scoped.stdout).toMatch(/denied \(HTTP 403\)\n.*each public prefix succeeded\n.*done/)
  // Comparing the whole list also proves that the policy names no fourth resource.
  expect(front.policy.match(/arn:[^"]+/g)).toEqual(
    ['releases', 'legal', 'models'].map((root) => `arn:aws:s3:::kelo/${root}/*`),
  )

  // Under the longer base address the private probe is still refused, so the run gets past the
  // first check and fails at the first public probe.
  const elsewhere = { KELO_S3_DOWNLOAD_DOMAIN: `${env.KELO_S3_DOWNLOAD_DOMAIN}/other` }
  expect(await setPolicy(elsewhere)).toMatchObject(
    failure('anonymous read of "releases/__policy-probe-should-be-public__"'),
  )

  // Now the private probe can be read as well, which the script must report before it tries the
  // public ones.
  front.isPublic = true
  expect(await setPolicy()).toMatchObject(failure('an object outside the public prefixes answered'))
})

test('a legal document is published, with a reminder only when users must agree anew', async () => {
  const { upload, front, admin } = await start()
  // Insists on a successful upload first, then tells whether the reminder was printed.
  const reminds = async (slug: string, edition: string) => {
    const { status, stdout } = await upload(slug, edition)
    expect([status, stdout]).toEqual([0, expect.stringContaining(`verified at legal/${slug}.pdf`)])
    return stdout.includes('LEGAL_DOCUMENT_VERSIONS')
  }
  // Gives `privacy` a published edition to differ from. Its upload still brings no reminder,
  // because that slug has no entry among the version keys.
  await admin.putObject('legal/privacy.pdf', 'an older edition')

  // The first upload finds nothing published, and the second finds the same bytes. Only the later
  // upload of "second" changes a document that users agree to.
  expect(await reminds('terms', 'first')).toBe(false)
  expect(await reminds('terms', 'first')).toBe(false)
  expect(await reminds('privacy', 'second')).toBe(false)
  expect(await reminds('terms', 'second')).toBe(true)

  expect(front.requests.findLast(({ method }) => method === 'PUT')?.headers).toMatchObject({
    'content-type': 'application/pdf',
    'content-disposition': 'inline',
    'cache-control': 'public, max-age=300',
  })
  // "tos" is the version key of `terms`, not a slug.
  expect(await upload('tos', '')).toMatchObject(failure('invalid or missing slug: "tos"'))
  expect(await upload('terms', '', 'terms.pdf.txt')).toMatchObject(failure('not a .pdf file'))
})

test.each([
  [{ status: 400 }, /^PutObjectCommand for "legal\/terms.pdf": HTTP 400, /],
  [{ status: 403, body: '<Error><Code>AccessDenied</Code></Error>' }, /: HTTP 403, AccessDenied$/],
  [{ status: 502, body: '<html><br></html>' }, /: HTTP 502, /],
  ['cut' as const, /^PutObjectCommand for "legal\/terms.pdf": socket hang up$/],
])(
  'a request that is answered by %j says what was asked and why it failed',
  async (answer, why) => {
    // The cases cover an answer with a status alone, one with an error code but no text, one that
    // is not the expected XML, and a connection cut before any status arrives. The last therefore
    // has no HTTP part in its message.
    const { admin, front } = await start()
    front.fault = () => answer

    await expect(admin.putObject('legal/terms.pdf', '')).rejects.toThrow(why)
  },
)

test('so does one to a host with several addresses, none of which answers', async () => {
  const addresses = ['127.0.0.1', '127.0.0.2'].map((address) => ({ address, family: 4 }))
  // The agent resolves the name itself, so no DNS is asked, and both loopback addresses are tried.
  // The resulting error has a code but no text.
  const httpAgent = new http.Agent({ lookup: (_, __, answer) => answer(null, addresses) })
  const { env } = await start()
  const tuning = { maxAttempts: 1, requestHandler: { httpAgent } }
  const bucket = openBucket({ ...env, KELO_S3_ENDPOINT: 'http://storage.example:1' }, tuning)

  await expect(bucket.putObject('a', '')).rejects.toThrow('PutObjectCommand for "a": ECONNREFUSED')
})

test.each([
  [{ status: 403 }, '[upload-legal-doc] failed:'],
  [{ status: 200, body: 'other bytes' }, 'verify FAILED for "terms"'],
])('the reminder outlives a read-back that answers %j', async (answer, message) => {
  const { upload, front, admin } = await start()
  await admin.putObject('legal/terms.pdf', 'an older edition')
  // Drops the PUT that stored the older edition. Otherwise the script's first read would follow a
  // PUT and get the fault meant for the read-back.
  front.requests.length = 0
  // The script sends GET, PUT, GET. The request before the newest is a PUT only during the last of
  // these, so the comparison and the upload itself succeed.
  front.fault = () => (front.requests.at(-2)?.method === 'PUT' ? answer : undefined)

  const result = await upload('terms', 'new')

  expect(result).toMatchObject(failure(message))
  expect(result.stderr).toContain(`NOTE — before retrying: ${REMINDER}`)
})
