/*
 * Checks that a failure to store one calendar's events leaves the other calendar's sync whole.
 * Connections go through the real code, while the fetch and the cache are fakes, so the one
 * failure is the error thrown on purpose.
 */
import { expect, test, vi } from 'vitest'
import { openTestStore } from '../../../test/support/archive/testStores.ts'
import { testProfile } from '../../../test/support/backend/testCloud.ts'
import { createConnectionStore } from './connections/connectionStore.ts'
import { createConnections } from './connections/connections.ts'
import { createSync } from './sync.ts'

test('syncs every connection, although the events of one cannot be stored', async () => {
  const store = createConnectionStore(testProfile())
  const connections = createConnections(openTestStore().rawDb(), store)
  for (const id of ['a', 'b']) {
    const secret = { transport: 'ics', connectionId: id, url: `https://example.com/${id}` } as const
    connections.connectCalendar(secret, { name: id, createdAt: id })
  }
  // Only the first call throws. The second falls through to the bare mock and returns undefined.
  const replaceWindow = vi.fn().mockImplementationOnce(() => {
    throw new Error('disk full')
  })

  await createSync({
    connections,
    cache: { replaceWindow, listLostLinks: () => [] },
    adapter: { listOccurrences: async () => ({ occurrences: [], truncated: false }) },
    onEventsStored: vi.fn(),
    push: vi.fn(),
    now: Date.now,
  }).syncAll()

  // For the first connection the throw comes before markSynced, so its time stays null.
  expect(connections.list().map(({ lastSyncedAt }) => lastSyncedAt !== null)).toEqual([false, true])
})
