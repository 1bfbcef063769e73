import { useCallback, useEffect, useState } from 'react'
import type { AppState } from '../../state/appState.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { canGoNext, canGoPrev, clampWeek, navigableWeeks, stepWeek } from './week/navigableWeeks.ts'
import { type WeekRange, weekRange } from './week/weekRange.ts'

interface Shown {
  week: WeekRange
  /** The meeting that the user came to see, although the recordings are hidden. */
  soughtId?: string
  /** That meeting, until its highlight ends. */
  highlightId?: string
}

function shownFor(request: AppState['calendarNav']): Shown {
  const today = new Date()
  const target = request ? clampWeek(new Date(request.dateIso), navigableWeeks(today)) : today
  const soughtId = request?.highlightMeetingId
  return { week: weekRange(target), soughtId, highlightId: soughtId }
}

/** The shown week. It moves by the arrows and by "open in calendar", and never by itself. */
export function useWeekNavigation(now: Date) {
  const { clearCalendarNav } = useAppActions()
  const request = useAppState((state) => state.calendarNav)
  // A request that is already waiting decides the first week, so that no other is drawn before it.
  const [shown, setShown] = useState(() => shownFor(request))

  useEffect(() => {
    if (!request) return
    setShown(shownFor(request))
    clearCalendarNav()
  }, [request, clearCalendarNav])

  const showsAll = useAppState((state) => state.showMyRecordings)
  if (showsAll && shown.soughtId) setShown({ ...shown, soughtId: undefined })

  const range = navigableWeeks(now)
  const monday = shown.week.startLocal
  // In another time zone, the same dates begin at other instants.
  const mondayHere = new Date(`${shown.week.dayKeys[0]}T00:00`)
  if (mondayHere.getTime() !== monday.getTime()) {
    setShown({ ...shown, week: weekRange(mondayHere) })
  }

  return {
    ...shown,
    canPrev: canGoPrev(monday, range),
    canNext: canGoNext(monday, range),
    step: (weeks: number) => setShown({ week: weekRange(stepWeek(monday, weeks, range)) }),
    endHighlight: useCallback(() => setShown(({ week, soughtId }) => ({ week, soughtId })), []),
  }
}
