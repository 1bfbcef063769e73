/*
 * Checks the transcript file in three steps: its text, its name and the way it reaches the disk.
 * The first two are pure functions compared with expected strings. The saving tests work in real
 * temporary folders, since links, renames and half-written files are what matters there.
 */
import fs from 'node:fs'
import path from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { aSegment, aSpeaker } from '../../../../test/support/builders.ts'
import { tempDir } from '../../../../test/support/tempDir.ts'
import { createFileDelivery } from './fileDelivery.ts'
import { sanitizeFilename } from './fileName.ts'
import { buildTranscriptTxt } from './transcriptTxt.ts'

test('each turn stands under its speaker, or under the fallback for one without a name', () => {
  const speakers = [aSpeaker({ id: 'a', name: ' Анна ' }), aSpeaker({ id: 'b', name: ' ' })]
  // The id 'gone' belongs to no speaker. It shows the same fallback as the nameless 'b' before it
  // and still opens a turn of its own, because turns are told apart by id and not by the shown
  // name.
  const segments = ['a', 'a', 'b', 'gone', 'a'].map((speakerId, index) =>
    aSegment({ speakerId, tc: `00:0${index}`, text: '<&>' }),
  )
  expect(buildTranscriptTxt({ speakers, segments }, 'Встреча', 'Участник')).toBe(`Встреча


Анна:
[00:00] <&>
[00:01] <&>

Участник:
[00:02] <&>

Участник:
[00:03] <&>

Анна:
[00:04] <&>
`)
})

// The length is cut before the end is trimmed: 79 letters and a space make 80 code points, and the
// space then goes. An emoji counts as one, though it takes two UTF-16 units. COM10 is no device
// name, as only one digit may follow.
test.each([
  ['a\\b/c:d*e?f"g<h>i|j', 'a b c d e f g h i j'],
  ['a\0\r\n\x7f\x85b\u202ec\u2066\u2028\ufeffd', 'a b c d'],
  ['../. ./Итоги...  ', 'Итоги'],
  [`${'я'.repeat(79)} .x`, 'я'.repeat(79)],
  ['😀'.repeat(100), '😀'.repeat(80)],
  ['com9', '_com9'],
  ['CON .x', '_CON .x'],
  ['COM10', 'COM10'],
  ['.. /*', 'fallback'],
])('a title becomes a safe file name (%#)', (title, stem) => {
  expect(sanitizeFilename(title, 'fallback')).toBe(stem)
})

describe('saving', () => {
  function setUp() {
    const folder = tempDir()
    const target = path.join(folder, 'a.txt')
    return { folder, target, files: createFileDelivery(() => folder) }
  }

  test('replaces a planted link without following it', async () => {
    const { target, files } = setUp()
    const victim = path.join(tempDir(), 'victim')
    fs.writeFileSync(victim, 'precious')
    fs.symlinkSync(victim, target)
    await files.saveTranscript('a.txt', 'new')
    expect([victim, target].map((file) => fs.readFileSync(file, 'utf8'))).toEqual([
      'precious',
      'new',
    ])
  })

  test('leaves one whole file after overlapping saves', async () => {
    const { folder, target, files } = setUp()
    // Either save may win, but the text must not be a mixture, and no temporary file may remain.
    await Promise.all(['a', 'bb'].map((content) => files.saveTranscript('a.txt', content)))
    expect(fs.readdirSync(folder)).toEqual(['a.txt'])
    expect(['a', 'bb']).toContain(fs.readFileSync(target, 'utf8'))
  })

  test('keeps the earlier file whole when the disk fills up, or a folder is in the way', async () => {
    const { folder, target, files } = setUp()
    await files.saveTranscript('a.txt', 'earlier')
    // Fails once, after leaving a partial file at the path it was given. The listing below shows
    // that this remnant is cleaned up.
    vi.spyOn(fs.promises, 'writeFile').mockImplementationOnce(async (file) => {
      fs.writeFileSync(String(file), 'cut o')
      throw new Error('disk full')
    })
    await expect(files.saveTranscript('a.txt', 'cut off')).rejects.toThrow('disk full')
    // A folder cannot be replaced by a file, so here the write succeeds and the final rename
    // fails.
    fs.mkdirSync(path.join(folder, 'b.txt'))
    await expect(files.saveTranscript('b.txt', 'text')).rejects.toThrow()

    expect(fs.readdirSync(folder)).toEqual(['a.txt', 'b.txt'])
    expect(fs.readFileSync(target, 'utf8')).toBe('earlier')
    // The path moves on only after a successful save, so two failures leave it at the earlier
    // file.
    expect(files.lastPath()).toBe(target)
  })
})
