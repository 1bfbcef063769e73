/*
 * Runs the autosave on a plain string and checks what is sent, what is shown and what a revert
 * brings back. `setUp` records loads and saves, and a save stays open until its `settle` is
 * called, so a test decides in which order overlapping saves end. `edit` changes the text and
 * commits it, as leaving the editor would; a test that sets editor.text itself leaves the edit
 * open.
 */
import { expect, test } from 'vitest'
import { createAutosave } from './autosave.ts'

/** An editor whose document is a string, with saves that the test settles by hand. */
function setUp(draft?: string) {
  const editor = { text: '', focused: false, loads: [] as string[] }
  const saves: {
    text: string
    isFurther: boolean
    settle(result: boolean | Error): Promise<void>
  }[] = []
  const autosave = createAutosave({
    stored: 'stored',
    draft,
    show(text) {
      editor.text = text
      editor.loads.push(text)
    },
    read: () => editor.text,
    equal: Object.is,
    isEditing: () => editor.focused,
    save(text, isFurther) {
      const { promise, resolve, reject } = Promise.withResolvers<boolean>()
      async function settle(result: boolean | Error) {
        if (result instanceof Error) reject(result)
        else resolve(result)
        // setImmediate fires after the pending promise callbacks, so the autosave has dealt with
        // the result before the test goes on.
        await new Promise(setImmediate)
      }
      saves.push({ text, isFurther, settle })
      return promise
    },
  })

  function edit(text: string) {
    editor.text = text
    return autosave.commit()
  }
  // Writes the text without going through `show`, so a revert leaves no trace in `loads`.
  function revert() {
    autosave.revert((before) => {
      editor.text = before
    })
  }
  return { editor, saves, autosave, edit, revert, sent: () => saves.map((save) => save.text) }
}

test.each([false, new Error('refused')])(
  'a save that ends in %s is reported, keeps the text and is sent again',
  async (failure) => {
    const { editor, saves, autosave, edit, sent } = setUp()
    const first = edit('typed')
    // The text has not changed since the first commit, so this sends nothing and gets the result
    // of the save under way.
    const whileSaving = autosave.commit()
    await saves[0]?.settle(failure)
    expect([await first, await whileSaving]).toEqual([false, false])

    // Waits behind the failed save. The second save then writes over it, so it is dropped and
    // never shown.
    autosave.receive('from elsewhere')
    const second = autosave.commit()
    await saves[1]?.settle(true)
    expect([await second, await autosave.commit()]).toEqual([true, true])
    expect([sent(), editor.text]).toEqual([['typed', 'typed'], 'typed'])
  },
)

test.each([true, false])(
  'the echo of an older save never replaces a newer text, whose save gives %s',
  async (result) => {
    const { editor, saves, autosave, edit, revert } = setUp()
    void edit('one')
    void edit('two')
    // Matches what the second save is writing over. Once that save succeeds the echo is discarded,
    // and if it fails the unsaved text keeps its place.
    autosave.receive('one')
    await saves[0]?.settle(true)
    await saves[1]?.settle(result)
    expect([editor.text, editor.loads]).toEqual(['two', ['stored']])

    // A refused text cannot be what a revert returns to, so it falls back to "one", which the
    // first save did store.
    revert()
    expect(editor.text).toBe(result ? 'two' : 'one')
  },
)

test('the failure of a save that a newer one has overtaken changes nothing', async () => {
  const { saves, autosave, edit, sent } = setUp()
  void edit('one')
  void edit('two')
  await saves[1]?.settle(true)
  // The older save ends last, but its result no longer counts: the state stays saved and the next
  // commit sends nothing.
  await saves[0]?.settle(false)
  expect([await autosave.commit(), sent()]).toEqual([true, ['one', 'two']])
})

test('new content waits for the focus to leave and for a save to end', async () => {
  const { editor, saves, autosave, edit } = setUp()
  editor.focused = true
  autosave.receive('new')
  expect(editor.text).toBe('stored')
  editor.focused = false
  // There is nothing to send, so the commit shows the waiting content instead, now that the focus
  // is gone.
  await autosave.commit()
  expect(editor.text).toBe('new')

  void edit('typed')
  // Arrives after the save was sent, so it is not among the texts being written over and is shown
  // when the save ends.
  autosave.receive('newer')
  expect(editor.text).toBe('typed')
  await saves[0]?.settle(true)
  expect(editor.text).toBe('newer')
})

// A draft starts in the failed state, which is why a commit sends it although nobody has edited
// it. The revert ends that state, so the commit after it has nothing to send.
test('a draft is shown as unsaved: a commit sends it, a revert gives it up', () => {
  const kept = setUp('draft')
  void kept.autosave.commit()
  expect(kept.sent()).toEqual(['draft'])

  const dropped = setUp('draft')
  dropped.revert()
  void dropped.autosave.commit()
  expect([dropped.editor.text, dropped.sent()]).toEqual(['stored', []])
})

test('a text that was saved during its edit goes back to what it was before, also in the store', async () => {
  const { editor, saves, autosave, revert, sent } = setUp()
  for (const [index, text] of ['one', 'two'].entries()) {
    editor.text = text
    autosave.saveMeanwhile()
    autosave.receive(text)
    // "one" is stored and "two" is refused. Neither was left by a commit, so the text to go back
    // to is still "stored".
    await saves[index]?.settle(text === 'one')
  }
  revert()
  // The store holds "one" by now, so the reverted text has to be sent like any other change.
  const saved = autosave.commit()
  await saves[2]?.settle(true)
  expect([await saved, sent(), editor.text]).toEqual([true, ['one', 'two', 'stored'], 'stored'])
  // The commit clears the mark only after sending, so even the save of the reverted text counts as
  // a further one.
  expect(saves.map(({ isFurther }) => isFurther)).toEqual([false, true, true])
  expect(editor.loads).toEqual(['stored'])
})

test('nothing is sent once the editor is gone', async () => {
  const { autosave, edit, sent } = setUp()
  autosave.stop()
  // The true is the result from before the stop. It does not mean that "typed" was stored.
  expect([await edit('typed'), sent()]).toEqual([true, []])
})
