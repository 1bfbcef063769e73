import { useCallback, useState } from 'react'
import { type GridItem, itemKey, type OnSelect } from '../grid/gridItems.ts'
import type { WeekItems } from '../week/mergeLinkedMeetings.ts'
import type { WeekRange } from '../week/weekRange.ts'

export interface Selection {
  item: GridItem
  anchor: HTMLElement
}

function findItem({ events, recordings }: WeekItems, key: string): GridItem | undefined {
  const items: GridItem[] = [
    ...events.map((event) => ({ kind: 'event', event }) as const),
    ...recordings.map((recording) => ({ kind: 'recording', recording }) as const),
  ]
  return items.find((item) => itemKey(item) === key)
}

/**
 * The block whose popover is open. Its item is looked up anew each time, so the popover follows a
 * change of the link, and is gone for good once the item or the week is.
 */
export function useWeekSelection(week: WeekRange, items: WeekItems) {
  const [chosen, setChosen] = useState<{ key: string; anchor: HTMLElement; week: WeekRange }>()
  const item = chosen?.week === week ? findItem(items, chosen.key) : undefined
  if (chosen && !item) setChosen(undefined)

  const selection: Selection | undefined = chosen && item && { item, anchor: chosen.anchor }
  return {
    selection,
    select: useCallback<OnSelect>(
      (item, anchor) => setChosen({ key: itemKey(item), anchor, week }),
      [week],
    ),
    deselect: () => setChosen(undefined),
  }
}
