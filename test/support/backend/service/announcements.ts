/*
 * Keeps published campaigns and their images in memory and serves them as a feed to guests or to a
 * signed-in account. A test changes that state through `control`, and the routes read it at each
 * request, so a change shows in the next answer. Dismissals are kept on the account instead, and
 * the feed lists them beside the campaigns without leaving any campaign out.
 */
import { createHash, randomUUID } from 'node:crypto'
import {
  type AnnouncementAssetDescriptor,
  type AnnouncementPublication,
  announcementDismissalSchema,
  announcementPublicationSchema,
} from '@kelo/validation'
import { aPublication } from '../../builders.ts'
import { type BackendRequest, bodyOf, type Handler, Refusal, reply } from '../http.ts'
import type { Account } from './accounts.ts'
import type { Sessions } from './sessions.ts'

type Content = AnnouncementPublication['content']

interface Image extends Pick<AnnouncementAssetDescriptor, 'mime' | 'width' | 'height'> {
  data: Uint8Array
}

interface Campaign extends Partial<Omit<Content, 'assetIds'>> {
  /** The id of a published campaign makes this its next revision. */
  campaignId?: string
  images?: Image[]
}

export const ONE_PIXEL_PNG: Image = {
  data: Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  ),
  mime: 'image/png',
  width: 1,
  height: 1,
}

export function createAnnouncements({ authenticate }: Sessions) {
  const published = new Map<string, AnnouncementPublication>()
  const images = new Map<string, Image>()

  function addImage(image: Image): AnnouncementAssetDescriptor {
    const { data, ...format } = image
    const id = randomUUID()
    images.set(id, image)
    const checksum = createHash('sha256').update(data).digest('hex')
    // Size and checksum come from the data itself, but the type and dimensions are the caller's
    // word and are not compared with it.
    return { id, checksum, bytes: data.length, ...format }
  }

  const control = {
    /** Set to 1 to answer like an older service, whatever the client asks for. */
    newestSchemaVersion: 2,
    /** The service's clock, which need not agree with the computer's. */
    now: () => Date.now(),

    /** Adds a campaign to the feed, which starts empty. By default it is a card for everyone. */
    publish({ campaignId = randomUUID(), images = [], ...content }: Campaign = {}) {
      const assets = images.map(addImage)
      // Parsing comes before the map is written, so content that the schema refuses throws and
      // leaves the earlier revision in the feed. The revision is counted from the entry in the
      // map: 1 at first, 2 for the same id again, and 1 once more after a withdrawal.
      const publication = announcementPublicationSchema.parse({
        ...aPublication({ ...content, assetIds: assets.map(({ id }) => id) }),
        campaignId,
        publishedRevision: (published.get(campaignId)?.publishedRevision ?? 0) + 1,
        assets,
      })
      published.set(campaignId, publication)
      return publication
    },

    withdraw: (campaignId: string) => void published.delete(campaignId),
    /** Its campaign goes on listing it. */
    removeImage: (assetId: string) => void images.delete(assetId),
  }

  function feed({ url }: BackendRequest, account?: Account) {
    const asked = new URLSearchParams(url.split('?')[1]).get('schemaVersion') ?? 1
    // The lower version wins: a client that asks for 2 gets 1 while `newestSchemaVersion` is 1.
    const schemaVersion = Math.min(Number(asked), control.newestSchemaVersion)
    // An audience of `all` passes both for guests and for accounts. The sort is stable, so equal
    // priorities stay in the order of first publication. `startsAt` and `endsAt` play no part
    // here, and campaigns outside their dates are sent too.
    const campaigns = [...published.values()]
      .filter(({ content }) => content.audience.kind !== (account ? 'guests' : 'signed-in'))
      .sort((a, b) => b.content.priority - a.content.priority)
    return reply(200, {
      schemaVersion,
      serverNow: new Date(control.now()).toISOString(),
      audienceValidUntil: null,
      campaigns: schemaVersion === 1 ? withoutEyebrows(campaigns) : campaigns,
      dismissedCampaignIds: [...(account?.dismissedCampaignIds ?? [])],
    })
  }

  return {
    control,
    routes: {
      'GET /announcements/public': (request) => feed(request),
      'GET /announcements/account': (request) => feed(request, authenticate(request)),

      'POST /announcements/account/dismissals'(request) {
        const account = authenticate(request)
        account.dismissedCampaignIds.add(bodyOf(request, announcementDismissalSchema).campaignId)
        return reply(204)
      },

      'GET /announcements/assets/:id'(request) {
        // A picture can be had without a token, but a token that is sent has to be good, or the
        // answer is 401.
        if (request.token) authenticate(request)
        const image = images.get(request.id)
        if (!image) throw new Refusal(404, 'asset_not_found')
        return reply(200, image.data, { 'content-type': image.mime })
      },
    } satisfies Record<string, Handler>,
  }
}

/** The eyebrow is all that version 2 added. */
function withoutEyebrows(campaigns: AnnouncementPublication[]): unknown {
  // The replacer drops the key at every depth. The round trip also makes a copy, so the stored
  // publications keep their eyebrows for requests of version 2.
  return JSON.parse(
    JSON.stringify(campaigns, (key, value) => (key === 'eyebrow' ? undefined : value)),
  )
}
