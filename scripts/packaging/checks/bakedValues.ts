/*
 * Confirms, before publishing, that a packaged app carries the update feed and the model base this
 * release expects. Each check finds one file in the build, reads the address out of it, and either
 * throws a `Refusal` saying what to do or logs a line.
 */
import fs from 'node:fs'
import { topLevelValue } from '../../feed/updateManifest.ts'
import { type Log, Refusal } from '../../lib/pipelineStep.ts'
import { ARCHIVE, findResource, type PackagedBuild } from '../packagedLayout.ts'
import { checkBakedModelsBase, readArchiveAppCode } from './bakedModelsBase.ts'

export function verifyBakedFeedUrl(build: PackagedBuild, expected: string, { say }: Log): void {
  const { platform, arch, dist } = build
  const config = findResource(build, 'app-update.yml')
  if (!config) {
    throw new Refusal(
      `--skip-build: no packaged ${platform} ${arch} app found under ${dist}. Build first.`,
    )
  }

  const baked = topLevelValue(fs.readFileSync(config, 'utf8'), 'url')
  // The comparison is exact, so even a trailing slash more or less refuses the build.
  if (baked !== expected) {
    throw new Refusal(
      '--skip-build: the packaged app points at a different update feed.',
      `  baked in: ${baked ?? '(none)'}`,
      `  expected: ${expected}`,
      'Rebuild (drop --skip-build) instead of publishing a mismatched binary.',
    )
  }
  say(`--skip-build: baked feed URL matches (${baked})`)
}

export function verifyBakedModelsBase(build: PackagedBuild, expected: string, { say }: Log): void {
  const { platform, arch, dist } = build
  const archive = findResource(build, ARCHIVE)
  if (!archive) {
    throw new Refusal(`no packaged ${platform} ${arch} ${ARCHIVE} under ${dist}. Build first.`)
  }

  // A reason means refusal and `undefined` means a pass. An archive without `out/main` makes the
  // reader itself throw, as a plain `Error`.
  const reason = checkBakedModelsBase(readArchiveAppCode(fs.readFileSync(archive)), expected)
  if (reason) {
    throw new Refusal(
      `refusing to publish: ${reason}.`,
      'Rebuild through this script (it bakes KELO_MODELS_BASE_URL) instead.',
    )
  }
  say(`model base verified, no foreign host in the packaged app code (${expected})`)
}
