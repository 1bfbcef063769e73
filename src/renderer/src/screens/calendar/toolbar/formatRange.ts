/*
 * Builds the two parts of the toolbar's week label from the week's Monday.
 */
import { addDays } from '../../../../../shared/localDays.ts'
import { capitalized, monthLabel } from '../../../components/dateTime/monthGrid.ts'

/** Names the week: "Сентябрь 2026" and "14 - 20", with both months or years where it has two. */
export function formatRange(monday: Date, locale: string): { month: string; range: string } {
  const sunday = addDays(monday, 6)
  const lastMonth = monthLabel(sunday, locale)
  // The days are six apart, so equal months also mean equal years.
  if (monday.getMonth() === sunday.getMonth()) {
    return { month: lastMonth, range: `${monday.getDate()} - ${sunday.getDate()}` }
  }

  // The year is written once if shared: 28 September 2026 gives both months and one 2026, but 28
  // December 2026 needs 2026 and 2027.
  const firstMonth =
    monday.getFullYear() === sunday.getFullYear()
      ? capitalized(monday.toLocaleDateString(locale, { month: 'long' }))
      : monthLabel(monday, locale)
  const dayAndMonth = (day: Date) =>
    `${day.getDate()} ${day.toLocaleDateString(locale, { month: 'short' })}`
  return {
    month: `${firstMonth} - ${lastMonth}`,
    range: `${dayAndMonth(monday)} - ${dayAndMonth(sunday)}`,
  }
}
