import { z } from 'zod'
import { isoDateTime, uuid } from '../fields.ts'
import { ANALYTICS_EVENTS, type AnalyticsEventName } from './names.ts'
import { CLIENT_EVENT_PARAMS } from './params.ts'

export const ANALYTICS_ENVELOPE_VERSION = 1
export const ANALYTICS_ENVELOPE_MAX_EVENTS = 50

const eventBase = { id: uuid, sessionId: uuid, clientTs: isoDateTime }
const paramsByName: Partial<Record<AnalyticsEventName, z.ZodObject>> = CLIENT_EVENT_PARAMS

function eventVariant(name: AnalyticsEventName) {
  const bare = z.strictObject({ ...eventBase, name: z.literal(name) })
  const params = paramsByName[name]
  return params ? bare.extend({ params }) : bare
}

const [firstName, ...otherNames] = ANALYTICS_EVENTS

export const analyticsClientEventSchema = z.discriminatedUnion('name', [
  eventVariant(firstName),
  ...otherNames.map(eventVariant),
])
export type AnalyticsClientEvent = z.output<typeof analyticsClientEventSchema>

const boundedVersion = z.string().regex(/^[A-Za-z0-9.+-]{1,32}$/)

export const analyticsContextSchema = z.strictObject({
  appVersion: boundedVersion,
  os: z.enum(['darwin', 'win32', 'linux']),
  /** The product version, not the kernel's. */
  osVersion: boundedVersion,
  arch: z.enum(['arm64', 'x64']),
})
export type AnalyticsContextInput = z.output<typeof analyticsContextSchema>

export const analyticsEnvelopeSchema = z.strictObject({
  v: z.literal(ANALYTICS_ENVELOPE_VERSION),
  installId: uuid,
  sentAt: isoDateTime,
  context: analyticsContextSchema,
  // Each event is checked on its own, so that one bad event does not lose the others.
  events: z.array(z.unknown()).min(1).max(ANALYTICS_ENVELOPE_MAX_EVENTS),
})
export type AnalyticsEnvelope = z.output<typeof analyticsEnvelopeSchema>
