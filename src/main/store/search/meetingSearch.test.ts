/*
 * Runs whole searches over small libraries, each built for its test, and checks which meetings
 * come back, in what order, and with what scores and fragments.
 */
import { expect, test } from 'vitest'
import {
  idsOf,
  libraryOf,
  project,
  saying,
} from '../../../../test/support/archive/searchLibrary.ts'

test('fuses the phrase, the title and the tags by rank, inside one project', () => {
  const store = libraryOf([
    saying('all', ['бюджет', 'бюджет'], { title: 'БЮДЖЕТ года', tags: ['Бюджет'] }),
    saying('spoken', ['обсудим наш бюджет позже']),
    saying('audio', [], { title: 'Госбюджет', transcriptStatus: 'none' }),
    saying('noted', ['другое'], { notes: [{ id: 'n', text: 'бюджет' }], summaryMd: 'бюджет' }),
    saying('foreign', ['бюджет'], { project: 'Найм', title: 'Бюджет', tags: ['бюджет'] }),
  ])
  const hits = store.search({ query: ' Бюджет ', project })

  // The first place in a list adds 1/60, and «all» leads in three. «Госбюджет» is second by title,
  // hence 1/61. The score of «spoken» fits a third place, behind the two turns of «all». Notes and
  // summaries do not count, so «noted» is missing.
  expect(hits.map((hit) => [hit.meetingId, hit.score])).toEqual([
    ['all', expect.closeTo(3 / 60, 9)],
    ['audio', 1 / 61],
    ['spoken', 1 / 62],
  ])
  expect(hits[2]).toMatchObject({
    title: 'Планёрка',
    project,
    date: '2026-09-22',
    kind: 'meeting',
    fragments: [{ tc: '00:00', speakerName: 'Спикер 1', text: 'обсудим наш бюджет позже' }],
  })
})

// A query is one phrase, not a pattern: «бюдж*» and «OR» find nothing, and "%" finds only the
// title that contains it. «Е» and «ё» are interchangeable.
test.each([
  ['бюджету на апреле', ['spoken']],
  ['бюджету\0на', ['spoken']],
  ['что решили по бюджету в апреле', []],
  ['бюджету OR апреле', []],
  ['бюдж*', []],
  ['%', ['titled']],
  ['_', ['titled']],
  ['"(', ['titled']],
  ['\\', []],
  ['\0', []],
  ['все еще нет отчета', ['yo']],
  ['Всё ещё нет отчёта', ['yo']],
  ['все еще нет отчета, все еще нет елки, еще нет ее учета', ['yo']],
  ['отчет', ['yo', 'titled']],
  ['отчёты', ['yo']],
])('takes the query %j literally', (query, ids) => {
  const store = libraryOf([
    saying('spoken', ['обсудили бюджету на апреле']),
    saying('titled', [], { title: '100% "(a_b)" Отчёт' }),
    saying('yo', ['всё ещё нет отчёта, всё ещё нет ёлки, ещё нет её учёта'], { tags: ['Отчеты'] }),
  ])
  expect(idsOf(store.search({ query, project }))).toEqual(ids)
})

// Six meetings take 18 fragments and the seventh the last 2, so the eighth is no hit at all.
test('hands out three fragments a meeting and twenty in all, and then no further hit', () => {
  const talkative = Array.from({ length: 8 }, (_, n) => saying(`m${n}`, Array(4).fill('смета')))
  const hits = libraryOf(talkative).search({ query: 'смета', project })
  expect(hits.map((hit) => hit.fragments.length)).toEqual([3, 3, 3, 3, 3, 3, 2])
})

test('finds a meeting, pinned or not, even when another has the word all over', () => {
  const store = libraryOf([
    saying('loud', Array(120).fill('план'), { tags: ['план'] }),
    saying('quiet', ['наш общий план работ'], { title: 'Синк' }),
  ])
  // The 120 matching turns of «loud» must not crowd out the single one of «quiet».
  expect(idsOf(store.search({ query: 'план', project }))).toEqual(['loud', 'quiet'])
  expect(idsOf(store.search({ query: 'план', project, meetingId: 'quiet' }))).toEqual(['quiet'])
})

test('keeps the newest of equal matches, and filters by tag before any limit', () => {
  const day = (n: number) => new Date(2026, 0, 1 + n).toLocaleDateString('sv')
  // 7 and 120 share no factor, so the 120 meetings fall on 120 different days, but are not added
  // in order of date. Just one of each title, n = 69, falls on day 3 and gets the extra tag.
  const daily = (title: string, text: string) =>
    Array.from({ length: 120 }, (_, n) =>
      saying(`${title}${n}`, [text], {
        title,
        date: day((n * 7) % 120),
        tags: [title, ...(day((n * 7) % 120) === day(3) ? ['важное'] : [])],
      }),
    )
  const store = libraryOf([...daily('Стендап', 'привет'), ...daily('Синк', 'обсудили релиз')])
  const datesOf = (query: string, tags?: string[]) =>
    store.search({ query, project, tags }).map(({ date }) => date)

  expect(datesOf('стендап')).toEqual(Array.from({ length: 50 }, (_, n) => day(119 - n)))
  expect(datesOf('релиз')[0]).toBe(day(119))
  // Day 3 is far older than the 50 newest, days 70 to 119, so a filter applied after the limit
  // would find nothing.
  for (const query of ['стендап', 'релиз']) expect(datesOf(query, ['важное'])).toEqual([day(3)])
})

test('filters by any of the tags, and lists the newest tagged meetings for an empty query', () => {
  const store = libraryOf([
    saying('old', ['смета'], { tags: ['Спринт', 'баг'], date: '2026-01-01' }),
    saying('new', ['другое'], { tags: ['баг'] }),
    saying('untagged', ['смета']),
    saying('foreign', ['смета'], { tags: ['баг'], project: 'Найм' }),
  ])
  // Case and outer spaces of a tag do not matter, and one matching tag is enough.
  const tags = [' СПРИНТ', 'баг']

  expect(idsOf(store.search({ query: 'смета', project, tags }))).toEqual(['old'])
  expect(store.search({ query: 'смета', project, tags: ['нет такого'] })).toEqual([])
  expect(store.search({ query: ' ', project, tags })).toMatchObject([
    { meetingId: 'new', score: 1, fragments: [] },
    { meetingId: 'old' },
  ])
  expect(idsOf(store.search({ query: '', project, tags, meetingId: 'old' }))).toEqual(['old'])
  // With neither words nor tags there is nothing to list.
  expect(store.search({ query: '', project })).toEqual([])
})
