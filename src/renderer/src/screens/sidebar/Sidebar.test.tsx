/*
 * Renders the whole sidebar inside the app and checks it from the outside, by its texts, its
 * attributes and the state that the clicks leave behind. The cases cover the mark of the current
 * place, the timing of a collapse, the project and recent lists, and the absence of needless
 * redraws.
 */
import { act, fireEvent, screen } from '@testing-library/react'
import { Profiler } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { aMeeting } from '../../../../../test/support/builders.ts'
import { button } from '../../../../../test/support/page/controls.ts'
import { pageAudio, push } from '../../../../../test/support/page/fakePage.ts'
import { renderWithApp, settle } from '../../../../../test/support/page/startApp.tsx'
import { playback } from '../../playback/playback.ts'
import { idleRecording } from '../../state/recordingState.ts'
import { Sidebar } from './Sidebar.tsx'

/**
 * The texts come in document order, and an empty array means that nothing matched.
 */
const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map((element) => element.textContent)

// Restored even after a failed test, so that the next one does not wait on a clock that stands
// still.
afterEach(() => vi.useRealTimers())

test('every way out of the sidebar marks where it led', async () => {
  const meetings = [aMeeting({ project: 'Работа' })]
  const { state } = await renderWithApp(<Sidebar />, { state: { meetings } })
  expect(texts('[aria-current]')).toEqual(['Все записи'])

  const visits = ['Поиск', 'Календарь', 'Работа', 'Планёрка', 'Все записи'].map((label) => {
    fireEvent.click(screen.getByText(label))
    // The array has one element, so a second mark fails the test. The text is matched in part
    // because some rows add a count or a date to the label.
    expect(texts('[aria-current]')).toEqual([expect.stringContaining(label)])
    return state().route
  })
  // A project and the full list share the route 'library', and only the mark checked above tells
  // them apart.
  expect(visits).toEqual(['search', 'calendar', 'library', 'meeting', 'library'])

  fireEvent.click(button('Импортировать файл'))
  expect(state().importExplainerOpen).toBe(true)
})

test('a collapse keeps the full content until the column has arrived', async () => {
  const { view, state } = await renderWithApp(<Sidebar renderedWidth={248} />)
  vi.useFakeTimers()
  const brandWidth = () => document.querySelector<HTMLElement>('.sidebar-brand')?.style.width

  view.rerender(<Sidebar renderedWidth={60} compact />)
  // At 299 ms the rail's hints are already set, but the width and the headings are still those of
  // the full sidebar. One more millisecond completes the collapse.
  act(() => vi.advanceTimersByTime(299))
  expect(button('Поиск').dataset).toMatchObject({ tip: 'Поиск', tipKbd: '⌘K', tipSide: 'right' })
  expect([brandWidth(), texts('.sidebar-heading')]).toEqual(['248px', ['Проекты', 'Недавние']])

  act(() => vi.advanceTimersByTime(1))
  expect([brandWidth(), texts('.sidebar-heading')]).toEqual(['', []])
  expect(button('Кело - Развернуть панель')).toHaveProperty('disabled', true)
  // `compact` narrows the sidebar without touching the stored mode, so dropping the prop brings
  // the full content back at once.
  expect(state().sidebarMode).toBe('expanded')

  view.rerender(<Sidebar renderedWidth={248} />)
  expect(texts('.sidebar-heading')).toHaveLength(2)
  // With each media query answered as a match, the collapse is over without any advance of the
  // clock.
  vi.stubGlobal('matchMedia', () => ({ matches: true }))
  fireEvent.click(button('Свернуть панель'))
  expect(texts('.sidebar-heading')).toEqual([])
})

test('lists the projects with their counts, and the four newest entries', async () => {
  // Meetings a, c, d and e give 'Работа' its 4, and b is the one without a project. 'Работа' is
  // also among the extra projects and still has to appear once.
  const meetings = [
    aMeeting({ id: 'a', project: 'Работа', kind: 'note' }),
    aMeeting({ id: 'b' }),
    ...['c', 'd', 'e'].map((id) => aMeeting({ id, project: 'Работа' })),
  ]
  await renderWithApp(<Sidebar />, { state: { meetings, projectsExtra: ['Личное', 'Работа'] } })

  expect(texts('[data-coach=projects] > *')).toEqual([
    'Работа4',
    'Без проекта1',
    'Личное0',
    'Новый проект',
  ])
  expect(texts('.project-row:not(:has([aria-haspopup]))')).toEqual(['Без проекта1'])
  // The note comes first and has no minutes. Five meetings leave four lines, so e is cut off.
  expect(texts('.sidebar-recent .sidebar-subline')).toEqual([
    '22 сентября',
    ...Array(3).fill('22 сентября · 30 мин'),
  ])
})

test('is not redrawn by playback, by progress or by the recording clock', async () => {
  // Only these are faked, and `setTimeout` stays real.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'performance'] })
  const commits = vi.fn()
  const { store } = await renderWithApp(
    <Profiler id="sidebar" onRender={commits}>
      <Sidebar />
    </Profiler>,
    { state: { meetings: [aMeeting()] } },
  )
  // Proves that the profiler does count, without which the final check could pass for nothing.
  expect(commits).toHaveBeenCalled()
  commits.mockClear()

  act(() => playback.play('m1'))
  act(() => pageAudio.emit('playing'))
  await settle()
  act(() => pageAudio.emit('timeupdate', { currentTime: 12 }))
  act(() => push('kelo:transcribeProgress', { phase: 'asr', progress: 0.5 }))
  act(() => store.set({ recording: { ...idleRecording('P'), phase: 'recording' } }))
  act(() => vi.advanceTimersByTime(60_000))
  expect(commits).not.toHaveBeenCalled()
})
