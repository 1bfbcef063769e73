import type { CalendarOccurrence } from '@kelo/validation'
import { useMemo } from 'react'
import { useAppState } from '../../state/useApp.ts'
import { layoutAllDay } from './week/layoutAllDay.ts'
import { layoutWeek } from './week/layoutWeek.ts'
import { mergeLinkedMeetings } from './week/mergeLinkedMeetings.ts'
import { recordingsToIntervals } from './week/recordingIntervals.ts'
import type { WeekRange } from './week/weekRange.ts'

/** What the week shows, and where. It does not depend on the time, so the minute tick skips it. */
export function useWeekLayout(
  week: WeekRange,
  occurrences: CalendarOccurrence[],
  hidden: ReadonlySet<string>,
  soughtId: string | undefined,
) {
  // The meeting that the user came to see shows, even if the others do not.
  const meetings = useAppState(({ showMyRecordings, meetings }) =>
    showMyRecordings ? meetings : meetings.filter(({ id }) => id === soughtId),
  )

  return useMemo(() => {
    const visible = occurrences.filter(({ connectionId }) => !hidden.has(connectionId))
    const recordings = recordingsToIntervals(meetings, week.startLocal, week.endLocal)
    const items = mergeLinkedMeetings(meetings, visible, recordings, hidden)
    const timedEvents = items.events.filter((event) => !event.isAllDay)
    const allDayEvents = visible.filter((event) => event.isAllDay)
    return {
      items,
      timed: layoutWeek(timedEvents, week.days, items.recordings),
      allDay: layoutAllDay(allDayEvents, week.dayKeys),
    }
  }, [week, occurrences, hidden, meetings])
}
