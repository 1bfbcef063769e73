import { layoutWeek } from '../src/renderer/src/screens/calendar/week/layoutWeek.ts'
import { weekRange } from '../src/renderer/src/screens/calendar/week/weekRange.ts'
import { MINUTE_MS } from '../src/shared/time.ts'
import { type Benchmark, type Measurement, medianMs } from './harness.ts'

const BUDGET_MS = 50
const WEEK_MIN = 7 * 24 * 60
const week = weekRange(new Date('2026-09-16T12:00'))

/** Items of a quarter of an hour to three hours, scattered over the week in no order. */
function scattered(count: number) {
  return Array.from({ length: count }, (_, index) => {
    const startMs = week.startLocal.getTime() + ((index * 7919) % WEEK_MIN) * MINUTE_MS
    const endMs = startMs + (15 + (index % 12) * 15) * MINUTE_MS
    const [startUtc, endUtc] = [new Date(startMs).toISOString(), new Date(endMs).toISOString()]
    const id = String(index)
    return { id, eventId: id, title: id, approximate: false, startUtc, endUtc }
  })
}

async function measure(eventCount: number, recordingCount: number): Promise<Measurement> {
  const [events, recordings] = [scattered(eventCount), scattered(recordingCount)]
  return {
    name: `layoutWeek, ${eventCount} events and ${recordingCount} recordings`,
    unit: 'ms',
    value: await medianMs(() => layoutWeek(events, week.days, recordings)),
    baseline: { name: 'its budget', value: BUDGET_MS },
    expectedAtMost: 1,
  }
}

const benchmark: Benchmark = async () => [await measure(500, 0), await measure(400, 100)]

export default benchmark
