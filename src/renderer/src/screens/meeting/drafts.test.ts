/*
 * Pins down which of several overlapping saves may settle a draft: the newest, or none once the
 * text was replaced. Each test starts its saves with the outcome held back, ends them in a chosen
 * order, then looks at what is kept.
 */
import { expect, test } from 'vitest'
import { createDrafts } from './drafts.ts'

/**
 * The returned function settles the send and hands back the save itself, so awaiting it means the
 * draft is already updated.
 */
function startSave(drafts: ReturnType<typeof createDrafts<string>>, text: string) {
  const { promise, resolve } = Promise.withResolvers<boolean>()
  const done = drafts.save('m1', text, () => promise)
  return (saved: boolean) => {
    resolve(saved)
    return done
  }
}

test('the success of an older save does not forget a newer text, whose failure lasts', async () => {
  const drafts = createDrafts<string>()
  const [endFirst, endSecond] = [startSave(drafts, 'first'), startSave(drafts, 'second')]
  await endFirst(true)
  await endSecond(false)
  // The third attempt takes over the failed mark that the second one left.
  const endThird = startSave(drafts, 'third')
  expect(drafts.get('m1')).toEqual({ content: 'third', failed: true })

  await endThird(true)
  expect(drafts.get('m1')).toBeUndefined()
})

test('a save that fails after its text was replaced brings nothing back', async () => {
  const drafts = createDrafts<string>()
  const end = startSave(drafts, 'old')
  drafts.supersede('m1')
  await end(false)
  expect(drafts.get('m1')).toBeUndefined()
})
