import type {
  AnnouncementDismissRequest,
  AnnouncementExternalRequest,
  AnnouncementImageRequest,
  AnnouncementPublication,
  AnnouncementReserveRequest,
} from '@kelo/validation'
import type { Subscribe } from '../listeners.ts'

export interface AnnouncementSnapshot {
  /** Every later call passes this back, and is refused once it has gone stale. */
  generation: string
  /** The campaigns that may be shown now. */
  campaigns: AnnouncementPublication[]
  /** A native dialog is open, and nothing may be shown over it. */
  nativeBlocked: boolean
  /** When to refresh. */
  expiresInMs: number
}

export interface AnnouncementBridge {
  /** The picture as a data URL. */
  image(request: AnnouncementImageRequest): Promise<string>
  openExternal(request: AnnouncementExternalRequest): Promise<void>
  /** Starts a new generation, and gives back a reservation that was never reported shown. */
  initialize(): Promise<AnnouncementSnapshot>
  refresh(generation: string): Promise<AnnouncementSnapshot>
  /** The one card to show now, if any. Answer it with `shown` or `notShown`. */
  reserve(request: AnnouncementReserveRequest): Promise<AnnouncementPublication | null>
  shown(generation: string): Promise<void>
  notShown(generation: string): Promise<void>
  dismiss(request: AnnouncementDismissRequest): Promise<void>
  background(generation: string): Promise<void>
  foreground(generation: string): Promise<void>
}

export interface AnnouncementRendererBridge extends AnnouncementBridge {
  /** The context has changed: drop the generation and all that is shown, and start over. */
  onInvalidated: Subscribe
}
