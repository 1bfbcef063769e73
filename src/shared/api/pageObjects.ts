import type { SetTitleBarThemeRequest } from '@kelo/validation'
import type { Subscribe } from '../listeners.ts'
import type { Locale } from '../locale.ts'
import type { AccountBridge } from './account.ts'
import type { AnnouncementRendererBridge } from './announcements.ts'
import type { NativeCalendar } from './calendar.ts'
import type { CaptureBridge } from './capture.ts'
import type { KeloApi } from './keloApi.ts'
import type { ShareBridge } from './share.ts'
import type { UpdaterBridge } from './updater.ts'

/** The objects that the bridge puts on the page's global scope: its only way to the main process. */
export interface PageObjects {
  kelo: KeloApi
  /** The page's own clipboard depends on origin and focus, so writes go through the main process. */
  keloClipboard: { writeText(text: string): Promise<boolean> }
  keloUpdater: UpdaterBridge
  keloCalendar: NativeCalendar
  keloShare: ShareBridge
  keloAccount: AccountBridge
  keloLocale: {
    setLocale(locale: Locale): Promise<void>
    /** The language for a first run. A plain value, since the catalogs load synchronously. */
    systemLocale?: string
  }
  keloWindow: {
    setTitleBarTheme(request: SetTitleBarThemeRequest): Promise<void>
    /**
     * The user closes the window or logs off. Kelo may be ended at any moment from then on, without
     * an unload of the page.
     */
    onLeaving: Subscribe
  }
  keloCapture: CaptureBridge
  keloAnnouncements: AnnouncementRendererBridge
}
