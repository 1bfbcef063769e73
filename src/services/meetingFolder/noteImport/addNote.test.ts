/*
 * Adds documents to a test store and checks the note that comes back, what the agent's search
 * finds and what reaches the disk. A document is decoded, cut into chunks and stored with one
 * segment per chunk, so a wrong decoding or cut shows up in the segments. Refusals are thrown
 * before anything is stored, which is why the store can still be empty after them.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { openTestStore } from '../../../../test/support/archive/testStores.ts'
import { NOTE_MAX_BYTES, NoteEncodingError, NoteTooLargeError } from './noteContent.ts'

const request = { buffer: Buffer.from('текст'), title: 'Моя заметка', project: 'Релиз' }

test('keeps a document as a note, with its files, and the agent gets each matching chunk', async () => {
  const store = openTestStore()
  const chunks = ['# План\r\nбюджет на май\r\n', '# Риски\r\nбюджет под угрозой']
  // The input has a byte-order mark and decomposed letters, such as the "й" of "май". The expected
  // chunks have neither, while their Windows line ends must survive.
  const note = store.addNote({
    ...request,
    buffer: Buffer.from(`\ufeff${chunks.join('')}`.normalize('NFD')),
  })

  expect(note).toMatchObject({ kind: 'note', group: 'Сегодня', hasAudio: false })
  expect(note.segments).toEqual(
    chunks.map((text, n) => ({ id: `${note.id}-s${n}`, speakerId: 'note-source', tc: '—', text })),
  )
  // One hit with two fragments: a second matching chunk must not be dropped. Sorting takes the
  // order of the matches out of the comparison.
  const [hit] = await store.searchForAgent({ query: 'бюджет', project: 'Релиз' })
  expect(hit?.fragments.map((fragment) => fragment.text).sort()).toEqual(chunks)

  await store.flush()
  const raw = path.join(store.meetingDir(note), 'transcript.raw.md')
  expect(fs.readFileSync(raw, 'utf8')).toContain('бюджет под угрозой')
})

test('dates a note in local time, by its start if it has one', () => {
  vi.stubEnv('TZ', 'America/Los_Angeles')
  const store = openTestStore()
  const dated = { ...request, date: '2026-01-05' }
  const startedAtUtc = '2026-09-23T01:00:00.000Z'

  // Read as midnight UTC, this date would be 4 January, 16:00 in Los Angeles.
  const untimed = store.addNote(dated)
  expect(untimed).toMatchObject({ date: '2026-01-05', time: '', durationMin: 0 })
  expect(untimed.startedAtUtc).toBeUndefined()
  // 01:00 UTC on the 23rd is 18:00 on the 22nd at UTC-7, and the start wins over the date given.
  expect(
    store.addNote({ ...dated, startedAtMs: Date.parse(startedAtUtc), durationMin: 30 }),
  ).toMatchObject({ date: '2026-09-22', time: '18:00–18:30', durationMin: 30, startedAtUtc })
})

test('refuses a document that is too large or not UTF-8, and leaves no trace of it', async () => {
  const store = openTestStore()
  const add = (buffer: Uint8Array) => () => store.addNote({ ...request, buffer })

  expect(add(Buffer.alloc(NOTE_MAX_BYTES + 1, 'a'))).toThrow(NoteTooLargeError)
  expect(add(Buffer.from([0xff, 0xfe, 0x00, 0x01]))).toThrow(NoteEncodingError)
  // Half of a two-byte letter: a truncated file is refused, not repaired.
  expect(add(Buffer.from('я').subarray(0, 1))).toThrow(NoteEncodingError)
  // These bytes are valid UTF-8. "plain" becomes five letters and five NULs, so 5 of 10 characters
  // remain without controls, under the 90% needed.
  for (const text of ['Привет', 'plain']) {
    expect(add(Buffer.from(text, 'utf16le'))).toThrow(NoteEncodingError)
  }
  await store.flush()
  expect(store.list()).toEqual([])
  expect(fs.readdirSync(store.baseDir())).toEqual([])

  // The cap itself is allowed, and text without an empty line stays one chunk, whatever its
  // length.
  expect(add(Buffer.alloc(NOTE_MAX_BYTES, 'a'))().segments).toHaveLength(1)
})
