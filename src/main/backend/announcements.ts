/*
 * Fetches the announcement feed, records dismissals and loads campaign images. The feed and
 * dismissals are JSON requests, while an image goes through the bare transport and is accepted
 * only after its type, size and digest have been compared with its descriptor. A null user id
 * marks a guest, who gets the public feed and skips the token renewal.
 */
import { createHash } from 'node:crypto'
import {
  ANNOUNCEMENT_ASSET_MAX_BYTES,
  type AnnouncementAssetDescriptor,
  type AnnouncementFeed,
  announcementFeedSchema,
} from '@kelo/validation'
import { readAtMost } from '../util/readAtMost.ts'
import type { Authorization } from './authorization.ts'
import { assertEpoch, type Session } from './session.ts'
import { discard, parse, type Transport } from './transport.ts'

const ANNOUNCEMENT_TIMEOUT_MS = 15_000

/**
 * A function, because the clock starts when the signal is made. In `fetchImage` the renewal and
 * the download thus get 15 seconds each.
 */
const deadline = () => AbortSignal.timeout(ANNOUNCEMENT_TIMEOUT_MS)

interface AnnouncementDeps {
  transport: Transport
  session: Session
  authorization: Authorization
}

/** The account's feed, or the public one for a guest; always in version 2. */
export async function fetchFeed({
  transport,
  session,
  authorization,
}: AnnouncementDeps): Promise<AnnouncementFeed> {
  const options = { signal: deadline() }
  const feed =
    session.userId() === null
      ? transport.rawFetch('GET', '/announcements/public?schemaVersion=2', options).then(parse)
      : authorization.authed('GET', '/announcements/account?schemaVersion=2', options)
  return announcementFeedSchema.parse(await feed)
}

export async function sendDismissal(
  { authorization }: AnnouncementDeps,
  campaignId: string,
): Promise<void> {
  const options = { body: { campaignId }, signal: deadline() }
  await authorization.authed('POST', '/announcements/account/dismissals', options)
}

/** A campaign's image as a data URL, once its type, size and digest match the descriptor. */
export async function fetchImage(
  { transport, session, authorization }: AnnouncementDeps,
  asset: AnnouncementAssetDescriptor,
): Promise<string> {
  // Taken before the first await, so a change of account during the renewal or the download is
  // noticed.
  const epoch = session.epoch()
  if (session.userId() !== null) {
    // The image request has no refresh of its own, so an expired access token is renewed here.
    await authorization.authed('GET', '/me', { signal: deadline() })
    assertEpoch(epoch)
  }

  const path = `/announcements/assets/${encodeURIComponent(asset.id)}`
  // With `redirect: 'error'` a redirect rejects the request, so the token and the image stay with
  // this one address.
  const response = await transport.send('GET', path, {
    token: session.accessToken(),
    redirect: 'error',
    signal: deadline(),
  })
  const image = await readImage(response, asset)
  assertEpoch(epoch)

  const checksum = createHash('sha256').update(image).digest('hex')
  // The length is compared as well because `readImage` only sets an upper bound: a body cut short
  // gets this far.
  if (image.length !== asset.bytes || checksum !== asset.checksum) {
    throw new Error('Kelo: announcement image integrity failed')
  }
  return `data:${asset.mime};base64,${image.toString('base64')}`
}

async function readImage(response: Response, asset: AnnouncementAssetDescriptor): Promise<Buffer> {
  // `image/png; q=1` is compared as `image/png`.
  const mime = response.headers.get('content-type')?.split(';')[0]
  if (!response.ok || mime !== asset.mime || !response.body) {
    discard(response)
    throw new Error('Kelo: announcement image unavailable')
  }

  // A descriptor cannot raise the general maximum: if it states more than that, no body can pass
  // both this limit and the later length check.
  const limit = Math.min(asset.bytes, ANNOUNCEMENT_ASSET_MAX_BYTES)
  const image = await readAtMost(response.body, limit)
  if (!image) throw new Error('Kelo: announcement image exceeds limit')
  return image
}
