import { isDeepStrictEqual } from 'node:util'
import type { Meeting } from '@kelo/shared-types'

function factsOf(meeting: Meeting) {
  return {
    exists: true,
    title: meeting.title,
    project: meeting.project,
    tags: meeting.tags,
    notes: meeting.notes.map(({ text }) => text),
    lines: meeting.segments.map(({ text }) => text),
    summaryMd: meeting.summaryMd,
    hasAudio: meeting.hasAudio,
  }
}

export type Facts = ReturnType<typeof factsOf>
export type Ledger = ReturnType<typeof createLedger>

/**
 * What the archive owes its user. An acknowledged change leaves a fact one possible value; one that
 * failed or was never answered may have landed or not, so it adds a value.
 */
export function createLedger() {
  const meetings = new Map<string, Map<string, unknown[]>>()

  function add(meeting: Meeting): Meeting {
    const facts = Object.entries(factsOf(meeting))
    meetings.set(meeting.id, new Map(facts.map(([name, value]) => [name, [value]])))
    return meeting
  }

  const possible = (id: string, fact: string) => meetings.get(id)?.get(fact) ?? []

  function idsWhere(fact: keyof Facts, test: (values: unknown[]) => boolean): string[] {
    return [...meetings.keys()].filter((id) => test(possible(id, fact)))
  }

  return {
    add,
    idsWhere,
    /** The meetings that nobody has asked to delete. */
    liveIds: () => idsWhere('exists', (values) => !values.includes(false)),

    /** No two changes of one fact of one meeting may overlap. */
    async change<T>(ids: string[], facts: Partial<Facts>, request: () => Promise<T>): Promise<T> {
      const note = (keep: (earlier: unknown[]) => unknown[]) => {
        for (const id of ids) {
          for (const [fact, value] of Object.entries(facts)) {
            meetings.get(id)?.set(fact, [...keep(possible(id, fact)), value])
          }
        }
      }
      note((earlier) => earlier)
      const answer = await request()
      note(() => [])
      return answer
    },

    /** Every fact that `found` has wrong. It may also hold meetings that were never acknowledged. */
    losses(found: Meeting[]) {
      return [...meetings.keys()].flatMap((id) => {
        const meeting = found.find((candidate) => candidate.id === id)
        return Object.entries(meeting ? factsOf(meeting) : { exists: false })
          .map(([fact, value]) => ({ id, fact, value, expected: possible(id, fact) }))
          .filter(({ value, expected }) => !expected.some((one) => isDeepStrictEqual(one, value)))
      })
    },

    restartFrom(found: Meeting[]): void {
      meetings.clear()
      for (const meeting of found) add(meeting)
    },
  }
}
