// The requests of the cloud service's campaign tools. The application sends none of them.

import { z } from 'zod'
import { uuid } from '../fields.ts'
import { announcementContentSchema } from './content.ts'

const version = z.int().positive()

export const announcementCreateSchema = z.strictObject({
  requestKey: uuid,
  content: announcementContentSchema,
})

export const announcementUpdateDraftSchema = z.strictObject({
  expectedDraftVersion: version,
  content: announcementContentSchema,
})

export const announcementPublishSchema = z.strictObject({
  expectedDraftVersion: version,
  /** Null until the campaign has been published once. */
  expectedPublishedRevision: version.nullable(),
})

export const announcementRevisionSchema = z.strictObject({ expectedPublishedRevision: version })

export const announcementListSchema = z.strictObject({
  cursor: uuid.optional(),
  status: z.enum(['draft', 'published', 'disabled']).optional(),
})
