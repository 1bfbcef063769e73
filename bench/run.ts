// Runs every benchmark, or those whose file name contains an argument: npm run bench -- search

import { spawnSync } from 'node:child_process'
import { globSync } from 'node:fs'
import path from 'node:path'

const wanted = process.argv.slice(2)
const files = globSync('**/*.bench.ts', { cwd: import.meta.dirname })
  .filter((file) => wanted.length === 0 || wanted.some((word) => file.includes(word)))
  .sort()
const unknown = wanted.find((word) => !files.some((file) => file.includes(word)))
if (unknown !== undefined) {
  console.error(`Kelo: no benchmark is called "${unknown}"`)
  process.exit(1)
}

console.log('| What | Measured | Baseline | Measured | Ratio | Expected |')
console.log('|---|---|---|---|---|---|')
// Each in a process of its own, so that none inherits another's memory.
for (const file of files) {
  const scripts = ['report.ts', file].map((name) => path.join(import.meta.dirname, name))
  if (spawnSync(process.execPath, scripts, { stdio: 'inherit' }).status !== 0) process.exitCode = 1
}
