import { randomUUID } from 'node:crypto'
import {
  ANALYTICS_ENVELOPE_VERSION,
  type AnalyticsContextInput,
  type AnalyticsEnvelope,
  analyticsClientEventSchema,
} from '@kelo/validation'
import { createGeneration } from '../../shared/generation.ts'
import { MINUTE_MS } from '../../shared/time.ts'
import { type Batch, createEventQueue } from './eventQueue.ts'

const ANALYTICS_FLUSH_AT = 20
const ANALYTICS_FLUSH_INTERVAL_MS = 10_000
const ANALYTICS_MAX_BACKOFF_MS = 5 * MINUTE_MS
const ANALYTICS_SESSION_IDLE_MS = 30 * MINUTE_MS

/** Delivered, refused for good, or worth another try. */
export type AnalyticsSendResult = 'ok' | 'drop' | 'retry'

export interface AnalyticsDeps {
  send: (body: AnalyticsEnvelope, token: string | null) => Promise<AnalyticsSendResult>
  getToken: () => string | null
  /** Asked for each batch. Without a context the batch is dropped. */
  getContext: () => AnalyticsContextInput | null
  settings: {
    /** Read once; later changes come through `setEnabled`. */
    isEnabled: () => boolean
    getInstallId: () => string | undefined
    setInstallId: (id: string) => void
  }
  now?: () => number
}

/**
 * Queues usage events and sends them in batches, best effort. Only events of the catalog get in, so
 * none holds content. An event goes with the token of the sign-in that it was tracked in, or with
 * none. No method throws, and no timer keeps the process alive.
 */
export class AnalyticsClient {
  readonly #deps: AnalyticsDeps
  readonly #now: () => number
  readonly #queue
  readonly #signIns = createGeneration()
  readonly #switchOffs = createGeneration()
  #enabled: boolean
  #installId: string | undefined
  #sessionId = randomUUID()
  #lastEventAt: number | null = null
  #inFlight = false
  #backoffLevel = 0
  #timer: NodeJS.Timeout | undefined

  constructor(deps: AnalyticsDeps) {
    this.#deps = deps
    this.#now = deps.now ?? (() => Date.now())
    this.#queue = createEventQueue(this.#now)
    this.#enabled = deps.settings.isEnabled()
  }

  track(name: string, params?: unknown): void {
    if (!this.#enabled) return
    const now = this.#now()
    if (now - (this.#lastEventAt ?? now) >= ANALYTICS_SESSION_IDLE_MS) this.rotateSession()

    const event = analyticsClientEventSchema.safeParse({
      id: randomUUID(),
      sessionId: this.#sessionId,
      clientTs: new Date(now).toISOString(),
      name,
      ...(params !== undefined && { params }),
    })
    if (!event.success) {
      // Neither name nor parameters are logged: outside the catalog they could be anything.
      console.warn('Kelo: analytics event rejected by the catalog, dropped')
      return
    }

    this.#installId ??= this.#ensureInstallId()
    this.#lastEventAt = now
    this.#queue.add(event.data)
    this.#planNextSend()
  }

  /** Switching off also forgets everything that has not been delivered. Persists nothing. */
  setEnabled(enabled: boolean): void {
    this.#enabled = enabled
    if (enabled) return
    this.#switchOffs.next()
    this.#queue.clear()
    this.#backoffLevel = 0
    this.#cancelTimer()
  }

  rotateSession(): void {
    this.#sessionId = randomUUID()
    this.#lastEventAt = null
  }

  /** Sends the events of the sign-in that is about to end, while its token can still be had. */
  beforeAuthChange(): void {
    const token = this.#deps.getToken()
    this.#signIns.next()
    this.rotateSession()
    for (const batch of this.#queue.takeAll({ anon: false })) void this.#handOff(batch, token)
  }

  /** Sends one batch now, unless one is on its way. */
  async flush(): Promise<void> {
    if (this.#inFlight) return
    this.#cancelTimer()
    const batch = this.#queue.takeBatch()
    if (!batch) return

    const isSameSignIn = this.#signIns.current()
    const isStillWanted = this.#switchOffs.current()
    this.#inFlight = true
    const result = await this.#sendBatch(batch, this.#deps.getToken())
    this.#inFlight = false

    if (result === 'retry' && isStillWanted()) {
      this.#queue.putBack({ ...batch, anon: batch.anon || !isSameSignIn() })
      this.#backoffLevel += 1
      this.#cancelTimer()
      this.#ensureTimer(retryDelay(this.#backoffLevel))
    } else {
      this.#backoffLevel = 0
      this.#planNextSend()
    }
  }

  hasPending(): boolean {
    return this.#queue.size() > 0
  }

  /** The last send. Every request has been started by the time this returns its promise. */
  async shutdown(timeoutMs: number): Promise<void> {
    this.#cancelTimer()
    const token = this.#deps.getToken()
    const sends = [true, false]
      .flatMap((anon) => this.#queue.takeAll({ anon }))
      .map((batch) => this.#sendBatch(batch, token))

    const deadline = Promise.withResolvers<void>()
    const timer = setTimeout(deadline.resolve, timeoutMs).unref()
    await Promise.race([Promise.all(sends), deadline.promise])
    clearTimeout(timer)
  }

  async #handOff(batch: Batch, token: string | null): Promise<void> {
    const isStillWanted = this.#switchOffs.current()
    const result = await this.#sendBatch(batch, token)
    if (result !== 'retry' || !isStillWanted()) return
    this.#queue.putBack({ ...batch, anon: true })
    this.#ensureTimer(retryDelay(this.#backoffLevel))
  }

  async #sendBatch({ events, anon }: Batch, token: string | null): Promise<AnalyticsSendResult> {
    try {
      const context = this.#deps.getContext()
      if (!context || !this.#installId) return 'drop'
      const envelope: AnalyticsEnvelope = {
        v: ANALYTICS_ENVELOPE_VERSION,
        installId: this.#installId,
        sentAt: new Date(this.#now()).toISOString(),
        context,
        events,
      }
      return await this.#deps.send(envelope, anon ? null : token)
    } catch {
      // The service drops repeats by their id, so trying again is always safe.
      return 'retry'
    }
  }

  #planNextSend(): void {
    const mayHurry = !this.#inFlight && this.#backoffLevel === 0
    if (mayHurry && this.#queue.size() >= ANALYTICS_FLUSH_AT) void this.flush()
    else if (this.hasPending()) this.#ensureTimer(ANALYTICS_FLUSH_INTERVAL_MS)
  }

  /** A running timer is left alone, so that a trickle of events cannot put the send off for ever. */
  #ensureTimer(delay: number): void {
    this.#timer ??= setTimeout(() => {
      this.#timer = undefined
      void this.flush()
    }, delay).unref()
  }

  #cancelTimer(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
  }

  /** Random, so that it says nothing about the machine or the account. */
  #ensureInstallId(): string {
    const stored = this.#deps.settings.getInstallId()
    if (stored) return stored
    const id = randomUUID()
    try {
      this.#deps.settings.setInstallId(id)
    } catch (error) {
      // It still serves for this run.
      console.error('Kelo: could not persist the analytics install id', error)
    }
    return id
  }
}

function retryDelay(backoffLevel: number): number {
  const doublings = Math.max(backoffLevel - 1, 0)
  return Math.min(ANALYTICS_FLUSH_INTERVAL_MS * 2 ** doublings, ANALYTICS_MAX_BACKOFF_MS)
}
