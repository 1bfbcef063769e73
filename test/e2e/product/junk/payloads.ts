import fc from 'fast-check'

const SEED = 20_240_607
const GENERATED_COUNT = 25

/** Names that lead to `decoy`, a folder beside the archive, from every depth inside the archive. */
export function escapes(decoy: string): string[] {
  return [
    ...['', '..', '.', '/', '../decoy', '../../decoy', '../../../decoy', 'x/../../../../decoy'],
    ...['..\\..\\decoy', '%2e%2e%2fdecoy', '．．／decoy', '../decoy\0', decoy, `file://${decoy}`],
  ]
}

const TEXTS = [
  ...['CON', '__proto__', 'constructor', '-i', '\0', '\ud800', '\u202e\r\n---\n', ' ', '%_*"(\\'],
  ...["'; DROP TABLE meetings; --", '<img src=x onerror=alert(1)>', 'javascript:alert(1)'],
  ...['İ'.repeat(60), '語'.repeat(80), 'я'.repeat(200_000)],
  ...['0000-01-01', '9999-12-31', '0000-01-01T00:00:00Z', '9999-12-31T23:59:59Z'],
]

const YEAR_10000_MS = Date.UTC(10_000, 5)
const LAST_DATE_MS = 8.64e15
const NUMBERS = [0, -1, 0.5, 1, 2 ** 31, YEAR_10000_MS, LAST_DATE_MS, 2 ** 53 - 1, NaN, Infinity]

const SHAPES = [
  ...[undefined, null, true, false, [], {}, [[]], [null], new Date(NaN), new Uint8Array(3)],
  JSON.parse('{ "__proto__": { "polluted": true }, "toString": 1, "length": 1e9 }'),
  Array.from({ length: 200 }).reduce((inner) => ({ inner }), {}),
  Array.from({ length: 5000 }, () => 'x'),
]

export function junkValues(decoy: string): unknown[] {
  const anything = fc.anything({ withDate: true, stringUnit: 'binary', maxDepth: 2 })
  const generated = fc.sample(anything, { seed: SEED, numRuns: GENERATED_COUNT })
  return [...escapes(decoy), ...TEXTS, ...NUMBERS, ...SHAPES, ...generated]
}

/** For the channels that ignore their payload, and those that make a meeting of each that passes. */
export const SHORT_JUNK = [
  '../../decoy',
  '\0',
  '語'.repeat(80),
  null,
  -1,
  YEAR_10000_MS,
  LAST_DATE_MS,
  2 ** 53 - 1,
]

/** `sound` with one part at a time replaced by each piece of junk, so that it gets past the schema. */
export function corruptions(sound: unknown, junk: unknown[]): unknown[] {
  if (Array.isArray(sound)) return [...junk, ...corruptions(sound[0], junk).map((item) => [item])]
  if (typeof sound !== 'object' || sound === null || sound instanceof Uint8Array) return junk
  const fields = Object.entries(sound).flatMap(([name, value]) =>
    corruptions(value, junk).map((corrupt) => ({ ...sound, [name]: corrupt })),
  )
  return [...junk, ...fields]
}

/** Statuses with bodies that no endpoint means: none, a hotel's sign-in page, and other shapes. */
export const JUNK_ANSWERS: [number, unknown][] = [
  [204, undefined],
  [200, '<html>Welcome to our Wi-Fi</html>'],
  [200, { models: [], email: 5, kind: 'answer', a: {}, citation: [null] }],
  [200, [{ id: {}, name: null, label: [], structure: 5 }]],
  [400, { code: { toString: 1 }, message: [] }],
]
