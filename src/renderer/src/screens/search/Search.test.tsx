/*
 * Runs the whole search screen inside the app with fake timers and a stubbed searchMeetings. Each
 * test types or picks a tag, lets the typing pause run out, and then looks at the requests, the
 * titles on screen, the reported events and the stored recent queries. Where the order of answers
 * matters, lateAnswers holds the requests so that a test can settle them by their index.
 */
import type { SearchHit } from '@kelo/shared-types'
import { act, fireEvent, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { aMeeting } from '../../../../../test/support/builders.ts'
import { push } from '../../../../../test/support/page/fakePage.ts'
import { lateAnswers } from '../../../../../test/support/page/lateAnswers.ts'
import { renderWithApp } from '../../../../../test/support/page/startApp.tsx'
import { speech } from '../../lib/speech.ts'
import type { StoredState } from '../../state/appState.ts'
import { readRecentQueries } from './recentQueries.ts'
import { Search } from './Search.tsx'

/**
 * The title doubles as the meeting id, so hits with different titles count as different meetings.
 */
const aHit = (title: string, score = 1): SearchHit => ({
  meetingId: title,
  title,
  project: 'Работа',
  date: '2026-09-22',
  score,
  fragments: [],
})

const titles = () =>
  [...document.querySelectorAll('.search-hit-title')].map((title) => title.textContent)
/**
 * The default equals the typing pause of the search, so one call is just enough to send the
 * request.
 */
const pause = (ms = 200) => act(() => vi.advanceTimersByTimeAsync(ms))
const type = (value: string) => fireEvent.change(screen.getByRole('textbox'), { target: { value } })

async function search(text: string) {
  type(text)
  await pause()
}

async function open(state: Partial<StoredState> = {}) {
  const api = { searchMeetings: async () => [aHit('Найдено')] }
  const app = await renderWithApp(<Search />, { api, state })
  // Calls made while the app starts are dropped, so that only later ones count.
  app.kelo.trackEvent.mockClear()
  return app
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test('asks each project in turn after a pause in typing, and merges the answers', async () => {
  const { kelo } = await open({ projectsExtra: ['Работа'] })
  const requests = lateAnswers(kelo.searchMeetings)
  type('пл')
  // One millisecond short of the pause: typing again restarts the timer, and «пл» is never sent.
  await pause(199)
  await search(' план ')
  const asked = () => kelo.searchMeetings.mock.calls.flat()
  const inProject = (project: string) => ({ query: 'план', project, tags: [] })
  expect(asked()).toEqual([inProject('Работа')])

  await requests.answer(0, [aHit('вторая')])
  expect(asked()).toEqual([inProject('Работа'), inProject('Без проекта')])
  // Nothing is shown until the last project has answered. Then the score of 5 leads, and the two
  // hits that score 1 keep the order of their projects.
  expect(titles()).toEqual([])
  await requests.answer(1, [aHit('лучшая', 5), aHit('третья')])
  expect(titles()).toEqual(['лучшая', 'вторая', 'третья'])
})

test('neither a late answer nor a failure replaces the results, or leaves a trace', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { kelo, events } = await open()
  const requests = lateAnswers(kelo.searchMeetings)
  await search('старый')
  await search('новый')
  // Request 1 belongs to «новый» and request 0 to «старый», so the outdated answer arrives last
  // and has to be ignored.
  await requests.answer(1, [aHit('новая')])
  await requests.answer(0, [aHit('старая')])
  await search('сбой')
  await requests.refuse(2, 'validation.tooLong')

  expect([titles(), readRecentQueries()]).toEqual([['новая'], ['новый']])
  expect(events()).toEqual([['search_performed', { results_bucket: '1_5' }]])
  expect(logged).toHaveBeenCalledWith('Kelo: search failed', expect.any(Error))
})

test('a search that fails is not said to have found nothing', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { kelo } = await open()
  const heading = () => screen.getByRole('heading').textContent
  kelo.searchMeetings.mockRejectedValueOnce(new Error('SQLITE_CORRUPT'))
  await search('план')
  expect(heading()).toBe('Поиск не удался')

  kelo.searchMeetings.mockResolvedValueOnce([])
  await search('планы')
  expect(heading()).toBe('Нет совпадений по «планы»')
  expect(speech.get().sentences.map(({ text }) => text)).toEqual([
    'Поиск не удался',
    'Нет совпадений по «планы»',
  ])
})

test('searches again when the meetings change, and reports a search only once', async () => {
  const { kelo, events, actions } = await open({ meetings: [aMeeting()] })
  await search('план')
  // Progress of a transcription leaves the list of meetings as it was, so it must not start
  // another search.
  act(() => push('kelo:transcribeProgress', { phase: 'asr', progress: 0.5 }))
  await pause()
  expect(kelo.searchMeetings).toHaveBeenCalledTimes(1)

  act(() => actions.replaceMeeting(aMeeting({ title: 'План' })))
  await pause()
  expect(kelo.searchMeetings).toHaveBeenCalledTimes(2)

  kelo.searchMeetings.mockResolvedValue([])
  // Trims to the same term, so the search runs again but is not reported again. «пусто» is
  // reported with its empty result, yet stays out of the recent queries.
  await search('план  ')
  await search('пусто')
  expect(events().map(([, params]) => params)).toEqual([
    { results_bucket: '1_5' },
    { results_bucket: '0' },
  ])
  expect(readRecentQueries()).toEqual(['план'])
})

test('a tag widens the search to all projects, once however it is cased, and is not recorded', async () => {
  const { kelo, events, actions, state } = await open({
    projectFilter: 'Работа',
    pendingTag: 'План',
  })
  // Differs from the pending tag only in case, so the query keeps the single tag «План». An empty
  // term means that nothing is reported or remembered.
  act(() => actions.searchTag('пЛАН'))
  await pause()
  expect(kelo.searchMeetings.mock.calls).toEqual([
    [{ query: '', project: 'Без проекта', tags: ['План'] }],
  ])
  expect(screen.getByRole('status').textContent).toBe('1 запись по тегам')
  expect([state().pendingTag, events(), readRecentQueries()]).toEqual([null, [], []])
})

// Unreadable JSON and a value that is not an array both count as an empty list. In the last row
// the number is dropped, «г» goes to the front and pushes «ж» out as the seventh, and then «в»
// moves from its old place to the front.
test.each([
  ['{ damaged', ['в', 'г']],
  ['{}', ['в', 'г']],
  ['["а", 7, "б", "в", "д", "е", "ж"]', ['в', 'г', 'а', 'б', 'д', 'е']],
])('with %s stored, two searches leave the recent queries %j', async (stored, expected) => {
  localStorage.setItem('kelo.search.recents', stored)
  await open()
  await search('г')
  await search('в')
  expect(readRecentQueries()).toEqual(expected)
})
