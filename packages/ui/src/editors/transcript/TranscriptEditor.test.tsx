import { render, screen } from '@testing-library/react'
import type { TiptapEditorHTMLElement } from '@tiptap/core'
import { type ComponentProps, createRef, StrictMode } from 'react'
import { expect, test, vi } from 'vitest'
import { readParagraphs, writeParagraphs } from './markdown.ts'
import type { TranscriptEditorHandle } from './mountTranscript.ts'
import { TranscriptEditor } from './TranscriptEditor.tsx'

vi.mock('./markdown.ts', { spy: true })

type Props = Partial<ComponentProps<typeof TranscriptEditor>>

const HELLO = { id: 'g1', speakerId: 's1', tc: '00:01', text: 'Привет', ai: true }
const YES = { id: 'g2', speakerId: 's2', tc: '00:05', text: 'Да', ai: true }
const SEGMENTS = [HELLO, YES]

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

  return {
    onCommit,
    unmount,
    rerender: (more: Props) => rerender(editor(more)),
    flush: () => ref.current?.flush(),
    /** Replaces the first `length` characters of the transcript. */
    typeOver(length: number, text: string) {
      const textbox = screen.getByRole<TiptapEditorHTMLElement>('textbox')
      textbox.focus()
      const view = textbox.editor?.view
      view?.dispatch(view.state.tr.insertText(text, 1, 1 + length))
    },
  }
}

test('typing and renaming touch no Markdown, and a commit writes only the edited turn, once', async () => {
  const { typeOver, rerender, flush } = show()
  vi.clearAllMocks()

  typeOver(0, 'Ну ')
  rerender({ speakerName: (id) => `Speaker ${id}` })
  expect(screen.getByRole('textbox').textContent).toBe('00:01Speaker s1Ну Привет00:05Speaker s2Да')
  expect(writeParagraphs).not.toHaveBeenCalled()

  await flush()
  await flush()
  expect(writeParagraphs).toHaveBeenCalledOnce()
  expect(readParagraphs).not.toHaveBeenCalled()
})

test.each([
  ['speaker', [YES]],
  ['plain', [{ ...HELLO, text: '', ai: false }, YES]],
] as const)('an erased turn of the %s view is saved as the view changes', (variant, saved) => {
  const { typeOver, rerender, onCommit } = show({ variant })
  typeOver(6, '')
  rerender({ variant: 'note' })
  expect(onCommit.mock.calls).toEqual([[saved]])
})

test('an empty transcript sends nothing by itself, and a meeting without speakers never does', async () => {
  const empty = show({ segments: [] })
  empty.unmount()
  const speakerless = show({ defaultSpeakerId: '' })
  speakerless.typeOver(0, 'x')

  expect(await speakerless.flush()).toBe(true)
  expect([empty.onCommit.mock.calls, speakerless.onCommit.mock.calls]).toEqual([[], []])
})

test('typing is saved when the page goes away with the caret still in the text', () => {
  const { typeOver, onCommit } = show()
  typeOver(0, 'Ну ')
  window.dispatchEvent(new Event('pagehide'))
  expect(onCommit.mock.calls).toEqual([[[{ ...HELLO, text: 'Ну Привет', ai: false }, YES]]])
})
