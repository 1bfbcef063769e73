import { useEffect } from 'react'
import type { NativeCalendar } from '../../../../../shared/api/index.ts'
import { createListeners } from '../../../../../shared/listeners.ts'
import { useLiveCalendarList } from './useCalendarList.ts'

const mountedLists = createListeners()
const read = (calendar: NativeCalendar) => calendar.listConnections()

/** Shows a new calendar in every list at once; the push comes only after its first sync. */
export function notifyCalendarConnectionsChanged(): void {
  mountedLists.emit()
}

export function useCalendarConnections() {
  const list = useLiveCalendarList('listConnections', read)
  useEffect(() => mountedLists.add(list.refetch), [list.refetch])
  return list
}
