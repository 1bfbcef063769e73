/*
 * Runs the evaluation tool from end to end on a generated recording: export, a correction by hand,
 * a second export, the score and a failing child. The output folder guard and the option parser
 * are called directly.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { generatedModelsDir } from '../../test/support/generatedModels/modelsFolder.ts'
import { writeSampleRecording } from '../../test/support/generatedModels/speechWav.ts'
import { writeFiles } from '../../test/support/release/binaries.ts'
import { runScript } from '../../test/support/release/runScript.ts'
import { tempDir } from '../../test/support/tempDir.ts'
import { ROOT } from '../lib/project.ts'
import { parseOptions } from './commandLine.ts'
import { prepareOutputFolder } from './outputFolder.ts'

const run = (...args: string[]) => runScript(['diarization/diarization-eval', ...args])

test('a recording is exported, corrected by hand and scored', async () => {
  const wavs = tempDir()
  // The upper-case extension must still be found by the search for `.wav`.
  writeSampleRecording(path.join(wavs, 'sync.WAV'))
  // An earlier export with ordinary permissions is in the way, so the 0600 expected below must
  // hold for a replaced file as well.
  const out = writeFiles(tempDir(), { 'sync.tsv': 'an earlier export, readable by all' })
  const exportWith = (...more: string[]) =>
    run('export', '--wav', wavs, '--out', out, '--models', generatedModelsDir(), ...more)
  const [exported = '', reference = ''] = ['sync.tsv', 'ref.tsv'].map((name) =>
    path.join(out, name),
  )

  expect((await exportWith()).stdout).toMatch(/^file\twords\tspeakers\tms\nsync.tsv\t15\t2\t\d+\n$/)
  expect(fs.statSync(exported).mode & 0o777).toBe(0o600)
  const labels = fs.readFileSync(exported, 'utf8')
  expect(labels).toContain('\n5\t00:04\tда\ts2\t\n')

  // Fills the empty last column as a person would: a row ending in `s2` and a tab then ends in
  // `Борис`.
  fs.writeFileSync(reference, labels.replaceAll('s1\t', 's1\tАнна').replaceAll('s2\t', 's2\tБорис'))
  // This overwrites `sync.tsv` with one speaker at most, while the reference still names two.
  await exportWith('--ceiling', '1')
  const { stdout } = await run('score', '--pred', out, '--ref', reference)
  // 33.3% is 5 of the 15 words. `ref.tsv` lies in the same folder but gets no row, since the
  // reference is skipped.
  expect(stdout.trim().split('\n').slice(1)).toEqual(['sync.tsv\t15\t1\t2\t1\t33.3%'])

  expect(await exportWith('--diar-dir', wavs)).toMatchObject({
    status: 1,
    stderr: expect.stringMatching(/^diarization-eval: diarization child exited 1: .*ENOENT/),
  })
})

test('no way into the repository is taken for an output folder', () => {
  const link = path.join(tempDir(), 'link')
  // By its name the link is outside the repository; only the check on the real path can refuse it.
  fs.symlinkSync(path.join(ROOT, 'docs'), link, 'junction')

  // `..out` is a folder inside the root, although its relative path begins with two dots like one
  // that leads out.
  for (const folder of [ROOT, path.join(ROOT, '..out'), link]) {
    expect(() => prepareOutputFolder(folder), folder).toThrow('must be outside the git repo')
  }
  expect(fs.existsSync(path.join(ROOT, '..out'))).toBe(false)
})

test.each([
  ['wav a', 'Unexpected argument: wav'],
  ['--wav --out', 'Missing value for --wav'],
  ['--out a', '--wav is required'],
])('the options %s are refused', (line, message) => {
  expect(() => parseOptions(line.split(' ')).required('--wav')).toThrow(message)
})
