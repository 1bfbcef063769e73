/*
 * Checks whether calendar texts of awkward shapes make the readers' time grow faster than the
 * input, and whether expanding many rules holds up the process. scaling builds 2.5 MiB and 10 MiB
 * from the same piece and compares the times, once per entry in the two input tables.
 * expansionPauseMs takes the longest pause instead, for 200 rules and for 20,000.
 */
import { extractTags } from '../src/main/calendar/adapters/caldav/xmlScanner.ts'
import { groupAndExpand } from '../src/main/calendar/ical/expand.ts'
import { parseICalendarText } from '../src/main/calendar/ical/parse.ts'
import { anEvent, icsText } from '../test/support/calendar/events.ts'
import { type Benchmark, longestPauseMs, type Measurement, medianMs } from './harness.ts'

const MIB = 1024 * 1024
const SMALL_MIB = 2.5
const LARGE_MIB = 10

/** A text of any size: its beginning, the piece that fills it, and its end. */
type Input = [name: string, start: string, piece: string, end?: string]

/**
 * After the real answer come shapes whose expected end is far off or never comes. A scanner that
 * searched the rest of the text again from each piece would take quadratic time.
 */
const XML_INPUTS: Input[] = [
  ['a real answer', '', '<d:response><d:href>/a&amp;b/</d:href><d:prop/></d:response>'],
  ['only "<"', '', '<'],
  ['only "</"', '', '</'],
  ['tags that never close', '', '<a:href>'],
  ['tags that never end', '', '<a:href '],
  ['closing tags that never end', '', '<a:href>x</a:href'],
  ['entities', '', '<a:href>&amp;</a:href>'],
  ['only "&"', '<href>', '&', '</href>'],
]

const ATTENDEES = [{ email: 'anna@example.com', name: 'Анна' }]
const ICS_INPUTS: Input[] = [
  ['a real feed', '', `${anEvent({ start: 0, description: 'a, b', attendees: ATTENDEES })}\r\n`],
  ['one folded line', 'BEGIN:VEVENT\nDESCRIPTION:', 'x\r\n '],
  ['escapes', 'BEGIN:VEVENT\nSUMMARY:', '\\\\n '],
  ['control characters', 'BEGIN:VEVENT\nDESCRIPTION:', '\r\u0001a'],
  ['quoted parameters', 'BEGIN:VEVENT\nATTENDEE', ';CN="a:b"', ':x'],
  ['exclusions', 'BEGIN:VEVENT\nEXDATE:', '20260310T100000Z,'],
]

async function scaling(reader: string, read: (text: string) => unknown, input: Input) {
  const [name, start, piece, end = ''] = input
  const timeFor = (mib: number) => {
    // The trip through Buffer yields one flat string. V8 may otherwise put off joining the pieces
    // until the reader is being timed.
    const text = Buffer.from(start + piece.repeat((mib * MIB) / piece.length) + end).toString()
    return medianMs(() => read(text), 3)
  }
  // This is 4, so linear work gives a ratio near 1. Quadratic work would take 16 times as long for
  // the large text and give 4, above the limit of 2.
  const times = LARGE_MIB / SMALL_MIB
  return {
    name: `${reader}, ${LARGE_MIB} MiB of ${name}`,
    unit: 'ms',
    baseline: { name: `${times} × ${SMALL_MIB} MiB`, value: times * (await timeFor(SMALL_MIB)) },
    value: await timeFor(LARGE_MIB),
    expectedAtMost: 2,
  } satisfies Measurement
}

/** Each rule has the expander walk nine years to find that it never matches. */
function expansionPauseMs(ruleCount: number): Promise<number> {
  // There is no 30 February, so COUNT=5 is never reached and cannot end the walk.
  const lines = ['RRULE:FREQ=DAILY;BYMONTH=2;BYMONTHDAY=30;COUNT=5']
  const feed = Array.from({ length: ruleCount }, () => anEvent({ start: '2017-01-01', lines }))
  const events = parseICalendarText(icsText(feed))
  const window = { windowStartUtc: '2026-03-01', windowEndUtc: '2026-07-01' }
  return longestPauseMs(() => groupAndExpand(events, window))
}

const benchmark: Benchmark = async () => {
  // A hundred times the rules mean far more work in total, yet the longest single pause may only
  // triple.
  const fewRulesMs = await expansionPauseMs(200)
  const measurements: Measurement[] = [
    {
      name: 'Longest pause while expanding 20,000 hostile rules',
      unit: 'ms',
      value: await expansionPauseMs(20_000),
      baseline: { name: '200 of them', value: fewRulesMs },
      expectedAtMost: 3,
    },
  ]
  const scan = (xml: string) => extractTags(xml, 'href', Infinity)
  for (const input of XML_INPUTS) measurements.push(await scaling('XML scanner', scan, input))
  for (const input of ICS_INPUTS) {
    measurements.push(await scaling('iCalendar parser', parseICalendarText, input))
  }
  return measurements
}

export default benchmark
