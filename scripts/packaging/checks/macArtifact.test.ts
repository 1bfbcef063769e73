/*
 * Runs the macOS bundle check over a made-up bundle in a temporary folder, with scripted answers
 * in place of the system tools. `check` lays out a bundle with nothing amiss, merges in the files
 * and tool answers that a case changes, and returns the findings along with the recorded command
 * lines. The cases then compare the errors, whose order counts.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { type Files, machO, writeFiles } from '../../../test/support/release/binaries.ts'
import { scriptedTools, type ToolAnswers } from '../../../test/support/release/tools.ts'
import { tempDir } from '../../../test/support/tempDir.ts'
import { verifyMacArtifact } from './macArtifact.ts'

const MODULES = 'Resources/app.asar.unpacked/node_modules'
const FFMPEG = `${MODULES}/ffmpeg-static/ffmpeg`
const ONNX = `${MODULES}/onnxruntime-node/bin/napi-v6/darwin/x64/onnxruntime_binding.node`
const VECTORS = `${MODULES}/sqlite-vec-darwin-x64/vec0.dylib`
const FAILS = { status: 1, stderr: 'no' }

/**
 * `changes` and `answers` are spread last, so a case overrides a default by repeating its key. A
 * file given as `undefined` counts as absent.
 */
function check(changes: Files, answers: ToolAnswers, arch = 'x64') {
  const dist = tempDir()
  writeFiles(path.join(dist, 'mac/Кело.app/Contents'), {
    'MacOS/Кело': machO('x64'),
    'Frameworks/Electron Framework.framework/Electron Framework': machO('x64'),
    [`${MODULES}/better-sqlite3/prebuilds/darwin-x64.node`]: machO('x64'),
    [FFMPEG]: machO('x64'),
    [ONNX]: machO('x64'),
    [`${MODULES}/sherpa-onnx-darwin-x64/sherpa-onnx.node`]: machO('x64'),
    [VECTORS]: machO('x64'),
    'Resources/demo/demo-intro.wav': '',
    'Resources/Assets.car': 'catalog',
    ...changes,
  })
  // The defaults are awkward on purpose: `codesign` fails yet names the authority, `plutil` ends
  // its value with a newline, and the catalog's first entry has no type. A sound bundle must pass
  // all the same.
  const { run, calls } = scriptedTools({
    codesign: { status: 1, stderr: 'Authority=Developer ID Application: Kelo' },
    plutil: { stdout: 'Kelo\n' },
    assetutil: { stdout: '[{}, {"AssetType":"IconImageStack","Name":"Kelo"}]', stderr: 'noise' },
    ...answers,
  })
  return { ...verifyMacArtifact(arch, dist, run), calls }
}

test('a sound bundle passes, assessed as a quarantined copy that is then removed', () => {
  const { errors, checked, calls } = check({}, {})
  // The recorded line reads `ditto <bundle> <copy>`, so the copy is its third word. This holds
  // only while neither path has a space in it.
  const copy = calls.find((line) => line.startsWith('ditto'))?.split(' ')[2] ?? ''

  // Seven is the main executable, the framework and five native modules.
  expect([errors, checked.length]).toEqual([[], 7])
  expect(calls).toContain(`xattr -w com.apple.quarantine 0081;00000000;Safari;; ${copy}`)
  expect(calls).toContain(`xcrun spctl -a -vvv -t execute ${copy}`)
  expect(fs.existsSync(path.dirname(copy))).toBe(false)
})

test("the other architecture's bundle is not taken for this one", () => {
  // The bundle lies in `mac`, while arm64 is looked for in `mac-arm64`, so the check must stop
  // before it runs a tool.
  expect(check({}, {}, 'arm64')).toMatchObject({
    errors: [expect.stringContaining('build it first')],
    calls: [],
  })
})

test.each<[string[], Files, ToolAnswers]>([
  [
    ['got:\n(no output)', 'stapler validate (.app): failed', 'rejected:\nno', 'x64, got arm64'],
    { [FFMPEG]: machO('arm64') },
    { codesign: {}, xcrun: FAILS },
  ],
  [['ditto (copy .app for quarantine test)'], {}, { ditto: FAILS, 'xcrun spctl': FAILS }],
  [['missing main executable'], { 'MacOS/Кело': undefined }, {}],
  [['missing sqlite-vec-darwin-x64'], { [VECTORS]: undefined }, {}],
  [['vec0.dylib: expected x64, got arm64'], { [VECTORS]: machO('arm64') }, {}],
  [['missing onnxruntime-node'], { [ONNX]: undefined }, {}],
  [['missing Contents/Resources/demo'], { 'Resources/demo/demo-intro.wav': undefined }, {}],
  [['not packaged) — run `npm run icon:car`'], { 'Resources/Assets.car': '' }, {}],
  [['Info.plist has no CFBundleIconName'], {}, { plutil: FAILS }],
  [['could not read the catalog'], {}, { assetutil: { stdout: 'not JSON' } }],
  [['no app icon named "NoSuchIcon"'], {}, { plutil: { stdout: 'NoSuchIcon' } }],
])('reports %j', (problems, changes, answers) => {
  // The whole list is compared, so an extra problem fails a case as surely as a lacking one. In
  // the `ditto` case `spctl` would fail too, yet only the first failure is expected.
  expect(check(changes, answers).errors).toEqual(
    problems.map((problem) => expect.stringContaining(problem)),
  )
})
