import type http from 'node:http'
import https from 'node:https'
import { createRequire } from 'node:module'
import { text } from 'node:stream/consumers'
import { openBucket } from '../../../scripts/bucket/bucket.ts'
import { listenOnLoopback } from '../listen.ts'
import { testTls, trustTestCa } from '../tls.ts'

const BUCKET = 'kelo'

/** The package ships no types. */
type S3rver = new (
  options: object,
) => { configureBuckets(): Promise<void>; callback(): http.RequestListener }

export interface BucketRequest {
  method: string
  /** Empty for a request about the bucket itself. */
  key: string
  isAnonymous: boolean
  headers: http.IncomingHttpHeaders
}

/** An answer in place of the storage's own. "cut" drops the connection. */
type Fault = 'cut' | { status: number; body?: string }

function allowsReading(policy: string, key: string): boolean {
  const statements: Record<string, string>[] = JSON.parse(policy).Statement
  return statements.some(
    ({ Effect, Principal, Action, Resource = '' }) =>
      `${Effect} ${Principal} ${Action}` === 'Allow * s3:GetObject' &&
      `arn:aws:s3:::${BUCKET}/${key}`.startsWith(Resource.replace(/\*$/, '')),
  )
}

/**
 * A real S3 server over HTTPS, behind a front that adds what it lacks: a policy for anonymous
 * readers, and a download domain ("localhost") beside the endpoint ("127.0.0.1").
 */
export async function startBucket(directory: string) {
  const require = createRequire(import.meta.url)
  const Storage: S3rver = require('@20minutes/s3rver')
  const storage = new Storage({
    directory,
    silent: true,
    configureBuckets: [{ name: BUCKET }],
    // It drops the final slash of a request about the bucket, and then faults a right signature.
    allowMismatchedSignatures: true,
  })
  await storage.configureBuckets()
  const passOn = storage.callback()

  const front = {
    policy: '{"Statement":[]}',
    /** The provider's switch that opens everything, whatever the policy says. */
    isPublic: false,
    fault: (_request: BucketRequest): Fault | undefined => undefined,
    requests: [] as BucketRequest[],
  }

  const tls = testTls()
  const server = https.createServer({ key: tls.key, cert: tls.cert }, async (request, response) => {
    const { method = '', headers } = request
    if (headers.host?.startsWith('localhost')) request.url = `/${BUCKET}${request.url}`
    const url = new URL(request.url ?? '', 'https://storage')
    const key = decodeURIComponent(url.pathname.slice(BUCKET.length + 2))
    const seen = { method, key, headers, isAnonymous: !headers.authorization }
    front.requests.push(seen)

    // As many compatible services do, it takes a deletion and a policy with this checksum only.
    const isXml = url.searchParams.has('delete') || url.searchParams.has('policy')
    if (isXml && method !== 'GET' && !headers['content-md5']) return response.writeHead(400).end()
    const fault = front.fault(seen)
    if (fault === 'cut') return request.socket.destroy()
    if (fault) return response.writeHead(fault.status).end(fault.body)
    if (seen.isAnonymous && !front.isPublic && !allowsReading(front.policy, key)) {
      return response.writeHead(403).end()
    }
    if (!url.searchParams.has('policy')) return passOn(request, response)
    if (method === 'PUT') front.policy = await text(request)
    return response.end(method === 'GET' ? front.policy : undefined)
  })
  const port = await listenOnLoopback(server)

  const env = {
    ...tls.env,
    KELO_S3_ENDPOINT: `https://127.0.0.1:${port}`,
    KELO_S3_BUCKET: BUCKET,
    KELO_S3_ACCESS_KEY_ID: 'S3RVER',
    KELO_S3_SECRET_ACCESS_KEY: 'S3RVER',
    KELO_S3_PUBLIC_BASE_URL: `https://127.0.0.1:${port}/${BUCKET}`,
    KELO_S3_DOWNLOAD_DOMAIN: `https://localhost:${port}`,
  }
  trustTestCa()

  return {
    front,
    env,
    admin: openBucket(env),
    async close(): Promise<void> {
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}
