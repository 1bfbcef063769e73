import type { KeloBridge } from '../kelo.ts'
import type { AppStore } from './appStore.ts'
import type { Track } from './track.ts'

/** What most state modules work with. Each picks what it needs, and adds its neighbours. */
export interface ModuleDeps {
  store: AppStore
  kelo: KeloBridge
  track: Track
}
