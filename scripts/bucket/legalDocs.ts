import { LEGAL_ROOT } from './bucketLayout.ts'

/** The website keeps a list of its own, and builds the same keys from it. */
export const LEGAL_SLUGS = ['terms', 'privacy', 'offer', 'consent', 'cookies'] as const
export type LegalSlug = (typeof LEGAL_SLUGS)[number]

/** The documents that users agree to, with their entries in the cloud service's table of versions. */
const VERSION_KEYS: Partial<Record<LegalSlug, string>> = { terms: 'tos', consent: 'pdn_consent' }

export function isLegalSlug(text: string): text is LegalSlug {
  return LEGAL_SLUGS.some((slug) => slug === text)
}

export const legalKey = (slug: LegalSlug): string => `${LEGAL_ROOT}/${slug}.pdf`

export const isPdfPath = (file: string): boolean => file.toLowerCase().endsWith('.pdf')

export function versionBumpWarning(slug: LegalSlug, changed: boolean): string | undefined {
  const versionKey = VERSION_KEYS[slug]
  if (!changed || !versionKey) return undefined
  return `content for "${slug}" changed — bump LEGAL_DOCUMENT_VERSIONS["${versionKey}"] in the cloud service, then deploy it separately after waiting out the CDN cache TTL.`
}
