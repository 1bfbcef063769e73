/*
 * Rebuilds the bundles only when something they depend on has changed. A stamp in the output
 * folder keeps the fingerprint of the last build, and `buildIfStale` compares it with a fresh one.
 */
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import { bakedConstants } from './bakedSettings.ts'
import { OUT_DIR, ROOT } from './project.ts'

const SOURCES = ['src/**', 'bridge/**', 'packages/*/src/**', 'vite.config.ts', 'package-lock.json']
const STAMP = path.join(OUT_DIR, '.built-from')
export const VITE = path.join(ROOT, 'node_modules/vite/bin/vite.js')

/**
 * Files count by path, size and modification time, not by content, so a mere touch causes a
 * rebuild. Sorting keeps the digest independent of the order in which the files are found.
 */
function fingerprint(): string {
  const hash = createHash('sha256').update(JSON.stringify(bakedConstants(process.env)))
  for (const file of fs.globSync(SOURCES, { cwd: ROOT, exclude: ['**/*.test.*'] }).sort()) {
    const stats = fs.statSync(path.join(ROOT, file))
    if (stats.isFile()) hash.update(`${file} ${stats.size} ${stats.mtimeMs}\n`)
  }
  // A build made by other means may have baked other values.
  const main = fs.statSync(path.join(OUT_DIR, 'main/index.js'), { throwIfNoEntry: false })
  return `${hash.digest('hex')} ${main?.mtimeMs}`
}

/** Builds the bundles into `out`, unless they were built from these very sources and settings. */
export function buildIfStale(): void {
  if (fs.existsSync(STAMP) && fs.readFileSync(STAMP, 'utf8') === fingerprint()) return

  console.log('Kelo: building')
  const { status } = spawnSync(process.execPath, [VITE, 'build', '--logLevel=warn'], {
    cwd: ROOT,
    stdio: 'inherit',
    env: { ...process.env, NODE_ENV: 'production' },
  })
  if (status !== 0) throw new Error('Kelo: the build failed')
  // Taken anew, since the build has just changed the time of `main/index.js`. A failed build
  // throws before this and leaves no new stamp.
  fs.writeFileSync(STAMP, fingerprint())
}
