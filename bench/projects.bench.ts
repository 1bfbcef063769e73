// What a project's size, and the number of projects, cost the main process.

import path from 'node:path'
import { scratchFolder } from '../scripts/lib/commands.ts'
import { openRealMeetingStore } from '../src/services/meetingFolder/realMeetingStore.ts'
import { agentPanel } from '../test/e2e/agent/panel.ts'
import { signIn } from '../test/e2e/support/signIn.ts'
import { answerTimes } from './application/answers.ts'
import { untilPage, withApplication } from './application/application.ts'
import { type Benchmark, longestPauseMs, type Measurement, percentile } from './harness.ts'
import { fillLibrary, MAIN_PROJECT } from './library.ts'

const MEETINGS = 200
const LIBRARY = { meetings: 600, segments: 100, projects: 300 }

async function projectPauses(segmentCount: number) {
  using scratch = scratchFolder('kelo-bench-')
  const baseDir = path.join(scratch.path, 'meetings')
  const store = openRealMeetingStore({ dbDir: scratch.path, baseDir })
  const transact = <T>(work: () => T) => store.rawDb().transaction(work)()
  fillLibrary({ add: store.add, transact }, MEETINGS, segmentCount)
  await store.flush()
  // Otherwise the first commit afterwards also carries the new library into the file.
  store.rawDb().pragma('wal_checkpoint(TRUNCATE)')
  const renaming = await longestPauseMs(() => store.renameProject(MAIN_PROJECT, 'Новый'))
  const deleting = await longestPauseMs(() => store.deleteProject('Новый'))
  await store.close()
  return { renaming, deleting }
}

const questionToManyProjects = () =>
  withApplication(LIBRARY, async ({ page, kelo, backend }): Promise<Measurement> => {
    const app = await kelo.launch()
    await untilPage(page, 'has', '.meeting-card')
    await signIn(page, app, backend.addAccount({ hasCloudConsent: true }))
    const panel = agentPanel(page)
    await panel.open()
    async function ask(question: string) {
      await panel.ask(question)
      await panel.last.getByText(`Ответ на вопрос «${question}»`).waitFor()
    }
    // The first question also loads what the later ones find ready.
    await ask('Что решили?')
    const idle = await answerTimes(app, () => page.waitForTimeout(3000))
    const busy = await answerTimes(app, () => ask('Что решили по бюджету?'))
    return {
      name: `An answer while ${LIBRARY.projects} projects are searched, 99th percentile`,
      unit: 'ms',
      value: percentile(busy, 0.99),
      baseline: { name: 'at rest', value: percentile(idle, 0.99) },
      expectedValueAtMost: 50,
    }
  })

const benchmark: Benchmark = async () => {
  const short = await projectPauses(3)
  const long = await projectPauses(300)
  const pause = (doing: keyof typeof long) => ({
    name: `Longest pause while ${doing} a project of hour-long meetings`,
    unit: 'ms' as const,
    value: long[doing],
    baseline: { name: 'of short ones', value: short[doing] },
  })
  return [
    { ...pause('renaming'), expectedAtMost: 1.5 },
    { ...pause('deleting'), expectedValueAtMost: 100 },
    await questionToManyProjects(),
  ]
}

export default benchmark
