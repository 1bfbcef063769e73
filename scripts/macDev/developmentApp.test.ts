/*
 * Checks which system tools are called to re-sign and to open Electron's application, without
 * running any of them. A scripted runner gives prepared answers and records each command line,
 * while the application is an empty file in a temporary folder. The last test instead runs the two
 * real commands, on systems other than macOS.
 */
import path from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { writeFiles } from '../../test/support/release/binaries.ts'
import { runScript } from '../../test/support/release/runScript.ts'
import { recordedLog, scriptedTools, type ToolAnswers } from '../../test/support/release/tools.ts'
import { tempDir } from '../../test/support/tempDir.ts'
import { openThroughLauncher, resignForAudio } from './developmentApp.ts'

const EXECUTABLE = 'Electron.app/Contents/MacOS/Electron'
const ENTITLED = { 'codesign -d': { stdout: 'com.apple.security.device.audio-input' } }
const UNDESCRIBED = { PlistBuddy: { status: 1 } }
/**
 * The resets follow the signing, because they clear grants that belong to the old signature.
 */
const SIGN_AND_RESET = ['codesign --force', 'tccutil reset Microphone', 'tccutil reset Screen']

afterEach(() => void vi.unstubAllEnvs())

function install() {
  const root = writeFiles(tempDir(), { [EXECUTABLE]: '' })
  return { root, executable: path.join(root, EXECUTABLE) }
}

// With no prepared answers, the description counts as present but the entitlement does not. In the
// last case codesign fails for the query and for the signing alike, so no grant is reset.
test.each<[string, ToolAnswers, string[]]>([
  ['is ready', ENTITLED, []],
  ['lacks the entitlement', {}, SIGN_AND_RESET],
  [
    'lacks the description',
    { ...ENTITLED, ...UNDESCRIBED },
    ['-c Add :NSAudio', ...SIGN_AND_RESET],
  ],
  ['cannot be signed', { codesign: { status: 1 } }, ['codesign --force']],
])('changes just what is needed when the application %s', (_, answers, changes) => {
  const { run, calls } = scriptedTools(answers)

  resignForAudio(install().executable, run, recordedLog())

  // The first two calls only ask, for the entitlements and for the description, and are made in
  // every case. What follows them are the changes.
  expect(calls.slice(2)).toEqual(changes.map((call) => expect.stringContaining(call)))
})

test('opening needs the application and a build; re-signing needs neither', () => {
  const { root, executable } = install()
  const { run, calls } = scriptedTools()
  vi.stubEnv('KELO_UI_LOCALE', 'en')
  vi.stubEnv('PATH', '/opt/bin')
  const open = (file?: string) =>
    openThroughLauncher(
      {
        executable: file,
        root,
        env: { KELO_MODELS_DIR: '/models' },
        args: ['kelo://open', 'README.md'],
      },
      run,
      () => {},
    )

  // Without an application this only warns and calls no tool, and the two refusals below also come
  // before any call. That is why a single call is recorded at the end.
  resignForAudio(undefined, run, recordedLog())
  expect(() => open()).toThrow('was not found')
  expect(() => open(executable)).toThrow('the build is missing')
  writeFiles(root, { 'out/main/index.js': '' })
  open(executable)

  expect(calls).toHaveLength(1)
  // The path of the bundle divides the command: before it stand the settings for open, after it
  // the arguments for the application.
  const [settings, application] = calls[0]?.split(` ${path.join(root, 'Electron.app')} `) ?? []
  // Sorted, since the order of the environment does not matter. Capitals sort before small
  // letters, which puts "open -n" last.
  expect(settings?.split(' --env ').sort()).toEqual([
    'KELO_MODELS_DIR=/models',
    'KELO_UI_LOCALE=en',
    'PATH=/opt/bin',
    'open -n',
  ])
  // README.md exists in the working directory and becomes a full path. The kelo: address names no
  // file and is passed on unchanged.
  expect(application).toBe(`--args ${root} kelo://open ${path.resolve('README.md')}`)
})

test.runIf(process.platform !== 'darwin')('outside macOS both commands end well', async () => {
  for (const script of ['macDev/resign-dev', 'macDev/open-app']) {
    expect(await runScript([script])).toMatchObject({
      status: 0,
      stdout: expect.stringMatching('macOS'),
    })
  }
})
