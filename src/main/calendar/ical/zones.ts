import cldr from 'cldr-core/supplemental/windowsZones.json' with { type: 'json' }
import { DAY_MS } from '../../../shared/time.ts'
import { unquote } from './contentLines.ts'

/**
 * Converts between instants and wall-clock readings. Both are milliseconds: a reading is the
 * instant at which a clock in UTC would show the same digits.
 */
export interface Zone {
  utcToZonedWallClock(instant: number): number
  /** A repeated reading means its first occurrence; a skipped one takes the earlier offset. */
  zonedWallTimeToUtc(wallClock: number): number
}

/** Throws for a name that is neither an IANA zone nor a Windows one. */
export type FindZone = (tzid: string) => Zone

export const UTC: Zone = {
  utcToZonedWallClock: (instant) => instant,
  zonedWallTimeToUtc: (wallClock) => wallClock,
}

const WHOLE_WORLD = '001'
const IANA_BY_WINDOWS_NAME = new Map(
  cldr.supplemental.windowsZones.mapTimezones
    .filter(({ mapZone }) => mapZone._territory === WHOLE_WORLD)
    .map(({ mapZone }) => [mapZone._other.toLowerCase(), mapZone._type]),
)

/** Remembers the zones that it has found, since making one costs as much as many conversions. */
export function createZoneFinder(): FindZone {
  const found = new Map<string, Zone>()
  return (tzid) => {
    const name = unquote(tzid).toLowerCase()
    const zone = found.get(name) ?? ianaZone(IANA_BY_WINDOWS_NAME.get(name) ?? name)
    found.set(name, zone)
    return zone
  }
}

function ianaZone(timeZone: string): Zone {
  const format = new Intl.DateTimeFormat('en-US', { timeZone, timeZoneName: 'longOffset' })

  function offsetAt(instant: number): number {
    const [, sign, hours = 0, minutes = 0, seconds = 0] =
      /GMT([+-])(\d+):(\d+)(?::(\d+))?/.exec(format.format(instant)) ?? []
    const ms = (Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)) * 1000
    return sign === '-' ? -ms : ms
  }

  return {
    utcToZonedWallClock: (instant) => instant + offsetAt(instant),

    zonedWallTimeToUtc(wallClock) {
      const before = offsetAt(wallClock - DAY_MS)
      const after = offsetAt(wallClock + DAY_MS)
      const holds = (offset: number) => offsetAt(wallClock - offset) === offset
      const isPastChange = before !== after && !holds(before) && holds(after)
      return wallClock - (isPastChange ? after : before)
    },
  }
}
