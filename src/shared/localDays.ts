// Days are counted by the calendar: one with a daylight-saving change does not last 24 hours.

/** The local midnight `days` days after the date of `instant`. */
export function addDays(instant: Date, days: number): Date {
  return new Date(instant.getFullYear(), instant.getMonth(), instant.getDate() + days)
}

export function startOfWeekMonday(instant: Date): Date {
  return addDays(instant, -((instant.getDay() + 6) % 7))
}
