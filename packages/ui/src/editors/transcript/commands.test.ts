/*
 * Tests the commands that split, join and reassign turns, without a view. Each case writes its
 * turns as short strings with the caret marked in them; a helper builds a document and selection,
 * runs the command and writes the outcome in the same notation, or gives false when the command
 * declines. Expected ids, speakers and timecodes thus stand beside the text, and the caret is
 * checked along with them.
 */
import { getSchema } from '@tiptap/core'
import { type Command, EditorState, TextSelection } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { glueBackward, glueForward, glueWithPrevious, reassign, splitTurn } from './commands.ts'
import { plainExtensions } from './extensions.ts'
import { groupRuns, identifyRuns } from './runs.ts'
import { createSegmentCodec, type Segments } from './segments.ts'

const schema = getSchema(plainExtensions('note', () => 'text'))

/** Turns are written "id speaker timecode text"; "|" marks the caret, or both ends of a range. */
function run(command: Command, turns: string[]): string[] | false {
  const segments: Segments = turns.map((turn) => {
    const [id = '', speakerId = '', tc = '', ...words] = turn.split(' ')
    return { id, speakerId, tc, text: words.join(' ') }
  })
  const codec = createSegmentCodec(schema, () => 's0')
  const doc = codec.toDoc(segments)
  const bars: number[] = []
  doc.descendants(({ text = '' }, pos) => {
    for (const { index } of text.matchAll(/\|/g)) bars.push(pos + index)
  })

  let state = EditorState.create({ doc })
  const { tr } = state
  // Deletes from the last bar to the first, so that the positions still to be used stay valid.
  for (const pos of bars.toReversed()) tr.delete(pos, pos + 1)
  // Each bar moves left by the number of bars before it: bars found at 3 and 6 become a range from
  // 3 to 5. Without a bar the caret goes to 1, and with one both ends are the same.
  const [from = 1, to = from] = bars.map((pos, index) => pos - index)
  state = state.apply(tr.setSelection(TextSelection.create(tr.doc, from, to)))

  if (!command(state, (change) => (state = state.apply(change)))) return false
  // Shows where the command left the caret.
  state = state.apply(state.tr.insertText('|'))
  // Newly made ids are random, so they are replaced by "new" to be comparable.
  return codec
    .toSegments(groupRuns(state.doc), [])
    .map(({ id, speakerId, tc, text }) =>
      [id.replace(/^seg-.{36}$/, 'new'), speakerId, tc, text].join(' '),
    )
}

test.each([
  [['a s1 00:05 Д|а'], ['a s1 00:05 Д', 'new s1 16:02 |а']],
  [['a s1 00:05 |Да'], ['new s1 00:05 ', 'a s1 00:05 |Да']],
  [['a s1 00:00 аб|вг|де'], ['a s1 00:00 аб', 'new s1 16:00 |де']],
  [
    ['a s1 00:00 аб\n\nв|г\n\nде', 'b s2 00:10 Да'],
    ['a s1 00:00 аб\n\nв', 'new s1 00:05 |г\n\nде', 'b s2 00:10 Да'],
  ],
])('Enter splits %j', (before, after) => {
  // 1920 seconds is the end of the last turn, and the new timecode follows the share of text
  // before the caret. Half of "Да" from 00:05 gives 5 + 1915 / 2 = 962.5, shown as 16:02. Where
  // another turn follows, its start is the end instead: half of 0 to 10 seconds gives 00:05.
  expect(run(splitTurn(1920), before)).toEqual(after)
})

test.each([
  [['a s1 00:01 Привет', 'b s2 00:05 |Да\n\nещё'], ['a s1 00:01 Привет |Да\n\nещё']],
  [['a s1 00:01 Привет ', 'b s2 00:05 |Да'], ['a s1 00:01 Привет |Да']],
  [['a s1 00:01 Привет\n', 'b s2 00:05 |Да'], ['a s1 00:01 Привет\n|Да']],
  [['a s1 00:01 ', 'b s2 00:05 |Да'], ['a s1 00:01 |Да']],
  [['a s1 00:01 |Привет'], false],
  [['a s1 00:01 Привет\n\n|Да'], false],
  [['a s1 00:01 Привет', 'b s2 00:05 |Д|а'], false],
])('Backspace joins %j into %j', (before, after) => {
  // The joined turn keeps the id, speaker and timecode of the earlier one. A space goes in between
  // unless the earlier text is empty or already ends in white space. The command declines for a
  // range, in the first turn, and at a later paragraph of the same turn.
  expect(run(glueBackward, before)).toEqual(after)
})

test.each([
  [['a s1 00:01 Привет|', 'b s2 00:05 Да\n\nещё'], ['a s1 00:01 Привет| Да\n\nещё']],
  [['a s1 00:01 Привет\n\nвсем|', 'b s2 00:05 Да'], ['a s1 00:01 Привет\n\nвсем| Да']],
  [['a s1 00:01 |', 'b s2 00:05 Да'], false],
  [['a s1 00:01 Привет|\n\nвсем', 'b s2 00:05 Да'], false],
  [['a s1 00:01 Приве|т', 'b s2 00:05 Да'], false],
  [['a s1 00:01 Привет|'], false],
])('Delete joins %j into %j', (before, after) => {
  // Here the caret stays in front of the added space. The command declines unless the caret is at
  // the very end of a turn that has text and a successor.
  expect(run(glueForward, before)).toEqual(after)
})

test.each([
  [['a s1 00:01 Привет', 'b s2 00:05 Да, |ещё'], ['a s1 00:01 Привет Да, |ещё']],
  [['a s1 00:01 При|вет', 'b s2 00:05 Да'], ['a s1 00:01 При|вет Да']],
  [['a s1 00:01 |Привет', 'b s2 00:05 Да'], ['a s1 00:01 Привет |Да']],
  [
    ['a s1 00:01 Привет', 'b s2 00:05 Да', 'c s1 00:09 По|ка'],
    ['a s1 00:01 Привет |Да', 'c s1 00:09 Пока'],
  ],
])('joining a turn to the one before keeps the caret of these two in %j', (before, after) => {
  // A caret at the very start of the first turn, or in a turn outside the pair, moves to the seam.
  expect(run(glueWithPrevious('b'), before)).toEqual(after)
})

test('reassigning to the same speaker or an unknown turn does nothing', () => {
  expect(run(reassign('a', 's1'), ['a s1 00:01 Да'])).toBe(false)
  expect(run(reassign('b', 's2'), ['a s1 00:01 Да'])).toBe(false)
})

test('repeated and missing ids give way to unique ones', () => {
  // Puts a paragraph without attributes behind the first one, then has the ids put right within
  // the same transaction.
  const insertStranger: Command = ({ tr }, dispatch) => {
    tr.insert(tr.doc.child(0).nodeSize, schema.node('paragraph', null, schema.text('чужой')))
    identifyRuns(tr, { segmentId: null, speakerId: null, tc: null })
    dispatch?.(tr)
    return true
  }
  const turns = ['a s1 00:01 |раз', 'a s1 00:02 два', 'b s2 00:03 три', 'a s1 00:04 четыре']

  // The stranger takes its speaker and timecode from the turn before it. Only the first holder of
  // "a" keeps that id.
  expect(run(insertStranger, turns)).toEqual([
    'a s1 00:01 |раз',
    'new s1 00:01 чужой',
    'new s1 00:01 два',
    'b s2 00:03 три',
    'new s1 00:04 четыре',
  ])
})
