import { expect, test, vi } from 'vitest'
import { openTestDb } from '../../../../test/support/archive/testStores.ts'
import { aMeeting, anOccurrence } from '../../../../test/support/builders.ts'
import { createEventCache, toWindow } from '../../calendar/eventCache.ts'
import { startEraser } from './eraser.ts'

test('a deletion is erased at once, edits seldom if that takes long, and a failure is tried again, later each time', () => {
  vi.useFakeTimers()
  const store = openTestDb()
  const exits: ((code: number) => void)[] = []
  const worker = { post: vi.fn(), onMessage: vi.fn(), kill: vi.fn() }
  const workers = { start: () => ({ ...worker, onExit: exits.push.bind(exits) }) }
  const { stop } = startEraser({ store, workers })
  const runsAfter = (seconds: number) => {
    vi.advanceTimersByTime(seconds * 1000)
    return exits.length
  }
  const end = (code: number) => {
    if (code === 0) store.rawDb().exec('DELETE FROM due_erasures')
    exits.at(-1)?.(code)
  }

  expect(runsAfter(3)).toBe(1)
  expect(worker.post).toHaveBeenCalledWith(store.rawDb().name)
  expect(runsAfter(100)).toBe(1)
  end(1)
  expect([runsAfter(59), runsAfter(1)]).toEqual([1, 2])
  end(0)
  store.add(aMeeting())
  expect(runsAfter(1000)).toBe(2)
  store.renameMeeting('m1', 'Итоги')
  expect([runsAfter(3), runsAfter(20)]).toEqual([3, 3])
  end(0)
  store.renameMeeting('m1', 'Снова')
  expect([runsAfter(500), runsAfter(110)]).toEqual([3, 4])
  end(0)
  store.deleteMeeting('m1')
  expect([runsAfter(3), runsAfter(1)]).toEqual([5, 5])
  end(0)
  store.add(aMeeting())
  store.renameMeeting('m1', 'Вскоре')
  expect(runsAfter(6)).toBe(6)
  stop()
  end(1)
  expect(vi.getTimerCount()).toBe(0)

  end(0)
  store.add(aMeeting())
  store.renameMeeting('m1', 'Перед выходом')
  const next = startEraser({ store, workers })
  expect(runsAfter(3)).toBe(7)

  store.deleteMeeting('m1')
  end(1)
  expect([runsAfter(59), runsAfter(1)]).toEqual([7, 8])
  end(1)
  expect([runsAfter(119), runsAfter(1)]).toEqual([8, 9])
  next.stop()
  vi.useRealTimers()
})

test('every replaced name is due to be erased', () => {
  const store = openTestDb()
  const db = store.rawDb()
  store.add(aMeeting({ project: 'Старый' }))
  const chat = store.createAgentConversation({ firstQuestion: 'Зарплата' })
  db.exec(`INSERT INTO calendar_connections
    (connection_id, transport, name, host, address_key, status, created_at)
    VALUES ('c', 'ics', 'Врач', '', '', '', '')`)
  store.dueWrites.addProject('Старый', 'vacate')
  const formerProject = store.dueWrites.projectEntry('Старый', 'vacate') ?? 0
  const changes = [
    () => store.updateAgentConversationTitle(chat.id, 'Чат'),
    () => store.renameProject('Старый', 'Новый'),
    () => store.folders.storeFolder('m1', 'новый/2026-09/m1'),
    () => store.dueWrites.strikeProject(formerProject),
    () => db.exec("UPDATE calendar_connections SET name = 'Личный'"),
  ]
  for (const change of changes) {
    db.exec('DELETE FROM due_erasures')
    change()
    expect(store.dueErasure(), String(change)).toBe('edit')
  }
})

test('an event is due to be erased once its calendar has dropped or changed it', () => {
  const store = openTestDb()
  const cache = createEventCache(store.rawDb())
  const [start, end] = ['2026-03-02T10:00Z', '2026-03-02T11:00Z']
  const window = toWindow({ start: Date.parse(start), end: Date.parse(end) })
  const event = anOccurrence(start, end)
  const attendees = [{ email: 'anna@example.com', responseStatus: 'accepted' as const }]
  const due = [[event], [event], [{ ...event, attendees }], [event], []].map((events) => {
    store.rawDb().exec('DELETE FROM due_erasures')
    cache.replaceWindow('c', window, events)
    return store.dueErasure()
  })
  expect(due).toEqual([undefined, undefined, 'edit', 'edit', 'edit'])
})
