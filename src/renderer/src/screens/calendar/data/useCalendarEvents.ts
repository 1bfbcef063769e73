import { useCallback, useEffect } from 'react'
import type { NativeCalendar } from '../../../../../shared/api/index.ts'
import { addDays } from '../../../../../shared/localDays.ts'
import { MINUTE_MS } from '../../../../../shared/time.ts'
import { onWindow, teardownOf } from '../../../lib/teardown.ts'
import type { WeekRange } from '../week/weekRange.ts'
import { useLiveCalendarList } from './useCalendarList.ts'

const REREAD_MS = 5 * MINUTE_MS

/** The week's events and a day more on each side, since all-day events are stored by UTC dates. */
export function useCalendarEvents(week: WeekRange) {
  const windowStartUtc = addDays(week.startLocal, -1).toISOString()
  const windowEndUtc = addDays(week.endLocal, 1).toISOString()
  const read = useCallback(
    async (calendar: NativeCalendar) =>
      (await calendar.listEvents({ windowStartUtc, windowEndUtc })).occurrences,
    [windowStartUtc, windowEndUtc],
  )
  const list = useLiveCalendarList('listEvents', read)

  // Each read also has the main process ask the servers again, once what it has is old.
  useEffect(() => {
    const timer = setInterval(list.refetch, REREAD_MS)
    return teardownOf(onWindow('focus', list.refetch), onWindow('online', list.refetch), () =>
      clearInterval(timer),
    )
  }, [list.refetch])
  return list
}
