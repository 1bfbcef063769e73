import { z } from 'zod'
import { uuid } from '../fields.ts'
import { announcementIdSchema } from './feed.ts'
import { safeUrl } from './links.ts'

/** The token that the main process issued to the UI, which every later request passes back. */
export const announcementRendererGenerationSchema = uuid

const request = z.strictObject({ generation: announcementRendererGenerationSchema })

export const announcementReserveSchema = request.extend({
  /** The UI can show a card now. */
  ready: z.boolean(),
  /** Something in the UI is in the way. */
  blocked: z.boolean(),
})
export type AnnouncementReserveRequest = z.output<typeof announcementReserveSchema>

export const announcementRendererDismissSchema = request.extend({
  campaignId: announcementIdSchema,
})
export type AnnouncementDismissRequest = z.output<typeof announcementRendererDismissSchema>

export const announcementImageRequestSchema = request.extend({
  campaignId: announcementIdSchema,
  assetId: announcementIdSchema,
})
export type AnnouncementImageRequest = z.output<typeof announcementImageRequestSchema>

export const announcementExternalRequestSchema = request.extend({ url: safeUrl })
export type AnnouncementExternalRequest = z.output<typeof announcementExternalRequestSchema>
