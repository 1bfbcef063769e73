import type { AnnouncementFeed, AnnouncementPublication } from '@kelo/validation'
import { errorMessage } from '../../shared/errors.ts'
import { HttpError, TokenRefreshError } from '../backend/errors.ts'
import { runningCampaigns, staleAt, timeToNextEnd } from './schedule.ts'
import { type AnnouncementStore, GUEST_NAMESPACE } from './store.ts'

export interface AnnouncementTransport {
  feed(namespace: string): Promise<AnnouncementFeed>
  dismiss(namespace: string, campaignId: string): Promise<void>
}

/** Replaced whole at a switch, so that late answers land in a record that nobody reads. */
interface Context {
  namespace: string
  /** `arrivedAt` is a reading of the monotonic clock. */
  fetched?: { feed: AnnouncementFeed; arrivedAt: number }
  inFlight?: Promise<void>
}

const PASSING_REFUSALS = [401, 408, 429]

function isRefusedForGood(error: unknown): error is HttpError {
  if (!(error instanceof HttpError) || error instanceof TokenRefreshError) return false
  return error.status >= 400 && error.status < 500 && !PASSING_REFUSALS.includes(error.status)
}

/** Without a network or a service there is just no news. `fetch` has this one message for both. */
function withoutService(error: unknown): undefined {
  if (errorMessage(error) !== 'fetch failed') throw error
}

/**
 * Holds the feed of the current namespace, and decides what may be shown. Its time is the feed's
 * `serverNow` plus the monotonic time since then: the computer's own date plays no part.
 */
export class AnnouncementCoordinator {
  readonly #store: AnnouncementStore
  readonly #transport: AnnouncementTransport
  readonly #clock: () => number
  #context: Context = { namespace: GUEST_NAMESPACE }

  constructor(
    store: AnnouncementStore,
    transport: AnnouncementTransport,
    clock = () => performance.now(),
  ) {
    this.#store = store
    this.#transport = transport
    this.#clock = clock
  }

  switchContext(namespace: string): void {
    this.#context = { namespace }
  }

  /** Sends the pending dismissals, then fetches the feed unless it is fresh. Callers share a run. */
  refresh(): Promise<void> {
    const context = this.#context
    context.inFlight ??= this.#update(context).finally(() => {
      context.inFlight = undefined
    })
    return context.inFlight
  }

  candidates(): AnnouncementPublication[] {
    const present = this.#present()
    if (!present) return []
    return runningCampaigns(present.feed, present.now).filter(
      ({ campaignId }) => !this.#store.isDismissed(this.#context.namespace, campaignId),
    )
  }

  /** How long the present candidates stay valid. */
  remainingMs(): number {
    const present = this.#present()
    return present ? timeToNextEnd(present.feed, present.now) : 0
  }

  /** A stale feed counts too: its card may have opened just before the hour ran out. */
  dismiss(campaignId: string): void {
    const { namespace, fetched } = this.#context
    const isKnown = fetched?.feed.campaigns.some((campaign) => campaign.campaignId === campaignId)
    if (isKnown) this.#store.dismiss(namespace, campaignId)
  }

  reserveCard(blocked: boolean): AnnouncementPublication | null {
    if (blocked) return null
    const card = this.candidates().find(({ content }) => content.format === 'card')
    return card && this.#store.reserveDisplay() ? card : null
  }

  background(): void {
    const present = this.#present()
    if (present) this.#store.background(present.now)
  }

  foreground(): void {
    const present = this.#present()
    if (present) this.#store.foreground(present.now)
  }

  /** The feed and the service's time. There is none before a fetch, or if the clock ran backwards. */
  #present(): { feed: AnnouncementFeed; now: number } | null {
    if (!this.#context.fetched) return null
    const { feed, arrivedAt } = this.#context.fetched
    const elapsed = Math.floor(this.#clock() - arrivedAt)
    return elapsed < 0 ? null : { feed, now: Date.parse(feed.serverNow) + elapsed }
  }

  async #update(context: Context): Promise<void> {
    const present = this.#present()
    const isFresh = present !== null && present.now < staleAt(present.feed)
    await this.#syncDismissals(context)
    if (!isFresh && context === this.#context) await this.#fetch(context)
  }

  async #syncDismissals(context: Context): Promise<void> {
    for (const campaignId of this.#store.pending(context.namespace)) {
      try {
        await this.#transport.dismiss(context.namespace, campaignId)
      } catch (error) {
        if (!isRefusedForGood(error)) throw error
        // Left pending, it would fail every later refresh of this account. It stays hidden here.
        console.warn(`Kelo: the service refused a dismissal with status ${error.status}`)
      }
      // The next request would go out as another account.
      if (context !== this.#context) return
      this.#store.acknowledge(context.namespace, campaignId)
    }
  }

  async #fetch(context: Context): Promise<void> {
    const feed = await this.#transport.feed(context.namespace).catch(withoutService)
    if (context !== this.#context) return
    if (!feed) {
      context.fetched = undefined
      return
    }
    const serverNow = Date.parse(feed.serverNow)
    if (!Number.isFinite(serverNow)) throw new Error('Kelo: invalid announcement server time')

    context.fetched = { feed, arrivedAt: this.#clock() }
    this.#store.cache(context.namespace, JSON.stringify(feed), serverNow)
    this.#store.mergeDismissals(context.namespace, feed.dismissedCampaignIds)
  }
}
