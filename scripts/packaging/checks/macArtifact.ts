// The packager only warns about a missing signature, and copies binaries of any architecture.

import fs from 'node:fs'
import path from 'node:path'
import { RELEASE_COMMAND } from '../../feed/releaseTarget.ts'
import { type RunTool, runTool } from '../../lib/commands.ts'
import type { Log } from '../../lib/pipelineStep.ts'
import { DIST_DIR } from '../../lib/project.ts'
import { detectBinaryArch, readHead } from '../binaryHeader.ts'
import { appRootFor, DEMO_NARRATION, UNPACKED } from '../packagedLayout.ts'
import { onnxBinding, platformPackages } from '../platformPackages.ts'
import { type Findings, reportFindings, showArch } from './findings.ts'
import { checkAppIcon } from './macIcon.ts'
import { checkGatekeeper, checkNotarization, checkSigningAuthority } from './macSignature.ts'

const MODULES = `Contents/Resources/${UNPACKED}/node_modules`
const FRAMEWORK = 'Electron Framework'

/** The binaries whose architecture is read: each one's label, and its path in the bundle. */
function anchors(bundle: string, arch: string): Record<string, string> {
  const { speech, vectors } = platformPackages('darwin', arch)
  // Each path below `node_modules` also serves as its label, so an absent FFmpeg is reported as
  // `missing ffmpeg-static/ffmpeg`.
  const modules = [
    `better-sqlite3/prebuilds/darwin-${arch}.node`,
    'ffmpeg-static/ffmpeg',
    onnxBinding('darwin', arch),
    `${speech}/sherpa-onnx.node`,
    `${vectors}/vec0.dylib`,
  ]
  // The main executable is expected to bear the bundle's own name: `Кело.app` must hold
  // `Contents/MacOS/Кело`.
  return {
    'main executable (Contents/MacOS)': `Contents/MacOS/${path.basename(bundle, '.app')}`,
    [`${FRAMEWORK} binary`]: `Contents/Frameworks/${FRAMEWORK}.framework/${FRAMEWORK}`,
    ...Object.fromEntries(modules.map((name) => [name, `${MODULES}/${name}`])),
  }
}

/**
 * Goes by the files alone and runs no tool. A binary of the wrong architecture ends up in both
 * lists, an absent one only among the errors.
 */
function checkContents(bundle: string, arch: string): Findings {
  const { checked, errors }: Findings = { checked: [], errors: [] }
  const lacks = (item: string) => !fs.existsSync(path.join(bundle, item))

  for (const [label, item] of Object.entries(anchors(bundle, arch))) {
    if (lacks(item)) {
      errors.push(`missing ${label}`)
      continue
    }
    const file = path.join(bundle, item)
    const found = detectBinaryArch(readHead(file))
    checked.push({ path: file, arch: found })
    // An unreadable format gives `undefined`, which differs from every architecture and so is
    // reported as `unrecognized`.
    if (found !== arch) errors.push(`${label}: expected ${arch}, got ${showArch(found)} (${file})`)
  }

  const narration = `Contents/Resources/${DEMO_NARRATION}`
  if (lacks(narration)) {
    errors.push(`missing ${narration} (demo narration extraResources not packaged)`)
  }
  return { checked, errors }
}

/** Every check runs, whatever the earlier ones found. */
export function verifyMacArtifact(arch: string, dist = DIST_DIR, run: RunTool = runTool): Findings {
  const bundle = appRootFor(dist, arch)
  // Without a bundle there is nothing to hand to the tools, so this one error is the whole result.
  if (!bundle) {
    const error = `packaged .app not found under ${dist} for arch ${arch} — build it first (${RELEASE_COMMAND} mac ${arch} --build-only)`
    return { checked: [], errors: [error] }
  }

  const { checked, errors } = checkContents(bundle, arch)
  // The checks run one after another as the array is built, and each gives a text or `undefined`.
  // The errors of the contents stand between Gatekeeper's and the icon's, and the tests rely on
  // that order.
  const problems = [
    checkSigningAuthority(bundle, run),
    checkNotarization(bundle, run),
    checkGatekeeper(bundle, run),
    ...errors,
    checkAppIcon(bundle, run),
  ]
  // Drops the `undefined` of each check that passed, so an empty list means that all of them did.
  return { checked, errors: problems.filter((problem) => problem !== undefined) }
}

export function reportMacArtifact(findings: Findings, log: Log): void {
  // Throws if there is any error, so the line below is said only for a bundle that passed. Moving
  // it up would announce success too early.
  reportFindings(findings, log)
  log.say(
    'OK: signed, notarized, Gatekeeper-assessed, correctly architected, and carrying the app icon catalog',
  )
}
