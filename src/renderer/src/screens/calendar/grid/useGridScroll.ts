import { useEffectEvent, useLayoutEffect, useRef } from 'react'
import { minutesToPx } from './geometry.ts'

const MORNING_HOUR = 8

interface ScrollTargets {
  /** Changes with the week. */
  weekKey: number
  /** Only while today is in the week. */
  currentHour?: number
  /** Where the highlighted block starts, once it is on the grid. */
  highlightMin?: number
}

/** Puts the minute at the top. In a narrow window the day may lie beyond the edge, and comes in. */
function reveal(grid: HTMLElement | null, daySelector: string, minute: number): void {
  if (!grid) return
  const day = grid.querySelector<HTMLElement>(daySelector)
  grid.scrollLeft = day ? day.offsetLeft + day.offsetWidth - grid.clientWidth : 0
  grid.scrollTop = minutesToPx(Math.max(0, minute))
}

/** Opens each week an hour above what matters in it, and then leaves the scrolling to the user. */
export function useGridScroll({ weekKey, currentHour, highlightMin }: ScrollTargets) {
  const grid = useRef<HTMLElement>(null)

  const openWeek = useEffectEvent(() => {
    const hour = currentHour === undefined ? MORNING_HOUR : currentHour - 1
    reveal(grid.current, '.cal-day.today', hour * 60)
  })
  useLayoutEffect(() => openWeek(), [weekKey])

  useLayoutEffect(() => {
    if (highlightMin === undefined) return
    reveal(grid.current, '.cal-day:has(.highlighted)', highlightMin - 60)
  }, [weekKey, highlightMin])

  // All-day events that arrive later would push the last hours out of a grid that is at its end.
  const lastEnd = useRef<number>(undefined)
  useLayoutEffect(() => {
    if (!grid.current) return
    const { scrollTop, scrollHeight, clientHeight } = grid.current
    const end = scrollHeight - clientHeight
    // A grid that had nothing to scroll was at its start.
    if (lastEnd.current && scrollTop === lastEnd.current) grid.current.scrollTop = end
    lastEnd.current = end
  })

  return grid
}
