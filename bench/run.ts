// Runs every benchmark, or those whose file name contains an argument: npm run bench -- search

import { globSync } from 'node:fs'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Benchmark, Measurement } from './harness.ts'

function row({ name, unit, value, baseline, expectedAtMost }: Measurement): string {
  const figure = (amount: number) => `${Number(amount.toPrecision(3))} ${unit}`
  const ratio = (value / baseline.value).toFixed(2)
  const expected = expectedAtMost === undefined ? '' : `≤ ${expectedAtMost}`
  return `| ${name} | ${figure(value)} | ${baseline.name} | ${figure(baseline.value)} | ${ratio} | ${expected} |`
}

const wanted = process.argv.slice(2)
const files = globSync('**/*.bench.ts', { cwd: import.meta.dirname })
  .filter((file) => wanted.length === 0 || wanted.some((word) => file.includes(word)))
  .sort()

console.log('| What | Measured | Baseline | Measured | Ratio | Expected |')
console.log('|---|---|---|---|---|---|')
for (const file of files) {
  const url = pathToFileURL(path.join(import.meta.dirname, file))
  const { default: benchmark }: { default: Benchmark } = await import(url.href)
  for (const measurement of await benchmark()) console.log(row(measurement))
}
