/*
 * Drives the eraser with fake timers while the archive stays a real file, whose bytes show what is
 * left. Advancing the clock runs the eraser's checks and steps synchronously, so no test has to
 * wait.
 */
import fs from 'node:fs'
import { expect, test, vi } from 'vitest'
import { openTestDb } from '../../../../test/support/archive/testStores.ts'
import { aMeeting } from '../../../../test/support/builders.ts'
import { DAY_MS, HOUR_MS } from '../../../shared/time.ts'
import { startEraser } from './eraser.ts'

function startWithArchive() {
  vi.useFakeTimers()
  const store = openTestDb()
  const db = store.rawDb()
  const eraser = startEraser(db)
  // Covers the first check after three seconds and the short steps of an erasure that is due by
  // then.
  vi.advanceTimersByTime(10_000)
  const isInFile = (text: string) =>
    ['', '-wal'].some((end) => fs.readFileSync(db.name + end).includes(text))
  return { store, db, eraser, isInFile }
}

test('a deletion is erased within seconds, and an edit with it or within a day', () => {
  const { store, isInFile } = startWithArchive()
  store.add(aMeeting({ title: 'Before an edit' }))
  store.add(aMeeting({ id: 'm2', title: 'Before a deletion' }))
  store.renameMeeting('m1', 'Before another edit')
  vi.advanceTimersByTime(HOUR_MS)
  expect(isInFile('Before an edit')).toBe(true)

  store.deleteMeeting('m2')
  vi.advanceTimersByTime(10_000)
  expect(['Before an edit', 'Before a deletion'].filter(isInFile)).toEqual([])

  store.renameMeeting('m1', 'Now')
  // The last erasure ended seconds before this point, so a full day from here exceeds the limit,
  // with time left for the next check.
  vi.advanceTimersByTime(DAY_MS)
  expect(['Before another edit', 'Now'].filter(isInFile)).toEqual(['Now'])
})

test('a deletion amid an erasure starts another, and a failure is tried again', () => {
  const { store, db, isInFile } = startWithArchive()
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  store.add(aMeeting({ title: 'First' }))
  store.add(aMeeting({ id: 'm2', title: 'Second' }))
  store.deleteMeeting('m1')
  vi.advanceTimersToNextTimer()
  // The first step has already run. This deletion removes the `erased_at` record again, so the
  // running erasure cannot mark itself as finished, and the next check starts another.
  store.deleteMeeting('m2')
  vi.advanceTimersByTime(10_000)
  expect(['First', 'Second'].filter(isInFile)).toEqual([])

  store.add(aMeeting({ title: 'Third' }))
  store.deleteMeeting('m1')
  db.pragma('query_only = ON')
  vi.advanceTimersByTime(10_000)
  // After a failure the eraser rests for ten minutes, so ten seconds hold one attempt and the hour
  // below holds the retry.
  expect(logged).toHaveBeenCalledOnce()
  db.pragma('query_only = OFF')
  vi.advanceTimersByTime(HOUR_MS)
  expect(isInFile('Third')).toBe(false)
})

test('a quit erases at once', () => {
  const { store, eraser, isInFile } = startWithArchive()
  store.add(aMeeting({ title: 'Deleted' }))
  store.deleteMeeting('m1')
  eraser.stopAtQuit()
  expect(isInFile('Deleted')).toBe(false)
  expect(vi.getTimerCount()).toBe(0)
})
