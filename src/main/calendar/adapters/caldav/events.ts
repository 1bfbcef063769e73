/*
 * Fetches the calendar data of the discovered calendars and parses it into events. Caps on
 * calendars, bytes and blocks bound the work, and reaching one is reported as `truncated` instead
 * of passing for a complete list.
 */
import { parseICalendarText } from '../../ical/parse.ts'
import type { SafeResponse } from '../../net/exchange.ts'
import { CalendarSyncError } from '../syncError.ts'
import { type DavClient, failIfTroubled, MULTI_STATUS } from './requests.ts'
import { extractTagContents } from './xmlScanner.ts'

const MAX_COLLECTIONS = 20
const MAX_CALENDAR_DATA_BLOCKS = 2000
const MAX_TOTAL_BYTES = 25 * 1024 * 1024
const REPORT_CONCURRENCY = 4

/** The raw events of an account's calendars, and whether a cap left any out. */
export async function fetchEvents(dav: DavClient, calendars: URL[]) {
  const { answers, isOverBudget } = await queryEach(dav, calendars.slice(0, MAX_COLLECTIONS))
  // Happens when no answer fits the budget; an empty list would look like an account without
  // events.
  if (isOverBudget && answers.length === 0) throw new CalendarSyncError('too_large')

  const blocksByAnswer = answers
    .filter(({ status }) => status === MULTI_STATUS)
    .map(({ body }) => extractTagContents(body, 'calendar-data', MAX_CALENDAR_DATA_BLOCKS))
  return {
    events: blocksByAnswer.flat().flatMap(parseICalendarText),
    truncated:
      isOverBudget ||
      calendars.length > MAX_COLLECTIONS ||
      blocksByAnswer.some((blocks) => blocks.length === MAX_CALENDAR_DATA_BLOCKS),
  }
}

/** Asks a few calendars at a time, until all have answered or the answers outgrow the budget. */
async function queryEach(dav: DavClient, calendars: URL[]) {
  const waiting = [...calendars]
  const answers: SafeResponse[] = []
  let totalBytes = 0
  let isOverBudget = false

  // The workers share the queue and the counters. No `await` lies between testing the total and
  // adding to it, so two answers cannot claim the same room.
  async function work(): Promise<void> {
    for (let url = waiting.shift(); url && !isOverBudget; url = waiting.shift()) {
      const answer = await dav.queryEvents(url)
      // Throwing here rejects the `Promise.all` below, so one troubled calendar fails the whole
      // fetch.
      failIfTroubled(answer)
      const size = Buffer.byteLength(answer.body)
      if (totalBytes + size > MAX_TOTAL_BYTES) {
        isOverBudget = true
      } else {
        totalBytes += size
        answers.push(answer)
      }
    }
  }

  await Promise.all(Array.from({ length: REPORT_CONCURRENCY }, work))
  return { answers, isOverBudget }
}
