/*
 * Checks which files addNote accepts as documents, and that a refused one leaves no trace.
 */
import { expect, test } from 'vitest'
import { PROJECT, testFacade } from '../../../../test/support/facade/testFacade.ts'

const LIMIT = 2 * 1024 * 1024

test('a Markdown or text file of up to 2 MiB becomes a searchable document', async () => {
  const { api, aNote } = testFacade()

  const note = await api.addNote(aNote('PLAN.MD'))
  // Exactly 2,097,152 bytes still pass; one byte more, as in the table below, does not.
  await api.addNote(aNote('largest.txt', ' '.repeat(LIMIT)))

  expect(note).toMatchObject({ kind: 'note', title: 'План', hasAudio: false })
  expect(await api.searchMeetings({ query: 'договор', project: PROJECT })).toHaveLength(1)
})

test.each([
  ['plan.docx', 'text', 'Можно добавить только файл в формате .md или .txt'],
  ['large.md', Buffer.alloc(LIMIT + 1, 'a'), 'Файл документа слишком большой (более 2 МБ)'],
  ['wide.md', Buffer.from([0xff, 0xfe, 0, 1]), 'Файл не в кодировке UTF-8'],
])('%s is refused, and nothing is stored', async (name, content, message) => {
  // The .docx holds valid text and fails by its extension alone. The byte 0xff cannot occur in
  // UTF-8.
  const { api, aNote, archiveAfterClose } = testFacade()

  await expect(api.addNote(aNote(name, content))).rejects.toThrow(message)

  // Looks at the archive after closing too, so a stray entry there would also fail the test.
  expect([await api.listMeetings(), await archiveAfterClose()]).toEqual([[], []])
})
