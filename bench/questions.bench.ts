// How well the agent's search answers ordinary questions, those in `questions/questions.txt`.

import fs from 'node:fs'
import path from 'node:path'
import { mock } from 'node:test'
import type { Benchmark, Measurement } from './harness.ts'
import {
  type AskedQuestion,
  askLibrary,
  type Finding,
  SCOPES,
  type Scope,
} from './questions/ask.ts'
import { type LibrarySize, TODAY } from './questions/meetings.ts'

/**
 * Each library takes the first `projects` of the shared list, so a question about an early project
 * is asked in more of them, and weighs more in the averages, than one about a late project.
 */
const LIBRARIES: LibrarySize[] = [
  { seed: 1, projects: 4, meetingsPerWeek: 1, turns: 40, onSubject: 0.05 },
  { seed: 2, projects: 6, meetingsPerWeek: 1, turns: 60, onSubject: 0.05 },
  { seed: 4, projects: 8, meetingsPerWeek: 1, turns: 60, onSubject: 0.15 },
  { seed: 5, projects: 5, meetingsPerWeek: 1, turns: 100, onSubject: 0.03 },
  { seed: 8, projects: 8, meetingsPerWeek: 3, turns: 40, onSubject: 0.1 },
]

type Figure = (finding: Finding) => number

// Averaged over the questions, these become percentages.
const sent: Figure = ({ place }) => (place >= 0 ? 100 : 0)
const sentFirst: Figure = ({ place }) => (place === 0 ? 100 : 0)
/**
 * A finding without a source counts as 0 here and in `wrongSource`, so the two percentages need
 * not add up to 100.
 */
const rightSource: Figure = ({ source }) => (source === 'right' ? 100 : 0)
const wrongSource: Figure = ({ source }) => (source === 'wrong' ? 100 : 0)

/**
 * Places 0, 2 and -1 give 66.7 with `sent` and 33.3 with `sentFirst`. An empty list gives NaN,
 * from 0 / 0.
 */
const average = (findings: Finding[], figure: Figure) =>
  findings.reduce((sum, finding) => sum + figure(finding), 0) / findings.length

/**
 * Most rows set the agent's search beside the plain one. The row on wrong sources differs: its
 * baseline is the agent's own share of right sources.
 */
function measureScope(scope: Scope, asked: AskedQuestion[]): Measurement[] {
  const inScope = asked.filter((question) => question.scope === scope)
  const agent = inScope.map((question) => question.agent)
  const plain = inScope.map((question) => question.plain)
  const besidePlain = (figure: Figure) => ({
    value: average(agent, figure),
    baseline: { name: 'plain full-text search', value: average(plain, figure) },
  })
  return [
    {
      name: `Answer sent, question to ${scope}`,
      unit: '%',
      ...besidePlain(sent),
      expectedValueAtLeast: 94,
    },
    { name: `Answer sent first, question to ${scope}`, unit: '%', ...besidePlain(sentFirst) },
    {
      name: `Wrong source named, question to ${scope}`,
      unit: '%',
      value: average(agent, wrongSource),
      baseline: { name: 'right source named', value: average(agent, rightSource) },
      expectedValueAtMost: 5,
    },
    { name: `Search of ${scope} for a question`, unit: 'ms', ...besidePlain(({ ms }) => ms) },
  ]
}

function measureKind(kind: string, asked: AskedQuestion[]): Measurement {
  const ofKind = asked.filter((question) => question.kind === kind)
  // Both figures come from the agent's search; the plain one plays no part here.
  const sentOf = (scope: Scope) => {
    const inScope = ofKind.filter((question) => question.scope === scope)
    const findings = inScope.map(({ agent }) => agent)
    return average(findings, sent)
  }
  return {
    name: `Answer sent, "${kind}" question to the whole library`,
    unit: '%',
    value: sentOf('the whole library'),
    baseline: { name: 'to one project', value: sentOf('one project') },
  }
}

/** Under version control, so that its diff shows which questions a change of the search lost. */
function listMissed(asked: AskedQuestion[]): void {
  const missed = asked.filter(({ agent }) => agent.place < 0)
  // A question missed in three libraries becomes one line ending in `3×`, while its two scopes
  // stay apart.
  const byQuestion = Map.groupBy(missed, ({ text, scope }) => `${text} (${scope})`)
  const lines = [...byQuestion].map(([question, times]) => `${question}: ${times.length}×\n`)
  // Sorting makes the file independent of the order of asking, so a diff shows real changes. Every
  // line brings its own line break, hence the empty separator.
  fs.writeFileSync(path.join(import.meta.dirname, 'questions/missed.txt'), lines.sort().join(''))
}

const benchmark: Benchmark = async () => {
  // «На прошлой неделе» has to mean the same week on every run.
  mock.timers.enable({ apis: ['Date'], now: TODAY })
  const asked: AskedQuestion[] = []
  // One library after another, so that the searches being timed don't run beside those of another
  // library.
  for (const size of LIBRARIES) asked.push(...(await askLibrary(size)))

  listMissed(asked)
  // Sorted, so that the rows keep their order when questions are moved about.
  const kinds = [...new Set(asked.map(({ kind }) => kind))].sort()
  return [
    ...SCOPES.flatMap((scope) => measureScope(scope, asked)),
    ...kinds.map((kind) => measureKind(kind, asked)),
  ]
}

export default benchmark
