import { EMBEDDING_DIM, type Meeting, type SearchHit } from '@kelo/shared-types'
import { formatNoteTc } from '@kelo/validation'
import type { MeetingStoreDbOptions } from '../../../src/main/store/meetingStoreDb.ts'
import { aMeeting, aSegment } from '../builders.ts'
import { openTestDb } from './testStores.ts'

/** The project of every meeting that `saying` builds, unless it names another. */
export const project = 'Релиз'

/** A meeting with one turn for each text, a second apart. */
export function saying(id: string, texts: string[], overrides: Partial<Meeting> = {}): Meeting {
  const segments = texts.map((text, n) => aSegment({ id: `g${n + 1}`, tc: formatNoteTc(n), text }))
  return aMeeting({ id, project, segments, ...overrides })
}

/** An index database that holds these meetings, until the running unit test ends. */
export function libraryOf(meetings: Meeting[], options: Partial<MeetingStoreDbOptions> = {}) {
  const store = openTestDb(options)
  store.seedIfEmpty(meetings, [])
  return store
}

export const idsOf = (hits: SearchHit[]) => hits.map((hit) => hit.meetingId)

export const textsOf = (hit?: SearchHit) => hit?.fragments.map((fragment) => fragment.text)

/** Reads the number in a text as an angle in degrees; a text without one points at 0°. */
export async function embedByAngle(text: string): Promise<Float32Array> {
  const radians = (Number(/\d+/.exec(text) ?? 0) * Math.PI) / 180
  // A view into a larger buffer, as a runtime's output may be.
  const vector = new Float32Array(EMBEDDING_DIM + 1).subarray(1)
  vector.set([Math.cos(radians), Math.sin(radians)])
  return vector
}
