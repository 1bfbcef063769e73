/*
 * Proves that the printed lists fit the module they are meant for. The first test runs the script
 * on a made-up transcript, puts its output in place of the lists in a copy of the real module,
 * then compiles and imports that copy. The refusals are tested on `buildSnippets` directly, each
 * with the same transcript spoiled in one place.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { DEMO_NARRATION_CUES } from '../../src/shared/demo/narration.ts'
import { writeFiles } from '../../test/support/release/binaries.ts'
import { runScript } from '../../test/support/release/runScript.ts'
import { tempDir } from '../../test/support/tempDir.ts'
import { runTool } from '../lib/commands.ts'
import { ROOT } from '../lib/project.ts'
import { buildSnippets, type InputSegment } from './author-demo-cues.ts'

/**
 * Ten paragraphs that cover the edge cases: segments out of order, quotes, an empty text, a
 * fraction of a second, and a last start past one hour. The `tc` of "59:00" must lose to the
 * `startSec` beside it.
 */
const GROUPS: InputSegment[][] = [
  [
    { startSec: 4.2, text: ' Я "создатель". ' },
    { tc: '00:00', text: '' },
    { tc: '00:09', text: 'Привет!' },
  ],
  ...[12.7, 23, 35, 52, 70, 74, 82, 88].map((startSec) => [{ startSec, tc: '59:00', text: 'Да' }]),
  [{ tc: '1:02:03', text: 'Пока' }],
]

test("its output compiles in place of the demo meeting's two lists", async () => {
  const folder = writeFiles(tempDir(), { 'segments.json': JSON.stringify(GROUPS) })
  const input = path.join(folder, 'segments.json')
  const { stdout } = await runScript(['demo/author-demo-cues', '--', input])

  const source = fs.readFileSync(path.join(ROOT, 'src/shared/demo/narration.ts'), 'utf8')
  // Cuts each list from its `export const DEMO_` line to the first line that is only a bracket.
  // The rest of the module stays, so the output is checked against its real types.
  writeFiles(folder, {
    'narration.ts': source.replace(/^export const DEMO_\w+: .*?^\]$/gms, '') + stdout,
    'tsconfig.json': '{ "compilerOptions": { "noEmit": true, "strict": true, "types": [] } }',
  })
  const tsc = path.join(ROOT, 'node_modules/typescript/bin/tsc')
  expect(runTool(process.execPath, [tsc, '-p', folder])).toMatchObject({ status: 0, stdout: '' })

  const pasted = await import(path.join(folder, 'narration.ts'))
  // The fraction is dropped, so 12.7 gives 12, and 1:02:03 gives 3600 + 120 + 3 = 3723.
  const starts = [0, 12, 23, 35, 52, 70, 74, 82, 88, 3723]
  expect(pasted.DEMO_NARRATION_CUES).toEqual(
    DEMO_NARRATION_CUES.map(({ hint }, index) => ({ startSec: starts[index], hint })),
  )
  expect(pasted.DEMO_PARAGRAPHS[0]).toEqual({ tc: '00:00', text: 'Я "создатель". Привет!' })
  // Minutes run on past 59 instead of turning into hours.
  expect(pasted.DEMO_PARAGRAPHS[9].tc).toBe('62:03')
})

// Paragraph 4 is given the 23 seconds at which paragraph 3 starts, so an equal start is refused
// too. "12:5" fails for its single digit of seconds.
test.each([
  ['expected 10 paragraphs, got 9', GROUPS.slice(1)],
  ['paragraph 2 has no segments', GROUPS.with(1, [])],
  ['paragraph 4 does not start after paragraph 3', GROUPS.with(3, [{ startSec: 23, text: '' }])],
  ['segment needs startSec (number) or tc', GROUPS.with(1, [{ tc: '12:5', text: '' }])],
])('refuses with "%s"', (message, groups) => {
  expect(() => buildSnippets(groups)).toThrow(message)
})
