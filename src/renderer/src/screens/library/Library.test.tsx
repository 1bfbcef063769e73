/*
 * Renders the library in an app with a fake API and reads the result from the DOM by CSS class.
 * The tests cover what a card says, which meetings a project lists, how renaming treats a title
 * that is no change, and what an unreadable archive looks like. Others guard the cost of a long
 * list: which cards are drawn, and which are drawn again.
 */
import type { Meeting } from '@kelo/shared-types'
import { act, fireEvent, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { aMeeting, aSpeaker } from '../../../../../test/support/builders.ts'
import { alertText, press } from '../../../../../test/support/page/controls.ts'
import { push } from '../../../../../test/support/page/fakePage.ts'
import { renderWithApp } from '../../../../../test/support/page/startApp.tsx'
import { DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'
import * as facts from './CardFacts.tsx'
import { Library } from './Library.tsx'

const show = (...meetings: Meeting[]) =>
  renderWithApp(<Library />, { state: { meetings, route: 'library' } })
/**
 * Returns the text of each match in document order, so one comparison checks both the number and
 * the order of elements.
 */
const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map((element) => element.textContent)

const WHEN = '22 сентября · 10:00–10:30 · 30 мин'

// Each case gives the fields that differ from the builder's meeting, then the expected badges and
// the line of facts. The second has both statuses running and still expects the badge for the
// missing transcript alone. The note expects a bare date and no such badge, though it has no
// transcript either.
test.each<[Partial<Meeting>, string[], string]>([
  [{ transcriptStatus: 'none', diarizationStatus: 'none' }, ['Без расшифровки'], WHEN],
  [{ transcriptStatus: 'running', diarizationStatus: 'running' }, ['Без расшифровки'], WHEN],
  [{ diarizationStatus: 'none', summaryGenerated: true }, ['Без спикеров', 'Саммари'], WHEN],
  [{ diarizationStatus: 'running' }, ['разбиваю…'], WHEN],
  [{ participantIds: ['a', 'b'], speakers: [] }, [], `${WHEN} · 2 участника`],
  [{ speakers: [aSpeaker(), aSpeaker({ id: 's2' })] }, [], `${WHEN} · 1 участник`],
  [{ participantIds: ['a', 'b'], segments: undefined }, [], `${WHEN} · 2 участника`],
  [{ kind: 'note', transcriptStatus: 'none', summaryGenerated: true }, ['Саммари'], '22 сентября'],
])('the card of %j has the badges %j', async (fields, badges, meta) => {
  await show(aMeeting(fields))
  expect([texts('.badge'), texts('.meeting-card-meta')]).toEqual([badges, [meta]])
})

test('a project lists its own meetings, and only the demo is marked for the guide', async () => {
  const { actions } = await show(
    aMeeting({ project: 'Работа' }),
    aMeeting({ id: DEMO_MEETING_ID, title: 'Знакомство' }),
  )
  // The guide's mark sits on the open button, and `~ *` reaches the siblings after it, so this
  // finds the titles of marked cards only.
  expect(texts('[data-coach=demo] ~ * .meeting-card-title')).toEqual(['Знакомство'])

  // Switches the project within one mounted app. The last one has no meetings, so its heading is
  // followed by the empty state's.
  const listed = ['Без проекта', 'Работа', 'Пустой'].map((project) => {
    act(() => actions.openProject(project))
    return texts('h1, h2, .meeting-card-title')
  })
  expect(listed).toEqual([
    ['Без проекта', 'Знакомство'],
    ['Работа', 'Планёрка'],
    ['Пустой', 'В папке «Пустой» пока нет записей'],
  ])
})

// One value equals the old title once trimmed, the other is blank; neither may reach the API. The
// route is checked too, since Enter in the field must not open the meeting.
test.each([' Планёрка ', '  '])('the title %j is not sent', async (value) => {
  const { kelo, state } = await show(aMeeting())
  fireEvent.click(screen.getByRole('button', { name: 'переименовать запись' }))
  fireEvent.change(screen.getByRole('textbox'), { target: { value } })
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' })
  expect(kelo.renameMeeting).not.toHaveBeenCalled()
  expect([state().route, texts('.meeting-card-title')]).toEqual(['library', ['Планёрка']])
})

test('progress redraws no card, and a changed meeting only its own', async () => {
  // A card calls this once for each of its renders.
  const drawn = vi.spyOn(facts, 'CardMeta')
  const drawnIds = () => drawn.mock.calls.map(([{ meeting }]) => meeting.id)
  const { actions } = await show(aMeeting({ id: 'a' }), aMeeting({ id: 'b', tags: ['план'] }))
  expect(drawnIds()).toEqual(['a', 'b'])
  // Forgets the two first renders, so that what follows counts redraws alone.
  drawn.mockClear()

  act(() =>
    push('kelo:transcribeProgress', { phase: 'diarization', progress: 0.4, meetingId: 'a' }),
  )
  // Only "a" gets a new object. `MeetingCard` is memoised on its `meeting` prop, so "b" keeps its
  // old object and is skipped.
  act(() => actions.replaceMeeting(aMeeting({ id: 'a', tags: ['новый'] })))
  expect(drawnIds()).toEqual(['a'])
})

test('a list fills a window of any height', async () => {
  vi.stubGlobal('innerHeight', 3000)
  // At 3000 px the hook asks for 20 × ceil(6000 / 119 / 20) = 60 cards, while about 26 would fill
  // the window.
  await show(...Array.from({ length: 70 }, (_, index) => aMeeting({ id: `m${index}` })))
  expect(texts('.meeting-card').length).toBeGreaterThan(3000 / 119)
})

test('a long list is drawn as far as the scrolling or the guide has come', async () => {
  // The demo is the 25th meeting, just beyond the first batch of 20, so the guide has to extend
  // the list to reach it.
  const ids = Array.from({ length: 70 }, (_, index) =>
    index === 24 ? DEMO_MEETING_ID : `m${index}`,
  )
  const { actions } = await show(...ids.map((id) => aMeeting({ id })))
  const scrollTo = (scrollTop: number) =>
    fireEvent.scroll(document.querySelector('.library') ?? document, { target: { scrollTop } })
  expect(texts('.meeting-card')).toHaveLength(20)

  act(() => actions.showCoach('demo'))
  expect(texts('[data-coach=demo]')).toHaveLength(1)

  // jsdom reports a client height of 0, so 8000 px asks for 20 × ceil(8000 / 119 / 20) = 80 cards,
  // which covers all 70. Scrolling back to the top must not take any away.
  scrollTo(8000)
  scrollTo(0)
  expect(texts('.meeting-card')).toHaveLength(70)
})

test('an archive that cannot be read is not shown as an empty one', async () => {
  const unreadable = () => Promise.reject(new Error('database disk image is malformed'))
  const { kelo } = await renderWithApp(<Library />, { api: { listMeetings: unreadable } })
  expect(texts('h2')).toEqual(['Архив не читается'])
  expect(alertText()).toMatch(/«\/profile\/index\.db».*«\/meetings»/)
  const retry = screen.getByRole('button', { name: 'Попробовать снова' })
  await press('Попробовать снова')
  // The button stays busy for a while after the press, hence the wait for the attribute to go.
  expect(retry.ariaDisabled).toBe('true')
  await waitFor(() => expect(retry.ariaDisabled).toBeNull())

  // From here the archive can be read, so the next try must replace the error with the list.
  kelo.listMeetings.mockResolvedValue([aMeeting()])
  await press('Попробовать снова')
  expect(texts('h2, .meeting-card-title')).toEqual(['Планёрка'])
})
