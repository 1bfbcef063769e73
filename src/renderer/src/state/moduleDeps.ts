import type { KeloBridge } from '../kelo.ts'
import type { Track } from '../lib/track.ts'
import type { AppStore } from './appStore.ts'

/** What most state modules work with. Each picks what it needs, and adds its neighbours. */
export interface ModuleDeps {
  store: AppStore
  kelo: KeloBridge
  track: Track
}
