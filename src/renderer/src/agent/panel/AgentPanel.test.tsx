/*
 * Drives the whole agent panel through its visible controls, against a fake service and a fake
 * page. Each test renders the panel with renderPanel, acts through the small helpers, and then
 * reads the DOM, the app state or the calls that the fakes recorded. Focus matters throughout,
 * since key presses go to whatever element holds it. Tests that depend on frames or delays install
 * the fake clock before they render.
 */
import { act, fireEvent, screen } from '@testing-library/react'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { readMarkdown } from '../../../../../packages/ui/src/editors/summary/readMarkdown.ts'
import { aMeeting } from '../../../../../test/support/builders.ts'
import { agentService } from '../../../../../test/support/page/agentService.ts'
import { button } from '../../../../../test/support/page/controls.ts'
import { pageObjects } from '../../../../../test/support/page/fakePage.ts'
import { lateAnswers } from '../../../../../test/support/page/lateAnswers.ts'
import { type AppSetup, renderWithApp, settle } from '../../../../../test/support/page/startApp.tsx'
import { AgentPanel } from './AgentPanel.tsx'

// The spy keeps the real parser and merely records its calls, which the test of parsing per frame
// counts.
vi.mock('../../../../../packages/ui/src/editors/summary/readMarkdown.ts', { spy: true })

/**
 * The placeholders of all three scopes begin with this word, so the field is found whichever scope
 * is on.
 */
const field = () => screen.getByPlaceholderText<HTMLTextAreaElement>(/^Спросить/)
const type = (into: HTMLElement, value: string) => fireEvent.change(into, { target: { value } })
/**
 * The key goes to the focused element, as a real one would, so a test fails when focus is not
 * where it should be.
 */
const press = (key: string, more = {}) =>
  fireEvent.keyDown(document.activeElement ?? document.body, { key, ...more })

async function click(element: HTMLElement): Promise<void> {
  // A fired click does not move focus the way a real one does, and the pop-ups depend on where
  // focus was.
  act(() => element.focus())
  fireEvent.click(element)
  await settle()
}

async function ask(question: string): Promise<void> {
  type(field(), question)
  await click(button('Отправить'))
}

function fakeClock(): (ms: number) => void {
  vi.useFakeTimers()
  // Registered as a hook rather than called at the end of a test, so that a failed test also gives
  // the real timers back.
  onTestFinished(() => void vi.useRealTimers())
  return (ms) => void act(() => vi.advanceTimersByTime(ms))
}

/**
 * The extra button stands for the one that opens the panel: the rail looks it up by its class to
 * return focus there. `show` rerenders the same tree, so the thread and the draft outlive a change
 * of presentation.
 */
async function renderPanel({ api, state }: AppSetup = {}) {
  const service = agentService()
  const panel = (visible: boolean, compact: boolean) => (
    <>
      <AgentPanel visible={visible} compact={compact} />
      <button type="button" className="agent-toggle" aria-label="Открыть" />
    </>
  )
  // The test's own api comes last and so replaces single methods of the fake service.
  const app = await renderWithApp(panel(true, false), { api: { ...service.api, ...api }, state })
  const show = (how: 'docked' | 'compact' | 'hidden') =>
    app.view.rerender(panel(how !== 'hidden', how === 'compact'))
  return { ...app, service, show }
}

// The open meeting comes before the project, and the project before all recordings. Removing the
// meeting from the context lasts until a meeting is opened again, even if it is the same one.
test('the placeholder follows the scope, and opening a meeting makes it the context again', async () => {
  const { actions } = await renderPanel({ state: { meetings: [aMeeting()] } })
  expect(field().placeholder).toBe('Спросить по всем записям…')
  act(() => actions.openProject('Альфа'))
  act(() => actions.openMeeting('m1'))
  expect(field().placeholder).toBe('Спросить по этой записи…')

  await click(button('Убрать контекст записи'))
  expect(field().placeholder).toBe('Спросить по записям проекта «Альфа»…')
  expect(button('добавить контекст: Планёрка')).toBeDefined()
  act(() => actions.go('library'))
  act(() => actions.openMeeting('m1'))
  expect(field().placeholder).toBe('Спросить по этой записи…')
})

test('the text of an attached meeting is not sent once the meeting has been deleted', async () => {
  const meetings = [aMeeting(), aMeeting({ id: 'm2', title: 'Ретро' })]
  const { actions, service } = await renderPanel({ state: { meetings } })
  for (const title of [/Планёрка/, /Ретро/]) {
    // Attaching takes the "@" out of the draft, so on the second round the text grows again and
    // the picker opens again.
    type(field(), 'Сравни @')
    await click(button(title))
  }
  // Both meetings are attached by now. The request must be built from those that still exist when
  // the question is sent, not from a text kept since they were attached.
  await act(() => actions.deleteMeeting('m2'))
  await ask('Сравни')
  expect(service.requests).toMatchObject([{ context: expect.stringContaining('Планёрка') }])
  expect(service.requests[0]?.context).not.toContain('Ретро')
})

test('Enter sends, but not with Shift or while a word is being composed', async () => {
  const { service } = await renderPanel()
  field().focus()
  type(field(), 'раз\nдва')
  press('Enter', { shiftKey: true })
  press('Enter', { isComposing: true })
  // Sending empties the field, so an unchanged text shows that neither key press sent it.
  expect(field().value).toBe('раз\nдва')
  press('Enter')
  await settle()
  expect(service.requests).toMatchObject([{ query: 'раз\nдва' }])
  expect(field().value).toBe('')
})

test('"@" offers the meetings by their letters, and attaches one only once', async () => {
  await renderPanel({ state: { meetings: [aMeeting(), aMeeting({ id: 'm2', title: 'Ретро' })] } })
  // The letters of "РТР" occur in that order in "Ретро" but not in "Планёрка", which leaves one
  // row. The empty search of the second round lists both, and the same meeting is picked again.
  for (const search of ['РТР', '']) {
    type(field(), 'Сравни с @')
    type(screen.getByPlaceholderText('Поиск записей…'), search)
    expect(screen.queryAllByRole('button', { name: /Планёрка/ })).toHaveLength(search ? 0 : 1)
    await click(button(/Ретро.*Без проекта · 22 сентября/))
  }
  expect(field().value).toBe('Сравни с ')
  expect(document.activeElement).toBe(field())
  // One removal clears the meeting, so the second pick did not add it twice.
  await click(button('Убрать запись'))
  expect(screen.queryByText('Ретро')).toBeNull()
})

test('the models are listed by cost, and cannot be changed during a question', async () => {
  const { service } = await renderPanel()
  const picker = screen.getByRole<HTMLButtonElement>('combobox', { name: 'Выбор модели' })
  await click(picker)
  const options = screen.getAllByRole('option')
  expect(options.map(({ textContent }) => textContent)).toEqual(['Swift', 'Even×1,2', 'Deep×4'])
  await click(screen.getByRole('option', { name: /Deep/ }))
  // The question is never answered here, so it is still pending when the picker is checked.
  await ask('вопрос')
  expect(service.requests).toMatchObject([{ model: 'deep' }])
  expect(picker.disabled).toBe(true)
})

test('the compact panel closes layer by layer', async () => {
  const { show, state } = await renderPanel({ state: { agentOpen: true } })
  show('compact')
  field().focus()
  await click(button('Прикрепить запись'))
  // The first Escape closes the picker alone; the second reaches the rail and closes the panel.
  press('Escape')
  expect(screen.queryByPlaceholderText('Поиск записей…')).toBeNull()
  expect(state().agentOpen).toBe(true)
  press('Escape')
  expect(state().agentOpen).toBe(false)
  // Visibility is a prop in this setup, so the closed state does not hide the panel until the test
  // does.
  show('hidden')
  await vi.waitFor(() => expect(document.activeElement).toBe(button('Открыть')))
})

test('after an offline start only a panel that opens looks for the account, each time', async () => {
  // A stored session together with no account from getAuth makes up the offline start.
  vi.spyOn(pageObjects.keloAccount, 'hasSession').mockResolvedValue(true)
  const { kelo, show } = await renderPanel({
    api: { getAuth: async () => null },
    state: { guestMode: false },
  })
  // Forgets the calls made during the start, so that the counts below begin at zero. They are
  // running totals: hiding adds nothing, and each return to view adds one.
  kelo.getAuth.mockClear()
  for (const [how, looks] of [
    ['hidden', 0],
    ['docked', 1],
    ['hidden', 1],
    ['compact', 2],
  ] as const) {
    show(how)
    await settle()
    expect(kelo.getAuth).toHaveBeenCalledTimes(looks)
  }
})

test('an answer is parsed once per frame, however many deltas came, and nothing else is', async () => {
  const advance = fakeClock()
  const { service, state } = await renderPanel()
  await ask('раз')
  await service.answer('Готовый ответ')
  // Lets the first answer finish its reveal, so that no parse of it falls into the count.
  advance(1000)
  await ask('два')

  const shellState = state()
  const parsed = vi.mocked(readMarkdown).mockClear().mock
  for (let frame = 1; frame <= 3; frame += 1) {
    // Twenty deltas arrive before the clock moves by one frame of 16 ms, and the total of parses
    // must grow by just one.
    for (let delta = 0; delta < 20; delta += 1) await service.say('слово ')
    advance(16)
    expect(parsed.calls).toHaveLength(frame)
  }
  // Each parsed text begins with the "с" of "слово", so the finished answer, which begins with
  // "Г", was not parsed again.
  expect(parsed.calls.map(([, text]) => text[0])).toEqual(['с', 'с', 'с'])
  // The very same object: a streamed answer must not touch the app state, or everything that reads
  // it could render again.
  expect(state()).toBe(shellState)
})

test('the whole answer is copied while it is still being revealed, and marked for a moment', async () => {
  const advance = fakeClock()
  // The first write fails and the later ones succeed, so the copied question keeps its label while
  // the answer's changes.
  const write = vi.spyOn(pageObjects.keloClipboard, 'writeText').mockResolvedValueOnce(false)
  const { service } = await renderPanel()
  await ask('вопрос')
  await service.answer('**Весь** ответ')
  // The buttons are collected once, because a search by name would miss the one whose name has
  // changed.
  const copies = screen.getAllByRole('button', { name: 'Копировать' })
  const labels = () => copies.map(({ ariaLabel }) => ariaLabel)

  for (const copy of copies) {
    await click(copy)
    write.mockResolvedValue(true)
  }
  // The answer is copied as its Markdown source, asterisks included, although the clock has not
  // moved to reveal it.
  expect(write.mock.calls).toEqual([['вопрос'], ['**Весь** ответ']])
  expect(labels()).toEqual(['Копировать', 'Скопировано'])
  advance(1500)
  expect(labels()).toEqual(['Копировать', 'Копировать'])
})

// "05:12" becomes 5 × 60 + 12 = 312 seconds. The note has a time too, but a document has nothing
// to seek in, so its value stays null. The last two citations match no meeting in the state and
// remain plain text.
test('a citation seeks to its moment, a document just opens, and what is gone is no link', async () => {
  const meetings = [aMeeting(), aMeeting({ id: 'n1', kind: 'note' })]
  const { service, state } = await renderPanel({ state: { meetings } })
  await ask('вопрос')
  await service.answer('ответ', {
    budgetNote: 'cutoff',
    citation: [
      { meetingId: 'm1', title: 'Планёрка', tc: '05:12' },
      { meetingId: 'n1', title: 'Договор', tc: '00:30', kind: 'note' },
      { meetingId: 'deleted', title: 'Удалённая', tc: '00:10' },
      { meetingId: '', title: 'Давняя', tc: '—' },
    ],
  })
  expect(screen.getByText('Ответ прерван - бюджет закончился')).toBeDefined()
  for (const title of ['Удалённая', 'Давняя']) {
    expect(screen.getByText(title).closest('button')).toBeNull()
  }

  await click(button(/Планёрка/))
  expect(state()).toMatchObject({ selectedMeetingId: 'm1', pendingSeekSeconds: 312 })
  await click(button('Документ: Договор'))
  expect(state()).toMatchObject({ selectedMeetingId: 'n1', pendingSeekSeconds: null })
})

describe('the switcher', () => {
  const titleField = () => screen.getByRole('textbox', { name: 'Название чата' })

  async function openList() {
    // The id equals the title, so the first argument of a recorded call tells which chat was
    // meant.
    const rows = ['Итоги', 'Планы'].map((title) => ({ id: title, title, updatedAt: Date.now() }))
    const panel = await renderPanel({ api: { listAgentConversations: async () => rows } })
    await click(button('История чатов'))
    return panel
  }

  async function choose(item: string): Promise<void> {
    await click(button('Действия с чатом «Итоги»'))
    await click(screen.getByRole('menuitem', { name: item }))
  }

  test('renames once, trimmed, and takes back a title that is refused', async () => {
    const { kelo } = await openList()
    const renames = lateAnswers(kelo.renameAgentConversation)
    // A blank title, one that is unchanged after trimming and one left with Escape send nothing.
    // Only the last round reaches the service, as "Новое".
    for (const [typed, key] of [
      ['  ', 'Enter'],
      ['Итоги ', 'Enter'],
      ['Отменённое', 'Escape'],
      [' Новое ', 'Enter'],
    ] as const) {
      await choose('Переименовать')
      type(titleField(), typed)
      press(key)
    }
    expect(kelo.renameAgentConversation.mock.calls).toEqual([['Итоги', 'Новое']])
    // The row bears the new title before the service has answered; the refusal below then brings
    // the old one back.
    await vi.waitFor(() => expect(document.activeElement).toBe(button('Действия с чатом «Новое»')))
    await renames.refuse(0, 'database is locked')
    expect(button(/^Итоги/)).toBeDefined()
  })

  // Leaving the docked panel closes the list, but a title being typed is saved, not dropped. When
  // the panel is docked again, the list stays closed.
  test.each(['hidden', 'compact'] as const)(
    'keeps a typed title when the panel turns %s',
    async (how) => {
      const { kelo, show } = await openList()
      await choose('Переименовать')
      type(titleField(), 'Бюджет')
      show(how)
      if (how === 'compact')
        await vi.waitFor(() => expect(document.activeElement).toBe(button('История чатов')))
      show('docked')
      expect(screen.queryByText('+ Новый чат')).toBeNull()
      expect(kelo.renameAgentConversation.mock.calls).toEqual([['Итоги', 'Бюджет']])
    },
  )

  test('deletes only when confirmed, restores a row that stays, and closes layer by layer', async () => {
    const { kelo } = await openList()
    const deletions = lateAnswers(kelo.deleteAgentConversation)
    await choose('Удалить')
    // Focus starts on the harmless choice, so a stray Enter deletes nothing.
    expect(document.activeElement).toBe(button('Отмена'))
    press('Escape')
    expect(document.activeElement).toBe(button('Действия с чатом «Итоги»'))

    await choose('Удалить')
    await click(button('Удалить'))
    // The row goes before the service answers and returns when the deletion is refused.
    expect(screen.queryByText('Итоги')).toBeNull()
    await deletions.refuse(0, 'database is locked')
    expect(button(/^Итоги/)).toBeDefined()
    // The round that ended with Escape sent no request.
    expect(kelo.deleteAgentConversation).toHaveBeenCalledOnce()

    press('Escape')
    expect(document.activeElement).toBe(button('История чатов'))
  })
})
