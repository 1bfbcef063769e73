// Raises the patch version in a throwaway copy of the sources, for the newer of two variants.

import fs from 'node:fs'
import { Refusal, runStep, type Step } from '../lib/pipelineStep.ts'

export function bumpPatch(version: string): string {
  if (!/^\d+\.\d+\.\d+$/.test(version)) {
    throw new Error(`version must be plain x.y.z, got "${version}"`)
  }
  return version.replace(/\d+$/, (patch) => String(Number(patch) + 1))
}

function bumpManifest({ args: [file], say }: Step): void {
  if (!file) throw new Refusal('usage: node scripts/localFeed/bump-patch.ts <package.json>')

  const manifest = JSON.parse(fs.readFileSync(file, 'utf8'))
  const version = bumpPatch(manifest.version)
  fs.writeFileSync(file, `${JSON.stringify({ ...manifest, version }, null, 2)}\n`)
  say(`${manifest.version} -> ${version}`)
}

if (import.meta.main) await runStep('bump-patch', bumpManifest, { beforeErrors: '' })
