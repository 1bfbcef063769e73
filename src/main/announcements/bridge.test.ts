/*
 * Drives the announcement bridge against a test backend, through a small page object that passes
 * along the generation it got last. The bridges of one test share a database, a data folder and a
 * mutable `world`, so `restart` acts as a new start of the application over the same files. A page
 * initializes before its other calls, and after a change of account it must do so again, because
 * its old generation is refused. What the backend recorded shows which requests were really made.
 */
import fs from 'node:fs'
import path from 'node:path'
import { PROD_WEB_BASE_URL } from '@kelo/shared-types'
import type { AnnouncementPublication, RecordingPhase } from '@kelo/validation'
import { describe, expect, test, vi } from 'vitest'
import { openTestDb } from '../../../test/support/archive/testStores.ts'
import { ONE_PIXEL_PNG } from '../../../test/support/backend/service/announcements.ts'
import { testCloud } from '../../../test/support/backend/testCloud.ts'
import { MINUTE_MS } from '../../shared/time.ts'
import { createAnnouncementBridge } from './bridge.ts'
import { AnnouncementStore } from './store.ts'

const PUBLIC_FEED = 'GET /announcements/public'
const ACCOUNT_FEED = 'GET /announcements/account'
const DISMISSALS = 'POST /announcements/account/dismissals'
const ASSETS = 'GET /announcements/assets/:id'
/**
 * The rejection that a call gets when its generation is no longer the current one.
 */
const RENDERER_CHANGED = 'Kelo: announcement renderer changed'

/**
 * Read through closures at each call, so a test changes a field and a running bridge sees it. The
 * clock counts milliseconds from zero and is not the clock of the backend; some tests tie the two
 * together through `announcements.now`.
 */
interface World {
  clock: number
  phase: RecordingPhase | undefined
  nativeDialog: boolean
}

async function setUp() {
  const cloud = await testCloud()
  const db = openTestDb().rawDb()
  const world: World = { clock: 0, phase: 'idle', nativeDialog: false }
  const openUrl = vi.fn(async (_url: string) => {})

  /** A new bridge over the same files, with a page that holds on to its latest generation. */
  function restart() {
    const { bridge, invalidate } = createAnnouncementBridge({
      db,
      backend: cloud.client,
      userDataDir: cloud.userDataDir,
      opener: { openUrl },
      isNativeDialogOpen: () => world.nativeDialog,
      recordingPhase: () => world.phase,
      clock: () => world.clock,
    })
    // Replaces the previous hook, so after a restart a sign-in invalidates only the newest bridge.
    cloud.onBeforeAuthChange.mockImplementation(invalidate)
    let generation = ''

    return {
      bridge,
      invalidate,
      generation: () => generation,
      async initialize() {
        const snapshot = await bridge.initialize()
        generation = snapshot.generation
        return snapshot.campaigns
      },
      refresh: async () => (await bridge.refresh(generation)).campaigns,
      // The defaults describe a page that is free to show a card, so a null must come from what
      // the test changed.
      reserve: (flags = {}) =>
        bridge.reserve({ generation, ready: true, blocked: false, ...flags }),
      dismiss: ({ campaignId }: AnnouncementPublication) =>
        bridge.dismiss({ generation, campaignId }),
      // Asks for the card's own first picture unless a test passes the id of another.
      image: ({ campaignId, assets }: AnnouncementPublication, assetId = assets[0]?.id ?? '') =>
        bridge.image({ generation, campaignId, assetId }),
      async stayAway(ms: number) {
        await bridge.background(generation)
        world.clock += ms
        await bridge.foreground(generation)
      },
    }
  }

  return {
    ...cloud,
    world,
    openUrl,
    restart,
    page: restart(),
    store: new AnnouncementStore(db),
    publish: cloud.backend.announcements.publish,
    mediaFolder: path.join(cloud.userDataDir, 'announcement-media'),
  }
}

describe('the feed', () => {
  test('is fetched once an hour, and runs by the clock of the service', async () => {
    const { page, backend, publish, world } = await setUp()
    // The service lives in 2001 while the bridge's clock starts at zero, so the right campaign
    // appears only if the bridge reckons in the time of the service.
    backend.announcements.now = () => Date.parse('2001-01-01T12:00:00Z') + world.clock
    const early = publish({ endsAt: '2001-01-01T12:10:00Z' })
    const late = publish({ startsAt: '2001-01-01T12:10:00Z' })

    // Two calls at once share one request and one answer. The answer expires after ten minutes,
    // when one campaign ends and the other begins.
    const [first, joined] = await Promise.all([page.bridge.initialize(), page.bridge.initialize()])
    expect(first).toMatchObject({ campaigns: [early], expiresInMs: 10 * MINUTE_MS })
    expect(joined).toEqual(first)

    world.clock = 60 * MINUTE_MS - 1
    // One millisecond short of the hour, the later campaign shows without a second request, so the
    // first feed already held it.
    expect(await page.initialize()).toEqual([late])
    expect(backend.requests(PUBLIC_FEED)).toHaveLength(1)

    world.clock += 1
    await page.refresh()
    expect(backend.requests(PUBLIC_FEED)).toHaveLength(2)

    // A step back of one millisecond makes the feed unusable: no card is given out, and the next
    // refresh fetches again.
    world.clock -= 1
    expect(await page.reserve(), 'a clock that ran backwards').toBeNull()
    expect(await page.refresh()).toEqual([late])
    expect(backend.requests(PUBLIC_FEED)).toHaveLength(3)
  })

  test('is stored, but never shown from the store', async () => {
    const { page, backend, publish, restart, store } = await setUp()
    const card = publish()
    await page.initialize()
    expect(store.readCache('guest')?.payload).toContain(card.campaignId)

    // The stored copy exists, yet a failed first fetch after a restart must reject and not fall
    // back on it. The next attempt fetches afresh.
    backend.once(PUBLIC_FEED).answer(503)
    const next = restart()
    await expect(next.initialize()).rejects.toThrow('HTTP 503')
    expect(await next.initialize()).toEqual([card])
  })

  test('is empty without a network, until that is back', async () => {
    const { page, backend, publish, world } = await setUp()
    const card = publish()
    expect(await page.initialize()).toEqual([card])

    world.clock = 60 * MINUTE_MS
    // A broken connection gives an empty list, whereas an HTTP error such as 503 rejects.
    backend.once(PUBLIC_FEED).reset()
    expect(await page.refresh()).toEqual([])
    expect(await page.refresh()).toEqual([card])
  })

  test('that a sign-in overtakes is dropped', async () => {
    const { page, backend, publish, signIn, anna, store } = await setUp()
    publish({ audience: { kind: 'guests' } })
    const hers = publish({ audience: { kind: 'signed-in' } })
    const held = backend.once(PUBLIC_FEED).hold()
    const asGuest = page.initialize()
    await held.arrived

    await signIn(anna)
    expect(await page.initialize()).toEqual([hers])
    held.release()

    // The overtaken call resolves with the feed of the new account, and the late guest answer is
    // not stored either.
    expect(await asGuest).toEqual([hers])
    expect(store.readCache('guest')).toBeUndefined()
  })
})

describe('a dismissal', () => {
  test('outlives a restart and belongs to whoever made it', async () => {
    const { page, backend, publish, restart, signIn, anna, boris, world } = await setUp()
    const [one, two, three] = [publish(), publish(), publish()]
    await page.initialize()
    // The feed is over an hour old by now, and the dismissal must still be accepted and kept.
    world.clock += 61 * MINUTE_MS
    await page.dismiss(one)
    const next = restart()
    expect(await next.initialize()).toEqual([two, three])

    // This one was dismissed on the account itself, so it is hidden after the sign-in. The guest's
    // dismissal of the first card does not carry over.
    anna.dismissedCampaignIds.add(three.campaignId)
    await signIn(anna)
    await expect(next.dismiss(two)).rejects.toThrow(RENDERER_CHANGED)
    expect(await next.initialize()).toEqual([one, two])
    await next.dismiss(two)

    await signIn(boris)
    expect(await next.initialize()).toEqual([one, two, three])
    // The dismissal made under the first account stays unsent while another is signed in. It goes
    // out when its owner returns.
    expect(backend.requests(DISMISSALS)).toEqual([])

    await signIn(anna)
    expect(await next.initialize()).toEqual([one])
    expect(backend.requests(DISMISSALS)).toMatchObject([{ body: { campaignId: two.campaignId } }])
  })

  test('is sent once, without a new feed, and an unknown one not at all', async () => {
    const { page, backend, publish, signIn, anna } = await setUp()
    const card = publish()
    await signIn(anna)
    await page.initialize()
    await page.dismiss(card)
    // Published after the feed was fetched, so the bridge does not know this campaign and sends
    // nothing for it.
    await page.dismiss(publish())

    // Neither the two simultaneous refreshes nor the later one may repeat the dismissal or fetch
    // the feed again.
    await Promise.all([page.refresh(), page.refresh()])
    await page.refresh()

    expect(backend.requests(DISMISSALS)).toHaveLength(1)
    expect(backend.requests(ACCOUNT_FEED)).toHaveLength(1)
  })

  test('is never sent in the name of the next account', async () => {
    const { page, backend, publish, signIn, anna, boris } = await setUp()
    const cards = [publish(), publish()]
    await signIn(anna)
    await page.initialize()
    for (const card of cards) await page.dismiss(card)
    const held = backend.once(DISMISSALS).hold()
    const refreshed = page.refresh()
    await held.arrived

    await signIn(boris)
    // A 404 settles a dismissal, as the table below shows, so the second would be next. Only the
    // change of account keeps it from going out under the new name.
    held.release(404)

    await expect(refreshed).rejects.toThrow(RENDERER_CHANGED)
    expect(backend.requests(DISMISSALS)).toHaveLength(1)
  })

  // With 400 and 404 the dismissal is not tried again; after the other statuses it is sent once
  // more later.
  test.each([
    [400, 'is given up'],
    [404, 'is given up'],
    [401, 'stays pending'],
    [408, 'stays pending'],
    [429, 'stays pending'],
    [500, 'stays pending'],
  ])('refused with %i %s', async (status, outcome) => {
    const { page, backend, publish, restart, signIn, anna } = await setUp()
    const [closed, other] = [publish(), publish()]
    await signIn(anna)
    await page.initialize()
    await page.dismiss(closed)

    const relent = backend.always(DISMISSALS).answer(status)
    const next = restart()
    if (outcome === 'is given up') expect(await next.initialize()).toEqual([other])
    else await expect(next.initialize()).rejects.toThrow(`HTTP ${status}`)
    // One feed request comes from the first page. The restarted bridge adds another only if the
    // dismissal is given up; a pending one stops it before the feed.
    expect(backend.requests(ACCOUNT_FEED)).toHaveLength(outcome === 'is given up' ? 2 : 1)

    relent()
    // The card stays hidden in both cases. The service learns of the dismissal only if it had
    // stayed pending.
    expect(await next.initialize()).toEqual([other])
    expect(anna.dismissedCampaignIds.has(closed.campaignId)).toBe(outcome === 'stays pending')
  })

  test('stays pending when it is the renewal of the tokens that is refused', async () => {
    const { page, backend, publish, signIn, anna } = await setUp()
    const closed = publish()
    await signIn(anna)
    await page.initialize()
    await page.dismiss(closed)

    backend.once(DISMISSALS).answer(401)
    // The 401 leads to a renewal of the tokens, and it is the renewal that gets the 403. That
    // refusal says nothing about the dismissal, so the next refresh must send it again.
    backend.once('POST /auth/refresh').answer(403)
    await expect(page.refresh()).rejects.toThrow('HTTP 403')
    await page.refresh()
    expect([...anna.dismissedCampaignIds]).toEqual([closed.campaignId])
  })
})

describe('the turn of a card', () => {
  test('is not taken while the user is busy, nor by a strip', async () => {
    const { page, publish, world } = await setUp()
    publish({ format: 'strip' })
    await page.initialize()
    expect(await page.reserve()).toBeNull()

    const card = publish()
    // The feed is still fresh and would not be fetched again; invalidating it lets the new card
    // in.
    page.invalidate()
    await page.initialize()
    expect(await page.reserve({ ready: false })).toBeNull()
    expect(await page.reserve({ blocked: true })).toBeNull()
    // An unknown phase blocks the card just like a running or paused recording.
    for (const phase of [undefined, 'recording', 'paused'] as const) {
      world.phase = phase
      expect(await page.reserve()).toBeNull()
    }

    // Processing does not block by itself: once the dialog closes, the card is given out in this
    // same phase.
    Object.assign(world, { phase: 'processing', nativeDialog: true })
    expect(await page.bridge.refresh(page.generation())).toMatchObject({ nativeBlocked: true })
    expect(await page.reserve()).toBeNull()
    world.nativeDialog = false
    expect(await page.reserve()).toEqual(card)
  })

  test('comes back when the card was never shown', async () => {
    const { page, publish, signIn, anna } = await setUp()
    const card = publish()
    await page.initialize()
    // The first call takes the turn, so the second gets nothing until the turn is given back.
    expect([await page.reserve(), await page.reserve()]).toEqual([card, null])

    await page.bridge.notShown(page.generation())
    expect(await page.reserve()).toEqual(card)

    // A new generation also frees a turn that was never reported as shown, and the old generation
    // can no longer report it.
    const earlier = page.generation()
    await page.initialize()
    expect(await page.reserve()).toEqual(card)
    await expect(page.bridge.shown(earlier)).rejects.toThrow(RENDERER_CHANGED)

    await signIn(anna)
    await page.initialize()
    expect(await page.reserve()).toEqual(card)
  })

  test('otherwise takes 30 minutes in the background in one stretch, across restarts', async () => {
    const { page, backend, publish, restart, world } = await setUp()
    backend.announcements.now = () => world.clock
    const card = publish()
    await page.initialize()
    await page.reserve()
    await page.bridge.shown(page.generation())
    // Once the card has been shown, `notShown` does not give the turn back.
    await page.bridge.notShown(page.generation())

    // The two absences add up to almost 50 minutes, but neither reaches 30 in one stretch.
    await page.stayAway(30 * MINUTE_MS - 1)
    await page.stayAway(20 * MINUTE_MS)
    await page.initialize()
    expect(await page.reserve()).toBeNull()

    // The absence continues over the restart: 20 minutes before it and 10 after make 30. Neither
    // initializing nor the second `background` call starts the count again.
    await page.bridge.background(page.generation())
    world.clock += 20 * MINUTE_MS
    const next = restart()
    await next.initialize()
    expect(await next.reserve()).toBeNull()
    await next.stayAway(10 * MINUTE_MS)
    expect(await next.reserve()).toEqual(card)
  })
})

describe('a picture', () => {
  test('is downloaded once, renewed by each use, and served for a candidate only', async () => {
    const { page, backend, publish, mediaFolder } = await setUp()
    const card = publish({ images: [ONE_PIXEL_PNG] })
    const other = publish({ images: [ONE_PIXEL_PNG] })
    await page.initialize()
    const downloaded = await page.image(card)
    const file = path.join(mediaFolder, fs.readdirSync(mediaFolder)[0] ?? '')
    // Sets the file's times to zero, so that a later modification time proves that the next use
    // renewed it.
    fs.utimesSync(file, 0, 0)

    expect(await page.image(card)).toBe(downloaded)
    expect(backend.requests(ASSETS)).toHaveLength(1)
    expect(fs.statSync(file).mtimeMs).toBeGreaterThan(0)

    // The picture belongs to another campaign in the same feed, so being in the feed is not
    // enough: it must belong to the card that is named.
    await expect(page.image(card, other.assets[0]?.id)).rejects.toThrow('asset not eligible')
    await page.dismiss(card)
    // After the dismissal the picture is refused, although it has been downloaded already.
    await expect(page.image(card)).rejects.toThrow('asset not eligible')
  })

  test('that arrives after a change of account is neither served nor kept', async () => {
    const { page, backend, publish, mediaFolder } = await setUp()
    const card = publish({ images: [ONE_PIXEL_PNG] })
    await page.initialize()
    const held = backend.once(ASSETS).hold()
    const image = page.image(card)
    await held.arrived

    page.invalidate()
    held.release()

    await expect(image).rejects.toThrow(RENDERER_CHANGED)
    // The folder does not even exist, so the late download was never written.
    expect(fs.existsSync(mediaFolder)).toBe(false)
  })
})

test('only an allowed link is opened', async () => {
  const { page, openUrl } = await setUp()
  await page.initialize()
  const open = (url: string) => page.bridge.openExternal({ generation: page.generation(), url })

  await expect(open('https://elsewhere.example/help')).rejects.toThrow('link refused')
  await open(`${PROD_WEB_BASE_URL}/help`)

  // A single call: the refused address did not reach the opener.
  expect(openUrl.mock.calls).toEqual([[`${PROD_WEB_BASE_URL}/help`]])
})
