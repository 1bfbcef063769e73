// Every check and every test, ending in one line of totals.

import { spawnSync } from 'node:child_process'
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { z } from 'zod'
import { ROOT } from './lib/project.ts'
import { ensureSystemTools } from './lib/systemTools.ts'

const CHECKS = ['check:types', 'check:style', 'check:rooms', 'check:wording', 'check:unused']

const unitReport = z
  .object({ numPassedTests: z.number(), numFailedTests: z.number() })
  .transform((report) => ({ passed: report.numPassedTests, failed: report.numFailedTests }))
/**
 * A flaky test failed first and passed on a retry, so it counts as passed. Both schemas yield the
 * shape of `totals`.
 */
const e2eReport = z
  .object({ stats: z.object({ expected: z.number(), flaky: z.number(), unexpected: z.number() }) })
  .transform(({ stats }) => ({ passed: stats.expected + stats.flaky, failed: stats.unexpected }))

const reports = fs.mkdtempSync(path.join(os.tmpdir(), 'kelo-reports-'))
const totals = { passed: 0, failed: 0 }

function npmRun(script: string, env: NodeJS.ProcessEnv = {}): boolean {
  console.log(`\n> ${script}`)
  const options = { cwd: ROOT, env: { ...process.env, ...env }, shell: true }
  // The command is one string run by a shell, which the quoted path in the unit run needs. A run
  // ended by a signal has a null status and counts as failed.
  return spawnSync(`npm run --silent ${script}`, { ...options, stdio: 'inherit' }).status === 0
}

/**
 * Adds one runner's report to the totals. If no report was written the counts are zero, and a
 * failed run still adds one failure. A failed run that reports three failures adds three, not
 * four.
 */
function count(succeeded: boolean, reportFile: string, schema: z.ZodType<typeof totals>): void {
  const { passed, failed } = fs.existsSync(reportFile)
    ? schema.parse(JSON.parse(fs.readFileSync(reportFile, 'utf8')))
    : { passed: 0, failed: 0 }
  totals.passed += passed
  // A runner can fail outside any test, for instance on a file that does not load.
  totals.failed += succeeded ? failed : Math.max(failed, 1)
}

const TOOLS = ['ffmpeg', 'chromium-headless-shell', 'radicale', 'espeak-ng'] as const
// A small Linux may lack `pgrep` and `ps`.
const tools = process.platform === 'linux' ? ([...TOOLS, 'procps'] as const) : TOOLS
// Without the tools the tests could not run, so nothing is started.
if (!ensureSystemTools(tools)) process.exit(1)

// A failed check adds one to the failures and the next one still runs. A passed check is not
// counted, so the total of passes is of tests alone.
for (const check of CHECKS) if (!npmRun(check)) totals.failed += 1

const unitFile = path.join(reports, 'unit.json')
/**
 * What follows the `--` is handed by npm to the script. The dots go to the terminal, the JSON to
 * the file.
 */
const unitRun = `test:unit -- --reporter=dot --reporter=json --outputFile.json="${unitFile}"`
count(npmRun(unitRun), unitFile, unitReport)

const e2eFile = path.join(reports, 'e2e.json')
/**
 * Playwright's JSON reporter writes to the file named here; otherwise it would print the report
 * among the dots.
 */
const e2eEnv = { PLAYWRIGHT_JSON_OUTPUT_FILE: e2eFile }
count(npmRun('test:e2e -- --reporter=dot,json', e2eEnv), e2eFile, e2eReport)

fs.rmSync(reports, { recursive: true })
console.log(`\n${totals.passed} passed, ${totals.failed} failed`)
// One failed check is enough to fail the whole run, even if the tests passed.
process.exitCode = totals.failed === 0 ? 0 : 1
