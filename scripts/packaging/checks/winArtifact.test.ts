/*
 * Runs the Windows check over a made-up unpacked folder of small generated binaries, and over the
 * real ONNX Runtime files where imported libraries matter. `check` builds a complete folder,
 * merges in a case's changes and returns the findings. The C++ runtime test also follows the
 * repair, from the libraries found missing to the folder that `addCppRuntime` has completed.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { type Files, machO, pe, writeFiles } from '../../../test/support/release/binaries.ts'
import { recordedLog } from '../../../test/support/release/tools.ts'
import { tempDir } from '../../../test/support/tempDir.ts'
import { ROOT } from '../../lib/project.ts'
import { addCppRuntime, missingLibraries } from '../windowsLibraries.ts'
import { verifyWinArtifact } from './winArtifact.ts'

const SPEECH = 'node_modules/sherpa-onnx-node/node_modules/sherpa-onnx-win-x64'
const SQLITE = 'node_modules/better-sqlite3/prebuilds/win32-x64.node'
const FFMPEG = 'node_modules/ffmpeg-static/ffmpeg.exe'
const ONNX = 'node_modules/onnxruntime-node/bin/napi-v6/win32/x64'
/**
 * Read as the module loads, so without the Windows files of the installed package no test here can
 * start.
 */
const ONNX_FILES = Object.fromEntries(
  ['onnxruntime.dll', 'onnxruntime_binding.node', 'DirectML.dll', 'dxcompiler.dll', 'dxil.dll'].map(
    (name) => [`${ONNX}/${name}`, fs.readFileSync(path.join(ROOT, ONNX, name))],
  ),
)

function check(changes: Files) {
  // The speech package is nested one level deeper than the others, to show that depth does not
  // matter. The narration goes one folder up, beside the unpacked folder.
  const root = writeFiles(path.join(tempDir(), 'app.asar.unpacked'), {
    'node_modules/better-sqlite3/prebuilds/darwin-x64.node': machO('x64'),
    [`${ONNX}/onnxruntime_binding.node`]: pe('x64'),
    'node_modules/sqlite-vec-windows-x64/vec0.dll': pe('x64'),
    [`${SPEECH}/sherpa-onnx.node`]: pe('x64'),
    [`${SPEECH}/onnxruntime.dll`]: pe('x64'),
    [`${SPEECH}/sherpa-onnx-c-api.dll`]: pe('x64'),
    [SQLITE]: pe('x64'),
    [FFMPEG]: pe('x64'),
    '../demo/demo-intro.wav': '',
    ...changes,
  })
  return verifyWinArtifact(root)
}

test('a complete build passes, whatever else lies in it', () => {
  const { checked, errors } = check({})

  expect(errors).toEqual([])
  // Seven are the speech module with its two DLLs, FFmpeg, and one binary each for SQLite, ONNX
  // Runtime and the vectors. The macOS prebuild is not asked for, so it is neither listed nor an
  // error.
  expect(checked.map(({ arch }) => arch)).toEqual(Array(7).fill('x64'))
})

test('finds that the real ONNX Runtime lacks its C++ runtime, which a build adds', () => {
  const libraries = ['msvcp140.dll', 'msvcp140_1.dll', 'vcruntime140.dll', 'vcruntime140_1.dll']
  const missing = libraries.map(
    (name) => `${ONNX}: imports ${name}, which is neither there for x64 nor part of Windows`,
  )
  const runtime = (arch: string, folder = '') =>
    Object.fromEntries(libraries.map((name) => [path.join(folder, name), pe(arch)]))
  expect(check(ONNX_FILES).errors).toEqual(missing)
  // Libraries of the right name but for arm64 change nothing: the same four are still missing.
  expect(check({ ...ONNX_FILES, ...runtime('arm64', ONNX) }).errors).toEqual(missing)

  const folder = path.join(writeFiles(tempDir(), ONNX_FILES), ONNX)
  // Neither an empty system folder nor one with arm64 libraries will do as a source, and both must
  // end in advice to install the redistributable.
  for (const installed of [{}, runtime('arm64')]) {
    const system = writeFiles(tempDir(), installed)
    expect(() => addCppRuntime(recordedLog(), folder, system)).toThrow('redistributable')
  }
  addCppRuntime(recordedLog(), folder, writeFiles(tempDir(), runtime('x64')))
  expect(missingLibraries(folder)).toEqual([])
})

test.each<[Files, string]>([
  [{ [FFMPEG]: machO('x64') }, `${FFMPEG}: not a Windows PE binary (wrong platform?)`],
  [{ [SQLITE]: pe('arm64') }, `${SQLITE}: expected PE x86-64, got arm64`],
  [{ [`${SPEECH}/sherpa-onnx.node`]: undefined }, 'sherpa platform package not copied'],
  [
    { [`${SPEECH}/onnxruntime.dll`]: undefined },
    'missing onnxruntime.dll next to sherpa-onnx.node',
  ],
  [{ '../demo/demo-intro.wav': undefined, 'demo/demo-intro.wav': '' }, 'missing resources/demo/'],
])('reports one problem (%#)', (changes, problem) => {
  // Exactly one error may come out. So an absent speech module must not also report its DLLs, and
  // a narration inside the unpacked folder must not count as present.
  expect(check(changes).errors).toEqual([expect.stringContaining(problem)])
})
