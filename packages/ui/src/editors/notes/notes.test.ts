/*
 * Checks the commands and rules of the notes editor on bare editor state, without a DOM. `open`
 * builds a state with history and the rules plugin, and its helpers feed transactions into one
 * shared `state`, so each step of a test starts from what the rules made of the step before. Tests
 * change `world` between steps to move the clock or to begin and end a composition. The last test
 * stands apart and compares two lists of notes through `diffNotes`.
 */
import { history, undo } from '@tiptap/pm/history'
import { type Command, EditorState, TextSelection, type Transaction } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { blocksOf } from '../document.ts'
import {
  cleanupTransaction,
  enterCommand,
  mergeBackward,
  mergeForward,
  pasteTransaction,
  prefixTransaction,
} from './commands.ts'
import { diffNotes } from './diffNotes.ts'
import { docToNotes, type Notes, notesToDoc } from './model.ts'
import { LEFT_META, notesRulesPlugin, SYNC_META } from './rules.ts'

const TERMS = { id: 'a', text: 'сроки QA', type: 'task', atSec: 130 } as const
const BUDGET = { id: 'b', text: 'бюджет', type: 'question', atSec: 240 } as const

/** The editor without a view. New ids are n1, n2 and so on, starting with the input note's. */
function open(notes: Notes, maxChars = 2500) {
  const world = { clock: 400, composing: false, ids: 0 }
  const mintId = () => `n${++world.ids}`
  const rules = notesRulesPlugin({
    mintId,
    maxChars: () => maxChars,
    stampTime: () => world.clock,
    isComposing: () => world.composing,
  })
  let state = EditorState.create({ doc: notesToDoc(notes, mintId), plugins: [history(), rules] })
  const apply = (tr: Transaction) => {
    // A transaction that the rules refuse leaves the state as it was, and those they append are
    // already in the result.
    state = state.apply(tr)
  }
  const press = (command: Command) => command(state, apply)

  return {
    world,
    press,
    enter: () => press(enterCommand(mintId)),
    select(index: number, from: number, to = from) {
      const start = (blocksOf(state.doc)[index]?.pos ?? 0) + 1
      apply(state.tr.setSelection(TextSelection.create(state.doc, start + from, start + to)))
    },
    type(text: string) {
      // Goes by code points, so an emoji comes as one key and not in halves.
      for (const key of text) apply(prefixTransaction(state, key) ?? state.tr.insertText(key))
    },
    erase: () => apply(state.tr.deleteSelection()),
    paste: (text: string) => apply(pasteTransaction(state, text, maxChars)),
    sync: () => apply(state.tr.setMeta(SYNC_META, true)),
    leave() {
      apply(state.tr.setMeta(LEFT_META, true))
      apply(cleanupTransaction(state, mintId))
    },
    blocks: () => state.doc.children.map((block) => block.textContent),
    notes: () => docToNotes(state.doc),
  }
}

test.each([
  [0, 8, ['сроки QA', 'x', 'бюджет', '']],
  [1, 6, ['сроки QA', 'бюджет', 'x']],
  [1, 0, ['сроки QA', 'x', 'бюджет', '']],
  [2, 0, ['сроки QA', 'бюджет', 'x']],
])('Enter twice in note %i at %i opens one new note', (index, offset, blocks) => {
  const editor = open([TERMS, BUDGET])
  editor.select(index, offset)
  editor.enter()
  editor.enter()
  editor.type('x')

  expect(editor.blocks()).toEqual(blocks)
  expect(editor.notes()).toContainEqual({ id: expect.stringMatching(/^n/), text: 'x', atSec: 400 })
})

test('a split keeps time and type on both parts, and a join keeps those of the upper note', () => {
  const editor = open([TERMS, BUDGET])
  editor.select(0, 5)
  editor.enter()
  // The empty note at the end took n1, so the lower part gets n2.
  expect(editor.notes()).toEqual([
    { ...TERMS, text: 'сроки' },
    { ...TERMS, id: 'n2', text: ' QA' },
    BUDGET,
  ])

  editor.press(mergeBackward)
  expect(editor.notes()).toEqual([TERMS, BUDGET])
  expect(editor.press(mergeForward)).toBe(false)

  editor.select(0, 8)
  editor.press(mergeForward)
  editor.select(0, 0)
  // There is no note above to join, yet the key counts as handled, which in the editor keeps the
  // base keymap from acting on it.
  expect(editor.press(mergeBackward)).toBe(true)
  expect(editor.notes()).toEqual([{ ...TERMS, text: 'сроки QAбюджет' }])
})

test('text that comes by a join is given no time', () => {
  const editor = open([{ id: 'a', text: 'без времени' }])
  editor.select(0, 0)
  editor.enter()
  // The join leaves one block fewer, by which the rules tell moved text from typed text. Otherwise
  // the note would get the time 400.
  editor.press(mergeForward)
  expect(editor.notes()).toEqual([{ id: 'n2', text: 'без времени' }])
})

test.each([
  ['?сроки+', { text: 'сроки+', type: 'question' }],
  ['!!', { text: '!', type: 'task' }],
  [' +', { text: ' +' }],
])('typing "%s" takes its time and type from the first key', (keys, note) => {
  const editor = open([])
  editor.world.clock = 0
  editor.type(keys.charAt(0))
  // A prefix or a space alone is not listed as a note, but it already fixes the time: 0 stays when
  // the clock moves to 60.
  expect(editor.notes()).toEqual([])

  editor.world.clock = 60
  editor.type(keys.slice(1))
  expect(editor.notes()).toEqual([{ id: 'n1', atSec: 0, ...note }])
})

test('an erased note starts anew, comes back by undo, and goes when the caret or focus leaves', () => {
  const editor = open([TERMS, BUDGET])
  editor.select(1, 0, 6)
  editor.erase()
  editor.type('x')
  expect(editor.notes()).toEqual([TERMS, { ...BUDGET, text: 'x', atSec: 400 }])

  while (editor.press(undo));
  expect(editor.notes()).toEqual([TERMS, BUDGET])

  // Undo has also restored the selection of the second note's text, so this erases it again.
  editor.erase()
  editor.select(0, 0, 8)
  expect(editor.blocks()).toEqual(['сроки QA', ''])
  editor.erase()
  editor.leave()
  expect(editor.blocks()).toEqual([''])

  while (editor.press(undo));
  expect(editor.notes()).toEqual([TERMS, BUDGET])
})

test.each([
  ['1\r\n2\u20283 45', '1\n2\n3'],
  ['1234😀', '1234'],
  ['!', '!'],
])('pasting %j into room for five gives %j', (pasted, text) => {
  // The first note takes 8 of the 13. An emoji counts as two, so after "1234" it would make six
  // and is dropped whole.
  const editor = open([TERMS], 13)
  editor.select(1, 0)
  editor.paste(pasted)
  expect(editor.notes()).toEqual([TERMS, { id: 'n1', text, atSec: 400 }])
})

test('a list over the budget is kept whole and can shrink but not grow', () => {
  const editor = open([TERMS], 5)
  editor.type('x')
  editor.paste('x')
  editor.select(0, 0, 2)
  // The first C replaces two letters and leaves 7 characters. The second would make 8, above both
  // the budget of 5 and the present 7, so it is refused.
  editor.type('CC')
  expect(editor.blocks()).toEqual(['Cоки QA', ''])
})

test('a composition may pass the budget, and is clipped by whole characters when it ends', () => {
  const editor = open([TERMS], 12)
  editor.select(1, 0)
  editor.world.composing = true
  editor.type('я😀😀😀')
  expect(editor.notes()).toEqual([TERMS, { id: 'n1', text: 'я😀😀😀' }])

  editor.world.composing = false
  // 8 + 7 is 3 over the budget of 12. Cutting 3 would split the second emoji, so 4 go.
  editor.sync()
  expect(editor.notes()).toEqual([TERMS, { id: 'n1', text: 'я😀', atSec: 400 }])
})

test.each<[Notes, string[]]>([
  [[TERMS, BUDGET], []],
  [[{ ...TERMS, text: 'сроки QAбюджет' }], ['merged']],
  [[TERMS], ['removed']],
  [
    [TERMS, { id: 'b', text: 'бюджет' }, { id: 'c', text: 'ещё' }],
    ['added', 'retyped'],
  ],
])('tells what kinds of edit led to %j', (after, kinds) => {
  // The expected kinds must stand in the order of the keys that `diffNotes` returns.
  const flags = Object.entries(diffNotes([TERMS, BUDGET], after))
  expect(flags.filter(([, set]) => set).map(([kind]) => kind)).toEqual(kinds)
})
