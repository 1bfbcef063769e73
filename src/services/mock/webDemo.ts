/*
 * Assembles the demo's two bridge objects from groups of operations that share state. One session
 * object serves both, so a logout through `api` also ends the session that `account` reports.
 */
import type { AccountBridge, KeloApi } from '../../shared/api/index.ts'
import { accountOperations, createMockAccountBridge, type MockSession } from './api/account.ts'
import { agentOperations } from './api/agent.ts'
import { deviceOperations } from './api/device.ts'
import { IGNORED_OPERATIONS } from './api/ignored.ts'
import { meetingOperations, projectOperations } from './api/library.ts'
import { recordingOperations } from './api/recording.ts'
import { MockMeetingStore } from './meetingStore.ts'

function createMockKeloApi(session: MockSession): KeloApi {
  // Meetings, projects and recordings need the same store, or a new recording would be absent from
  // the list.
  const store = new MockMeetingStore()
  // If two groups had an operation of the same name, the later spread would win.
  return {
    ...accountOperations(session),
    ...meetingOperations(store),
    ...projectOperations(store),
    ...recordingOperations(store),
    ...agentOperations(),
    ...deviceOperations(),
    ...IGNORED_OPERATIONS,
  }
}

/** What stands in for the main process in a plain browser. It lasts until the page is reloaded. */
export function createWebDemo(): { api: KeloApi; account: AccountBridge } {
  const session = { signedOut: false }
  return { api: createMockKeloApi(session), account: createMockAccountBridge(session) }
}
