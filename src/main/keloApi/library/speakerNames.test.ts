/*
 * Checks the plan of renames and merges by itself, as a whole ordered list, without a store.
 */
import { expect, test } from 'vitest'
import { planSpeakerNameOps } from './speakerNames.ts'

const rename = (speakerId: string, name: string) => ({ kind: 'rename', speakerId, name })
const merge = (fromId: string, intoId: string) => ({ kind: 'merge', fromId, intoId })

// In the fourth row «анна» has the same key as «Анна», which s1 has just taken, so s2 is merged
// and not renamed.
test.each([
  [['Спикер 1', 'Спикер 2'], { s1: ' Анна ' }, [rename('s1', 'Анна')]],
  [['Шеф', 'спикер 2'], { s1: 'Анна', s2: 'Борис' }, []],
  [['Спикер 1', 'Спикер 2'], { s1: 'Спикер 5', s2: ' ', s9: 'Анна' }, []],
  [['Спикер 1', 'Спикер 2'], { s1: 'Анна', s2: 'анна' }, [rename('s1', 'Анна'), merge('s2', 's1')]],
  [['Спикер 1', 'Пётр'], { s1: ' ПЕТР ' }, [merge('s1', 's2')]],
])('speakers %j, given %j', (names, assigned, ops) => {
  const speakers = names.map((name, index) => ({ id: `s${index + 1}`, name }))
  expect(planSpeakerNameOps(speakers, new Map(Object.entries(assigned)))).toEqual(ops)
})
