import { z } from 'zod'
import { isoDateTime, uuid } from '../fields.ts'
import { trimmedText } from '../text.ts'
import { safeUrl } from './links.ts'

export const ANNOUNCEMENT_MAX_ASSETS = 5
const STRIP_BODY_MAX = 280

const actionBase = { label: trimmedText(1, 80), fallbackUrl: safeUrl.optional() }

export const announcementActionSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.enum(['library', 'search', 'settings-account']), ...actionBase }),
  z.strictObject({ kind: z.literal('https'), url: safeUrl, ...actionBase }),
])
export type AnnouncementAction = z.output<typeof announcementActionSchema>

// Plain text, never to be shown as markup.
const localizedText = z.strictObject({ title: trimmedText(1, 120), body: trimmedText(1, 2000) })
const localizedTextV2 = localizedText.extend({ eyebrow: trimmedText(1, 60).optional() })

const contentBase = z.strictObject({
  format: z.enum(['strip', 'card']),
  locales: z.strictObject({ ru: localizedText, en: localizedText.optional() }),
  assetIds: z.array(uuid).max(ANNOUNCEMENT_MAX_ASSETS),
  audience: z.strictObject({ kind: z.enum(['all', 'guests', 'signed-in']) }),
  /** Inclusive; null means at once. */
  startsAt: isoDateTime.nullable(),
  /** Exclusive; null means no end. */
  endsAt: isoDateTime.nullable(),
  priority: z.int().min(0).max(100),
  action: announcementActionSchema.nullable(),
})

function refineContent(content: z.output<typeof contentBase>, context: z.RefinementCtx): void {
  // Zod runs a refinement even after a field has failed a length check.
  if (context.issues.length > 0) return

  const { format, locales, assetIds, startsAt, endsAt } = content
  const report = (message: string, ...path: string[]) =>
    context.addIssue({ code: 'custom', message, path })

  if (startsAt && endsAt && Date.parse(endsAt) <= Date.parse(startsAt)) {
    report('End must follow start', 'endsAt')
  }
  if (new Set(assetIds).size < assetIds.length) report('Duplicate assets', 'assetIds')

  const longestBody = Math.max(locales.ru.body.length, locales.en?.body.length ?? 0)
  if (format === 'strip' && (assetIds.length > 0 || longestBody > STRIP_BODY_MAX)) {
    report('Strip requires short text without media')
  }
}

export const announcementContentV1Schema = contentBase.superRefine(refineContent)

export const announcementContentSchema = contentBase
  .extend({ locales: z.strictObject({ ru: localizedTextV2, en: localizedTextV2.optional() }) })
  .superRefine(refineContent)
export type AnnouncementContent = z.output<typeof announcementContentSchema>
