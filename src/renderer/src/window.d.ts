import type { PageObjects } from '../../shared/api/index.ts'
import type { HOST_GONE_EVENT, HostInfo } from '../../shared/browserHost/protocol.ts'

declare global {
  /** The web demo has none of the bridge's objects, and only the browser host has `keloHost`. */
  interface Window extends Partial<PageObjects> {
    keloHost?: HostInfo
  }

  interface WindowEventMap {
    [HOST_GONE_EVENT]: Event
  }
}
