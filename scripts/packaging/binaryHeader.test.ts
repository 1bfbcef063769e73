/*
 * Checks the header readers against real prebuilt binaries of six targets, then against short
 * hand-made headers that are foreign, cut or empty.
 */
import path from 'node:path'
import { expect, test } from 'vitest'
import { machO, pe } from '../../test/support/release/binaries.ts'
import { ROOT } from '../lib/project.ts'
import { detectBinaryArch, detectBinaryTarget, readHead } from './binaryHeader.ts'

const hex = (text: string) => Buffer.from(text, 'hex')

test.each(['darwin', 'win32', 'linux'].flatMap((os) => ['arm64', 'x64'].map((arch) => [os, arch])))(
  "reads SQLite's real binary for %s %s",
  (system, arch) => {
    const file = `node_modules/better-sqlite3/prebuilds/${system}-${arch}.node`
    const head = readHead(path.join(ROOT, file))

    // Only `detectBinaryTarget` knows ELF, so for Linux the other function must give nothing.
    expect(detectBinaryTarget(head)).toBe(`${system}/${arch}`)
    expect(detectBinaryArch(head)).toBe(system === 'linux' ? undefined : arch)
  },
)

// The cuts fall inside the field that names the processor: a Mach-O needs 8 bytes and gets 7, and
// the PE ends after the first of that field's two bytes.
test.each([
  ['a big-endian Mach-O', hex('feedfacf0100000c'), 'arm64'],
  ['a universal binary', hex('cafebabe0100000c'), undefined],
  ['32-bit ARM', hex('cffaedfe0c000000'), undefined],
  ['a cut Mach-O', machO('x64').subarray(0, 7), undefined],
  ['a cut PE', pe('x64').subarray(0, 69), undefined],
  ['an i386 PE', Buffer.concat([pe('x64').subarray(0, 68), hex('4c01')]), undefined],
  ['"MZ" alone', Buffer.from('MZ'), undefined],
  ['nothing', hex(''), undefined],
])('reads %s', (_, head, arch) => {
  expect(detectBinaryArch(head)).toBe(arch)
})
