import type { AnalyticsClientEvent } from '@kelo/validation'
import { HOUR_MS } from '../../shared/time.ts'

const ANALYTICS_QUEUE_MAX = 1000
const ANALYTICS_BATCH_MAX = 50
const ANALYTICS_MAX_AGE_MS = HOUR_MS

/** Events that go out in one request. Those of an ended sign-in are `anon`: they get no token. */
export interface Batch {
  events: AnalyticsClientEvent[]
  anon: boolean
}

interface QueuedEvent {
  event: AnalyticsClientEvent
  anon: boolean
}

/** The events that wait to be sent, oldest first. The oldest give way when it is full. */
export function createEventQueue(now: () => number) {
  let queue: QueuedEvent[] = []

  function take(anon: boolean, limit: number): Batch {
    const taken = new Set(queue.filter((queued) => queued.anon === anon).slice(0, limit))
    queue = queue.filter((queued) => !taken.has(queued))
    return { events: [...taken].map(({ event }) => event), anon }
  }

  function dropExpired(): void {
    const oldest = now() - ANALYTICS_MAX_AGE_MS
    queue = queue.filter(({ event }) => Date.parse(event.clientTs) >= oldest)
  }

  return {
    size: () => queue.length,

    add(event: AnalyticsClientEvent): void {
      queue.push({ event, anon: false })
      if (queue.length > ANALYTICS_QUEUE_MAX) queue.shift()
    },

    putBack({ events, anon }: Batch): void {
      queue = [...events.map((event) => ({ event, anon })), ...queue].slice(-ANALYTICS_QUEUE_MAX)
    },

    /** The oldest event, with as many more of its kind as fit into a request. */
    takeBatch(): Batch | undefined {
      dropExpired()
      return queue[0] && take(queue[0].anon, ANALYTICS_BATCH_MAX)
    },

    /** Every event of one kind. */
    takeAll({ anon }: { anon: boolean }): Batch[] {
      dropExpired()
      const batches: Batch[] = []
      while (queue.some((queued) => queued.anon === anon)) {
        batches.push(take(anon, ANALYTICS_BATCH_MAX))
      }
      return batches
    },

    clear(): void {
      queue = []
    },
  }
}
