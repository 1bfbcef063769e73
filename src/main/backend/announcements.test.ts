/*
 * Checks the announcement feed, dismissals and images through the client, against a test service
 * that records its requests. The image tests share one small PNG: `publishImage` returns its
 * descriptor, and the service's answer either fits that descriptor or is spoiled by a fault set
 * for the next request. Assertions cover the result, and also which requests went out and with
 * which token.
 */
import { assert, expect, test } from 'vitest'
import type { FaultPicker } from '../../../test/support/backend/faults.ts'
import { ONE_PIXEL_PNG } from '../../../test/support/backend/service/announcements.ts'
import {
  signedInCloud,
  type TestCloud,
  testCloud,
} from '../../../test/support/backend/testCloud.ts'
import { ACCOUNT_CHANGED_MESSAGE } from './errors.ts'

const IMAGE = 'GET /announcements/assets/:id'
const png = Buffer.from(ONE_PIXEL_PNG.data)
const asPng = { 'content-type': 'image/png' }

function publishImage({ backend }: TestCloud) {
  const [asset] = backend.announcements.publish({ images: [ONE_PIXEL_PNG] }).assets
  assert(asset)
  return asset
}

test("reads the public feed for a guest, and the account's for a stored session", async () => {
  const { backend, client, launch, signIn, anna } = await testCloud()
  const forGuests = backend.announcements.publish({ audience: { kind: 'guests' } })
  const forMembers = backend.announcements.publish({
    audience: { kind: 'signed-in' },
    locales: { ru: { eyebrow: 'Обновление', title: 'Заголовок', body: 'Текст' } },
  })
  // The members' campaign is published too, so this also shows that a guest does not get it.
  expect((await client.getAnnouncements()).campaigns).toEqual([forGuests])

  await signIn(anna)
  await client.dismissAnnouncement(forMembers.campaignId)
  // `launch` gives a second client over the stored session, which has to reach the account's feed
  // and dismissals without a new sign-in.
  expect(await launch().getAnnouncements()).toMatchObject({
    campaigns: [forMembers],
    dismissedCampaignIds: [forMembers.campaignId],
  })
})

test("takes an older service's feed, and refuses one that it does not know", async () => {
  const { backend, client } = await testCloud()
  backend.announcements.newestSchemaVersion = 1
  const campaign = backend.announcements.publish()
  const feed = await client.getAnnouncements()
  // The service is held at version 1, yet the caller sees version 2: the schema lifts the older
  // feed.
  expect(feed).toMatchObject({ schemaVersion: 2, campaigns: [campaign] })

  backend.once('GET /announcements/public').answer(200, { ...feed, schemaVersion: 3 })
  await expect(client.getAnnouncements()).rejects.toThrow('schemaVersion')
})

test('gives an image as a data URL, to a guest and after a token has expired', async () => {
  const cloud = await testCloud()
  const { backend, client } = cloud
  const asset = publishImage(cloud)
  const dataUrl = `data:image/png;base64,${png.toString('base64')}`
  // The parameter after the semicolon must not count in the comparison with the descriptor's type.
  backend.once(IMAGE).answer(200, png, { 'content-type': 'image/png; q=1' })
  expect(await client.getAnnouncementImage(asset)).toBe(dataUrl)
  expect(backend.requests()).toMatchObject([{ route: IMAGE, token: undefined }])

  await cloud.signIn(cloud.anna)
  backend.expireAccessTokens()
  expect(await client.getAnnouncementImage(asset)).toBe(dataUrl)
  // Index 1 is the second image request, the first being the guest's. It must carry the renewed
  // token, not the expired one.
  expect(backend.requests(IMAGE)[1]?.token).toBe(client.currentAccessToken())
})

// Each case spoils one property, so that the intended check is the one that refuses. The 404 still
// carries the right bytes and type; `Buffer.concat` with a total of `png.length + 1` pads one zero
// byte; the reversed image keeps its length, so only the digest can tell. A short body stays under
// the limit and fails later, at the integrity check.
test.each<[string, (fault: FaultPicker) => unknown, string]>([
  ['missing', (fault) => fault.answer(404, png, asPng), 'image unavailable'],
  [
    'of another type',
    (fault) => fault.answer(200, png, { 'content-type': 'image/gif' }),
    'image unavailable',
  ],
  [
    'a byte too long',
    (fault) => fault.answer(200, Buffer.concat([png], png.length + 1), asPng),
    'image exceeds limit',
  ],
  ['endless', (fault) => fault.endless(), 'image exceeds limit'],
  ['a byte too short', (fault) => fault.deliver({ cutAt: png.length - 1 }), 'integrity failed'],
  ['altered', (fault) => fault.answer(200, png.toReversed(), asPng), 'integrity failed'],
  [
    'redirected',
    (fault) => fault.answer(302, undefined, { location: '/elsewhere' }),
    'fetch failed',
  ],
])('refuses an image that is %s', async (_, spoil, message) => {
  const cloud = await testCloud()
  const { backend, client } = cloud
  spoil(backend.once(IMAGE))
  await expect(client.getAnnouncementImage(publishImage(cloud))).rejects.toThrow(message)

  // A refused image is not asked for again, and the redirect is not followed.
  expect(backend.requests()).toHaveLength(1)
  // Waits for the connection to close; an endless answer left unread would otherwise hang on.
  await (await backend.waitForRequest(IMAGE)).closed
})

test('drops an image that arrives after a change of account', async () => {
  const cloud = await signedInCloud()
  const held = cloud.backend.once(IMAGE).hold()
  const image = cloud.client.getAnnouncementImage(publishImage(cloud))
  // The account must change while the request is under way, not before it is sent.
  await held.arrived
  await cloud.signIn(cloud.boris)
  held.release()
  await expect(image).rejects.toThrow(ACCOUNT_CHANGED_MESSAGE)
})
