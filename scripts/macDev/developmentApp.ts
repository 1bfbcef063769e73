// Electron's prebuilt application, which runs a checkout. As it comes, macOS lets it hear nothing.

import fs from 'node:fs'
import path from 'node:path'
import { outputOf, type RunTool } from '../lib/commands.ts'
import { type Log, Refusal } from '../lib/pipelineStep.ts'
import { BUILD_DIR } from '../lib/project.ts'
import { AUDIO_CAPTURE_PURPOSE } from '../packaging/packagedLayout.ts'

const BUNDLE_NAME = 'Electron.app'
const BUNDLE_ID = 'com.github.Electron'
const PURPOSE_KEY = 'NSAudioCaptureUsageDescription'
const NOT_FOUND = `${BUNDLE_NAME} was not found — install the dependencies first (npm ci)`

function bundleAround(executable: string | undefined): string | undefined {
  if (!executable?.includes(BUNDLE_NAME)) return undefined
  const bundle = executable.slice(0, executable.indexOf(BUNDLE_NAME) + BUNDLE_NAME.length)
  return fs.existsSync(bundle) ? bundle : undefined
}

/** Gives it the right to record. It only warns, so that it never stands in the way of a start. */
export function resignForAudio(executable: string | undefined, run: RunTool, log: Log): void {
  const bundle = bundleAround(executable)
  if (!bundle) {
    log.warn(`${NOT_FOUND}; skipping`)
    return
  }

  const plist = path.join(bundle, 'Contents/Info.plist')
  const editPlist = (command: string) => run('/usr/libexec/PlistBuddy', ['-c', command, plist])
  const entitlements = run('codesign', ['-d', '--entitlements', ':-', bundle])
  const hasAudioEntitlement =
    entitlements.status === 0 && entitlements.stdout.includes('audio-input')
  const hasAudioCaptureDesc = editPlist(`Print :${PURPOSE_KEY}`).status === 0
  if (hasAudioEntitlement && hasAudioCaptureDesc) {
    log.say('already signed with audio-input, and carrying the audio-capture description')
    return
  }

  if (!hasAudioCaptureDesc) editPlist(`Add :${PURPOSE_KEY} string ${AUDIO_CAPTURE_PURPOSE}`)
  log.say(`re-signing ${BUNDLE_NAME} with the audio-input entitlement`)
  const signing = run('codesign', [
    ...['--force', '--deep', '--options', 'runtime', '--sign', '-'],
    ...['--entitlements', path.join(BUILD_DIR, 'entitlements.mac.plist'), bundle],
  ])
  if (signing.status !== 0) {
    log.warn(`codesign failed: ${outputOf(signing)}`)
    return
  }

  // The settings would go on showing grants that belong to the old signature.
  for (const service of ['Microphone', 'ScreenCapture']) {
    run('tccutil', ['reset', service, BUNDLE_ID])
  }
  log.say('done. Restart the app; macOS will prompt for Microphone.')
}

interface Launch {
  executable: string | undefined
  root: string
  /** Added to the terminal's own settings of Kelo, of which the application sees none by itself. */
  env?: NodeJS.ProcessEnv
  /** Arguments for the application. */
  args?: string[]
}

/**
 * Started from a terminal, the application would have its grants recorded for the terminal, and
 * hear nothing of the computer's sound unless the terminal can ask for that.
 */
export function openThroughLauncher(
  { executable, root, env = {}, args = [] }: Launch,
  run: RunTool,
  say: Log['say'],
): void {
  const bundle = bundleAround(executable)
  if (!bundle) throw new Refusal(NOT_FOUND)
  if (!fs.existsSync(path.join(root, 'out/main/index.js'))) {
    throw new Refusal('the build is missing — build the bundles first (npm run build)')
  }

  say(`launching through \`open\`, so that the microphone is granted to ${BUNDLE_NAME} itself`)
  const settings = Object.entries({ ...process.env, ...env })
    .filter(([name]) => name === 'PATH' || name.startsWith('KELO_'))
    .flatMap(([name, value]) => ['--env', `${name}=${value}`])
  // The application does not start in this folder, where the names of files were typed.
  const named = args.map((arg) => (fs.existsSync(arg) ? path.resolve(arg) : arg))
  const opening = run('open', ['-n', ...settings, bundle, '--args', root, ...named])
  if (opening.status !== 0) throw new Refusal(`open failed: ${outputOf(opening)}`)
}
