/*
 * Takes in batches of usage events and keeps them in memory for a test to read. The envelope and
 * the events in it have separate schemas, so one malformed event is counted as rejected without
 * costing the others. No token is needed.
 */
import {
  type AnalyticsClientEvent,
  analyticsClientEventSchema,
  analyticsEnvelopeSchema,
} from '@kelo/validation'
import { bodyOf, type Handler, reply } from '../http.ts'
import type { Sessions } from './sessions.ts'

export type StoredEvent = AnalyticsClientEvent & {
  installId: string
  /** The e-mail address of the account whose valid token came with the event. */
  account: string | null
}

export function createAnalytics({ accountOf }: Sessions) {
  const stored = new Map<string, StoredEvent>()

  return {
    /** The usage events received, each once, in order of arrival. */
    events: () => [...stored.values()],

    routes: {
      'POST /analytics/events'(request) {
        const { installId, events } = bodyOf(request, analyticsEnvelopeSchema)
        const account = accountOf(request)?.email ?? null
        const accepted = events.flatMap(
          (item) => analyticsClientEventSchema.safeParse(item).data ?? [],
        )
        // The first event with an id wins. A repeat still counts as accepted: two copies and one
        // malformed item answer accepted 2, rejected 1, and store one event.
        for (const event of accepted) {
          if (!stored.has(event.id)) stored.set(event.id, { ...event, installId, account })
        }
        return reply(200, {
          accepted: accepted.length,
          rejected: events.length - accepted.length,
          authenticated: account !== null,
        })
      },
    } satisfies Record<string, Handler>,
  }
}
