import type { CalendarConnectionSummary } from '@kelo/validation'
import { useEffect } from 'react'
import { jsonStrings } from '../../../../../shared/json.ts'
import { readStored, writeStored } from '../../../lib/browser/storage.ts'
import { createStore } from '../../../lib/store.ts'
import { useSelection } from '../../../lib/useSelection.ts'

const HIDDEN_CALENDARS_KEY = 'kelo.calendar.hidden'

function readHidden(): ReadonlySet<string> {
  return new Set(jsonStrings(readStored(HIDDEN_CALENDARS_KEY)))
}

// It outlives the screen, so a choice lasts even where it cannot be stored.
const store = createStore({ hidden: readHidden() })

function write(ids: string[]): void {
  writeStored(HIDDEN_CALENDARS_KEY, JSON.stringify(ids))
  store.set({ hidden: new Set(ids) })
}

function toggle(connectionId: string): void {
  const ids = new Set(store.get().hidden)
  if (!ids.delete(connectionId)) ids.add(connectionId)
  write([...ids])
}

/**
 * The calendars that the user has taken off the grid. Those missing from `known` are forgotten, so
 * pass it only when the list is complete and current.
 */
export function useHiddenCalendars(known?: readonly CalendarConnectionSummary[]) {
  useEffect(() => {
    if (!known) return
    const { hidden } = store.get()
    const kept = [...hidden].filter((id) => known.some(({ connectionId }) => connectionId === id))
    if (kept.length < hidden.size) write(kept)
  }, [known])

  return { hidden: useSelection(store, (state) => state.hidden), toggle }
}
