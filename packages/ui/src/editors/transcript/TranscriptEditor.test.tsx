/*
 * Tests the transcript editor through React, from a change in the text to the segments handed to
 * the commit callback. A helper renders the component and returns ways to edit, rerender, flush
 * and unmount it. The cases cover what triggers a save (a flush, a change of view, a timer, the
 * page going away), what is left unsent, and how little of the text is rewritten.
 */
import { render, screen } from '@testing-library/react'
import type { TiptapEditorHTMLElement } from '@tiptap/core'
import type { Transaction } from '@tiptap/pm/state'
import { type ComponentProps, createRef, StrictMode } from 'react'
import { expect, test, vi } from 'vitest'
import { readParagraphs, writeParagraphs } from './markdown.ts'
import type { TranscriptEditorHandle } from './mountTranscript.ts'
import type { TranscriptSegment } from './segments.ts'
import { TranscriptEditor } from './TranscriptEditor.tsx'

// Keeps the real functions and records their calls, so that the first test can count them.
vi.mock('./markdown.ts', { spy: true })

type Props = Partial<ComponentProps<typeof TranscriptEditor>>

const HELLO = { id: 'g1', speakerId: 's1', tc: '00:01', text: 'Привет', ai: true }
const YES = { id: 'g2', speakerId: 's2', tc: '00:05', text: 'Да', ai: true }
const SEGMENTS = [HELLO, YES]

/**
 * Props given here hold for the whole test, while those given to a rerender hold for that render
 * only. A rerender without the variant therefore falls back to the first one.
 */
function show(props: Props = {}) {
  const ref = createRef<TranscriptEditorHandle>()
  const onCommit = vi.fn()
  const editor = (more: Props) => (
    <StrictMode>
      <TranscriptEditor
        ref={ref}
        variant="speaker"
        segments={SEGMENTS}
        textId="text"
        defaultSpeakerId="s1"
        speakerName={(id) => id}
        onCommit={onCommit}
        {...props}
        {...more}
      />
    </StrictMode>
  )
  const { rerender, unmount } = render(editor({}))

  function edit(change: (tr: Transaction) => void) {
    const textbox = screen.getByRole<TiptapEditorHTMLElement>('textbox')
    textbox.focus()
    const view = textbox.editor?.view
    if (!view) return
    // Taken after the focus, as a transaction has to start from the state that the view holds when
    // it is dispatched.
    const { tr } = view.state
    change(tr)
    view.dispatch(tr)
  }

  return {
    onCommit,
    edit,
    unmount,
    rerender: (more: Props) => rerender(editor(more)),
    flush: () => ref.current?.flush(),
    /** Replaces the first `length` characters of the transcript. */
    typeOver: (length: number, text: string) => edit((tr) => tr.insertText(text, 1, 1 + length)),
  }
}

test('typing and renaming touch no Markdown, and a commit writes only the edited turn, once', async () => {
  const { typeOver, rerender, flush } = show()
  // Forgets the calls made while mounting, so the counts below cover only what follows.
  vi.clearAllMocks()

  typeOver(0, 'Ну ')
  rerender({ speakerName: (id) => `Speaker ${id}` })
  expect(screen.getByRole('textbox').textContent).toBe('00:01Speaker s1Ну Привет00:05Speaker s2Да')
  expect(writeParagraphs).not.toHaveBeenCalled()

  await flush()
  // Nothing has changed since the first flush, so this one must write nothing more.
  await flush()
  expect(writeParagraphs).toHaveBeenCalledOnce()
  expect(readParagraphs).not.toHaveBeenCalled()
})

test.each([
  ['speaker', [YES]],
  ['plain', [{ ...HELLO, text: '', ai: false }, YES]],
] as const)('an erased turn of the %s view is saved as the view changes', (variant, saved) => {
  const { typeOver, rerender, onCommit } = show({ variant })
  // Removes all six letters of the first turn. The speaker view then drops the turn, while the
  // plain view keeps it with an empty text.
  typeOver(6, '')
  rerender({ variant: 'note' })
  expect(onCommit.mock.calls).toEqual([[saved, false]])
})

test.each<[string, (edit: Transaction) => void, string]>([
  [
    'a new paragraph',
    (edit) =>
      edit.insert(5, edit.doc.type.schema.node('paragraph', null, edit.doc.slice(1, 2).content)),
    'one\r\n\r\no\r\n\r\n\r\ntwo  \r\n',
  ],
  ['a lost line end', (edit) => edit.join(5), 'onetwo  \r\n'],
])('%s leaves the white space in the rest of a document alone', async (_, change, saved) => {
  // The paragraph of "one" takes positions 0 to 5, so the 5 in both changes is the border between
  // the two paragraphs.
  const texts = ['one\r\n\r\n\r\n', 'two  \r\n']
  const segments = texts.map((text, index) => ({ ...HELLO, id: `g${index}`, text }))
  const { edit, flush, onCommit } = show({ variant: 'note', segments })
  edit(change)
  await flush()
  const [committed]: TranscriptSegment[][] = onCommit.mock.lastCall ?? []
  // Only the joined text is compared; how it is divided among the segments is left open.
  expect(committed?.map(({ text }) => text).join('')).toBe(saved)
})

test('an empty transcript sends nothing by itself, and a meeting without speakers never does', async () => {
  const empty = show({ segments: [] })
  // The first editor has to go before the second is rendered, as edit looks for a single textbox
  // on the page.
  empty.unmount()
  const speakerless = show({ defaultSpeakerId: '' })
  speakerless.typeOver(0, 'x')

  expect(await speakerless.flush()).toBe(true)
  expect([empty.onCommit.mock.calls, speakerless.onCommit.mock.calls]).toEqual([[], []])
})

test('typing is saved within seconds, but no void in place of a text that is about to be replaced', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { typeOver, onCommit } = show({ segments: [HELLO] })
  // Leaves a lone space in place of the word, and a full minute must pass without a commit.
  typeOver(6, ' ')
  vi.advanceTimersByTime(60_000)
  expect(onCommit).not.toHaveBeenCalled()
  typeOver(1, 'Н')
  // Keys arrive every 100 ms for 5 seconds without a pause, so a save that waited for a pause
  // would not come. Each key replaces the letter by the same one, hence a single commit.
  for (let key = 0; key < 50; key += 1) {
    vi.advanceTimersByTime(100)
    typeOver(1, 'Н')
  }
  // Comes before the assertion, so that a failure cannot leave the fake timers to the next test.
  vi.useRealTimers()
  expect(onCommit.mock.calls).toEqual([[[{ ...HELLO, text: 'Н', ai: false }], false]])
})

test('typing is saved when the page goes away with the caret still in the text', () => {
  const { typeOver, onCommit } = show()
  typeOver(0, 'Ну ')
  window.dispatchEvent(new Event('pagehide'))
  // Checked right after the event, so the commit has to happen synchronously.
  expect(onCommit.mock.calls).toEqual([[[{ ...HELLO, text: 'Ну Привет', ai: false }, YES], false]])
})
