import { hash } from 'node:crypto'
import https from 'node:https'
import {
  DeleteObjectsCommand,
  GetBucketPolicyCommand,
  GetObjectCommand,
  PutBucketPolicyCommand,
  PutObjectCommand,
  type PutObjectRequest,
  paginateListObjectsV2,
  S3Client,
  type S3ClientConfig,
  type S3ServiceException,
} from '@aws-sdk/client-s3'
import { errorCode, errorMessage } from '../../src/shared/errors.ts'
import { requireEnv } from '../lib/environment.ts'

export const BUCKET_ENV_VARS = [
  'KELO_S3_ENDPOINT',
  'KELO_S3_BUCKET',
  'KELO_S3_ACCESS_KEY_ID',
  'KELO_S3_SECRET_ACCESS_KEY',
] as const

const DEFAULT_REGION = 'ru-1'

/** A small request right after a large upload can stall on a reused socket, so none is reused. */
export const FOR_LARGE_UPLOADS: S3ClientConfig = {
  maxAttempts: 5,
  requestHandler: {
    connectionTimeout: 15_000,
    // The time a socket may stay idle; an upload that keeps sending is never cut.
    socketTimeout: 60_000,
    httpsAgent: new https.Agent({ keepAlive: false }),
  },
}

export type ObjectHeaders = Pick<
  PutObjectRequest,
  'ContentType' | 'ContentDisposition' | 'CacheControl'
>

/** Many compatible services know only this older checksum, which every service takes. */
function sendMd5(client: S3Client): void {
  const sendAsMd5 = (request: { headers: Record<string, string>; body: string | Uint8Array }) => {
    const checksums = Object.keys(request.headers).filter((name) => /^x-amz-.*checksum/i.test(name))
    for (const name of checksums) delete request.headers[name]
    if (checksums.length > 0) request.headers['content-md5'] = hash('md5', request.body, 'base64')
  }
  client.middlewareStack.add(
    (next) => (args) => {
      // The build step always has a request, which the client types as unknown.
      sendAsMd5(args.request as Parameters<typeof sendAsMd5>[0])
      return next(args)
    },
    // After the client has added its own.
    { step: 'build', priority: 'low' },
  )
}

/** The client's own messages name neither the request nor the status of its answer. */
function nameFailures(client: S3Client): void {
  client.middlewareStack.add((next, { commandName }) => async (args) => {
    try {
      return await next(args)
    } catch (error) {
      if (error instanceof Error) {
        const about = 'Key' in args.input ? ` for "${args.input.Key}"` : ''
        // The client adds this to every error, also where it could not read the answer.
        const status = (error as Partial<S3ServiceException>).$metadata?.httpStatusCode
        // It says this of a refusal without a text, whose code may still give the reason. A host with
        // several addresses, none of which answers, has a code alone.
        const hasText = error.message && error.message !== 'UnknownError'
        const reason = hasText ? error.message : (errorCode(error) ?? error.name)
        error.message = `${commandName}${about}: ${status ? `HTTP ${status}, ` : ''}${reason}`
      }
      throw error
    }
  })
}

/** The release bucket, as its administrator reaches it. */
export function openBucket(env: NodeJS.ProcessEnv, tuning: S3ClientConfig = {}) {
  const settings = requireEnv(env, BUCKET_ENV_VARS)
  const Bucket = settings.KELO_S3_BUCKET
  const client = new S3Client({
    endpoint: settings.KELO_S3_ENDPOINT,
    region: env.KELO_S3_REGION || DEFAULT_REGION,
    forcePathStyle: true,
    credentials: {
      accessKeyId: settings.KELO_S3_ACCESS_KEY_ID,
      secretAccessKey: settings.KELO_S3_SECRET_ACCESS_KEY,
    },
    // Many compatible services reject the checksum headers that the client adds by default.
    requestChecksumCalculation: 'WHEN_REQUIRED',
    responseChecksumValidation: 'WHEN_REQUIRED',
    ...tuning,
  })
  sendMd5(client)
  nameFailures(client)

  return {
    name: Bucket,

    async getObject(Key: string): Promise<Buffer> {
      const { Body } = await client.send(new GetObjectCommand({ Bucket, Key }))
      return Buffer.from((await Body?.transformToByteArray()) ?? [])
    },

    async putObject(
      Key: string,
      Body: Buffer | string,
      headers: ObjectHeaders = {},
    ): Promise<void> {
      await client.send(new PutObjectCommand({ Bucket, Key, Body, ...headers }))
    },

    async list(Prefix: string): Promise<string[]> {
      const pages = await Array.fromAsync(paginateListObjectsV2({ client }, { Bucket, Prefix }))
      return pages.flatMap((page) => page.Contents ?? []).flatMap(({ Key }) => Key ?? [])
    },

    /** One request. Gives the keys that could not be deleted. */
    async delete(keys: string[]) {
      const Delete = { Objects: keys.map((Key) => ({ Key })) }
      return (await client.send(new DeleteObjectsCommand({ Bucket, Delete }))).Errors ?? []
    },

    async putPolicy(Policy: string): Promise<void> {
      await client.send(new PutBucketPolicyCommand({ Bucket, Policy }))
    },

    async getPolicy(): Promise<string | undefined> {
      return (await client.send(new GetBucketPolicyCommand({ Bucket }))).Policy
    },
  }
}

export type Bucket = ReturnType<typeof openBucket>

/** Reads as an installed copy would. The query keeps an edge cache from giving an older answer. */
export async function readPublicly(url: string) {
  const response = await fetch(`${url}?t=${Date.now()}`).catch((error: Error) => {
    // Its own message is "fetch failed", whether the name, the certificate or the socket is at fault.
    const reason = errorCode(error.cause) ?? errorMessage(error.cause ?? error)
    throw new Error(`${url} cannot be reached (${reason})`)
  })
  return { ok: response.ok, status: response.status, body: await response.text() }
}
