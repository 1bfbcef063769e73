import type { AppStore } from '../../state/appStore.ts'
import type { AppActions } from '../../state/createApp.ts'
import type { AgentStore } from './agentState.ts'

/** What the agent's modules work with. Each picks what it needs, and adds its neighbours. */
export interface AgentDeps {
  store: AgentStore
  app: Pick<AppStore, 'get' | 'watch'>
  actions: AppActions
}
