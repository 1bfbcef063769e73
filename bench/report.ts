// Runs the benchmark file named by the argument and prints its rows of the table.

import { pathToFileURL } from 'node:url'
import type { Benchmark, Measurement } from './harness.ts'

/**
 * Shows one expectation, the first that is set in this order: least value, greatest value,
 * greatest ratio. The ratio carries no unit.
 */
function expectation(measurement: Measurement): string {
  const { unit, expectedAtMost, expectedValueAtMost, expectedValueAtLeast } = measurement
  if (expectedValueAtLeast !== undefined) return `≥ ${expectedValueAtLeast} ${unit}`
  if (expectedValueAtMost !== undefined) return `≤ ${expectedValueAtMost} ${unit}`
  return expectedAtMost === undefined ? '' : `≤ ${expectedAtMost}`
}

function row(measurement: Measurement): string {
  const { name, unit, value, baseline } = measurement
  // Three significant digits, and `Number` undoes the exponent: 1234.5 becomes "1.23e+3", then
  // 1230.
  const figure = (amount: number) => `${Number(amount.toPrecision(3))} ${unit}`
  const ratio = (value / baseline.value).toFixed(2)
  const expected = expectation(measurement)
  return `| ${name} | ${figure(value)} | ${baseline.name} | ${figure(baseline.value)} | ${ratio} | ${expected} |`
}

/**
 * `import` needs a URL here, as the drive letter of an absolute Windows path would be read as a
 * scheme.
 */
const { default: benchmark }: { default: Benchmark } = await import(
  pathToFileURL(process.argv[2] ?? '').href
)
for (const measurement of await benchmark()) console.log(row(measurement))
