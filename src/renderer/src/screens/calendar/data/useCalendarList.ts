import { useCallback, useEffect, useState } from 'react'
import type { NativeCalendar } from '../../../../../shared/api/index.ts'
import { createGeneration } from '../../../../../shared/generation.ts'
import { logFailure } from '../../../lib/errors/logFailure.ts'

type Read<Item> = (calendar: NativeCalendar) => Promise<Item[]>

export interface CalendarList<Item> {
  /** The latest answer. It stays while another is awaited, and after a failure. */
  items: Item[]
  loading: boolean
  failed: boolean
  refetch: () => void
}

interface ListState<Item> {
  items: Item[]
  failed: boolean
  /** The read whose outcome this is; none while a failed one is tried again. */
  settled?: Read<Item>
}

/** Reads a list at mount and whenever `read` changes. Only the newest read's answer counts. */
export function useCalendarList<Item>(operation: string, read: Read<Item>): CalendarList<Item> {
  const [reads] = useState(createGeneration)
  const [state, setState] = useState<ListState<Item>>({ items: [], failed: false })

  const refetch = useCallback(() => {
    const isCurrent = reads.next()
    const update = (change: Partial<ListState<Item>>) => {
      if (isCurrent()) setState((previous) => ({ ...previous, ...change }))
    }
    // The web demo has no calendars.
    if (!window.keloCalendar) return update({ settled: read })

    // A list that is there is brought up to date unnoticed.
    setState((last) => (last.failed ? { ...last, settled: undefined } : last))
    read(window.keloCalendar).then(
      (items) => update({ items, failed: false, settled: read }),
      (error) => {
        logFailure(operation)(error)
        update({ failed: true, settled: read })
      },
    )
  }, [operation, read, reads])

  useEffect(refetch, [refetch])

  return { items: state.items, failed: state.failed, loading: state.settled !== read, refetch }
}

/** Also reads the list again whenever the main process reports that a calendar has changed. */
export function useLiveCalendarList<Item>(operation: string, read: Read<Item>): CalendarList<Item> {
  const list = useCalendarList(operation, read)
  useEffect(() => window.keloCalendar?.onEventsUpdated(list.refetch), [list.refetch])
  return list
}
