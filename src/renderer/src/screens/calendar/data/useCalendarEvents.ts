import { useCallback } from 'react'
import type { NativeCalendar } from '../../../../../shared/api/index.ts'
import { addDays } from '../../../../../shared/localDays.ts'
import type { WeekRange } from '../week/weekRange.ts'
import { useLiveCalendarList } from './useCalendarList.ts'

/** The week's events and a day more on each side, since all-day events are stored by UTC dates. */
export function useCalendarEvents(week: WeekRange) {
  const windowStartUtc = addDays(week.startLocal, -1).toISOString()
  const windowEndUtc = addDays(week.endLocal, 1).toISOString()
  const read = useCallback(
    async (calendar: NativeCalendar) =>
      (await calendar.listEvents({ windowStartUtc, windowEndUtc })).occurrences,
    [windowStartUtc, windowEndUtc],
  )
  return useLiveCalendarList('listEvents', read)
}
