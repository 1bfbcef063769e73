import { z } from 'zod'
import { isoDateTime, uuid } from '../fields.ts'
import {
  ANNOUNCEMENT_MAX_ASSETS,
  announcementContentSchema,
  announcementContentV1Schema,
} from './content.ts'

export const ANNOUNCEMENT_ASSET_MAX_BYTES = 5 * 1024 * 1024
const MAX_CAMPAIGNS = 20

export const announcementIdSchema = uuid
const pixels = z.int().min(1).max(4096)

export const announcementAssetDescriptorSchema = z.strictObject({
  id: announcementIdSchema,
  /** The SHA-256 of the picture's bytes. */
  checksum: z.string().regex(/^[0-9a-f]{64}$/),
  mime: z.enum(['image/jpeg', 'image/png', 'image/webp']),
  bytes: z.int().min(1).max(ANNOUNCEMENT_ASSET_MAX_BYTES),
  width: pixels,
  height: pixels,
})
export type AnnouncementAssetDescriptor = z.output<typeof announcementAssetDescriptorSchema>

export const announcementPublicationSchema = z.strictObject({
  campaignId: announcementIdSchema,
  publishedRevision: z.int().positive(),
  content: announcementContentSchema,
  /** In the order in which a card shows them. */
  assets: z.array(announcementAssetDescriptorSchema).max(ANNOUNCEMENT_MAX_ASSETS),
})
export type AnnouncementPublication = z.output<typeof announcementPublicationSchema>

const publicationV1Schema = announcementPublicationSchema.extend({
  content: announcementContentV1Schema,
})

export const announcementFeedV2Schema = z.strictObject({
  schemaVersion: z.literal(2),
  serverNow: isoDateTime,
  /** Nothing of this feed may be shown from this moment on. */
  audienceValidUntil: isoDateTime.nullable(),
  /** In order of preference. */
  campaigns: z.array(announcementPublicationSchema).max(MAX_CAMPAIGNS),
  dismissedCampaignIds: z.array(announcementIdSchema).max(1000),
})
export type AnnouncementFeed = z.output<typeof announcementFeedV2Schema>

export const announcementFeedV1Schema = announcementFeedV2Schema.extend({
  schemaVersion: z.literal(1),
  campaigns: z.array(publicationV1Schema).max(MAX_CAMPAIGNS),
})

/** Reads either version, and gives version 2. */
export const announcementFeedSchema = z
  .discriminatedUnion('schemaVersion', [announcementFeedV1Schema, announcementFeedV2Schema])
  .transform((feed): AnnouncementFeed => ({ ...feed, schemaVersion: 2 }))

export const announcementFeedQuerySchema = z.strictObject({
  schemaVersion: z.enum(['1', '2']).optional(),
})
export const announcementDismissalSchema = z.strictObject({ campaignId: announcementIdSchema })
