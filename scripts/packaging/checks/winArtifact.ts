// A native file that is missing or made for another system shows only on a user's machine.

import fs from 'node:fs'
import path from 'node:path'
import { RELEASE_COMMAND } from '../../feed/releaseTarget.ts'
import type { Log } from '../../lib/pipelineStep.ts'
import { DIST_DIR } from '../../lib/project.ts'
import { detectBinaryArch, isPe, readHead } from '../binaryHeader.ts'
import { DEMO_NARRATION, UNPACKED, WINDOWS_RESOURCES } from '../packagedLayout.ts'
import { onnxBinding, platformPackages } from '../platformPackages.ts'
import { missingLibraries } from '../windowsLibraries.ts'
import { type Findings, reportFindings, showArch } from './findings.ts'

const DEFAULT_UNPACKED_ROOT = path.join(DIST_DIR, WINDOWS_RESOURCES, UNPACKED)
const SHERPA_MODULE = 'sherpa-onnx.node'
/** Windows loads these from the module's own folder, so a copy elsewhere is of no use. */
const SHERPA_SIBLING_DLLS = ['onnxruntime.dll', 'sherpa-onnx-c-api.dll']

/**
 * `root` goes along so that the report can say where the problems were found.
 */
interface WinFindings extends Findings {
  root: string
}

/** Every regular file, by its path from `root` with forward slashes. */
function walkFiles(root: string): string[] {
  // The endings searched for below use forward slashes, while `path.sep` is a backslash on
  // Windows. Symbolic links drop out, since `isFile` is false for them.
  return fs
    .readdirSync(root, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => path.relative(root, path.join(parentPath, name)))
    .map((file) => file.replaceAll(path.sep, '/'))
}

/** Each binary's label, and its path where it is there. A package may lie at any depth. */
function requiredBinaries(files: string[]): [label: string, file: string | undefined][] {
  // The slash put before both sides makes the ending match whole folder names:
  // `ffmpeg-static/ffmpeg.exe` is found below `node_modules/`, but not in a folder named
  // `my-ffmpeg-static`. The first match wins.
  const find = (ending: string) => files.find((file) => `/${file}`.endsWith(`/${ending}`))
  const { speech: speechPackage, vectors } = platformPackages('win32', 'x64')
  const speechModule = `${speechPackage}/${SHERPA_MODULE}`
  const speech = find(speechModule)
  // Swaps the file name in the path that was found, so `…/sherpa-onnx.node` becomes
  // `…/onnxruntime.dll` in the same folder. The folder `sherpa-onnx-node` is left alone, because
  // the search text has a dot there.
  const besideSpeech = (name: string) =>
    files.find((file) => file === speech?.replace(SHERPA_MODULE, name))

  // The DLLs are asked for only when the module itself was found. Otherwise one absent package
  // would be reported three times.
  return [
    [`${speechModule} (sherpa platform package not copied into the artifact)`, speech],
    ...(speech ? SHERPA_SIBLING_DLLS : []).map((dll): [string, string | undefined] => [
      `${dll} next to ${SHERPA_MODULE}`,
      besideSpeech(dll),
    ]),
    ['ffmpeg.exe from ffmpeg-static', find('ffmpeg-static/ffmpeg.exe')],
    [
      'prebuilds/win32-x64.node from better-sqlite3',
      find('better-sqlite3/prebuilds/win32-x64.node'),
    ],
    ['onnxruntime_binding.node from onnxruntime-node', find(onnxBinding('win32', 'x64'))],
    ['vec0.dll from sqlite-vec', find(`${vectors}/vec0.dll`)],
  ]
}

export function verifyWinArtifact(unpackedRoot = DEFAULT_UNPACKED_ROOT): WinFindings {
  const root = path.resolve(unpackedRoot)
  const findings: WinFindings = { root, checked: [], errors: [] }
  const { checked, errors } = findings
  // Listing a folder that does not exist would throw, so this case ends here with an error that
  // says what to build.
  if (!fs.statSync(root, { throwIfNoEntry: false })?.isDirectory()) {
    errors.push(
      `unpacked resources not found at ${root} — build the Windows artifact first (${RELEASE_COMMAND} win x64 --build-only)`,
    )
    return findings
  }

  const files = walkFiles(root)
  for (const [label, file] of requiredBinaries(files)) {
    if (!file) {
      errors.push(`missing ${label}`)
      continue
    }
    // An Intel Mac's binary reads as x64 too, so the format is asked first.
    const head = readHead(path.join(root, file))
    const arch = isPe(head) ? detectBinaryArch(head) : undefined
    // Listed before it is judged, so a report shows the wrong binaries as well. One that is not PE
    // has no architecture here and gets only the format error.
    checked.push({ path: file, arch })
    if (!isPe(head)) errors.push(`${file}: not a Windows PE binary (wrong platform?)`)
    else if (arch !== 'x64') errors.push(`${file}: expected PE x86-64, got ${showArch(arch)}`)
  }

  // Covers each folder that directly holds a file, not just those of the required binaries, and
  // the set keeps a folder from being examined once per file. Files directly in `root` give the
  // folder `.`.
  for (const folder of new Set(files.map((file) => path.posix.dirname(file)))) {
    for (const library of missingLibraries(path.join(root, folder))) {
      errors.push(
        `${folder}: imports ${library}, which is neither there for x64 nor part of Windows`,
      )
    }
  }

  // The narration is an ordinary resource beside the archive, hence one level above the unpacked
  // folder.
  if (!fs.existsSync(path.join(root, '..', DEMO_NARRATION))) {
    errors.push(`missing resources/${DEMO_NARRATION} (demo narration extraResources not packaged)`)
  }
  return findings
}

export function reportWinArtifact(findings: WinFindings, log: Log): void {
  // Throws if there is any error, so the count below is given only when every listed binary was
  // found fit.
  reportFindings(findings, log, ` in ${findings.root}`)
  log.say(`OK: ${findings.checked.length} binaries present and PE x86-64`)
}
