// What a project's size, and the number of projects, cost the main process.

import fs from 'node:fs'
import path from 'node:path'
import { scratchFolder } from '../scripts/lib/commands.ts'
import { MODEL_LAYOUT, ONNX_FILE } from '../src/main/models/layout.ts'
import { openRealMeetingStore } from '../src/services/meetingFolder/realMeetingStore.ts'
import { agentPanel } from '../test/e2e/agent/panel.ts'
import { signIn } from '../test/e2e/support/signIn.ts'
import { writeGeneratedModels } from '../test/support/generatedModels/modelsFolder.ts'
import { answerTimes } from './application/answers.ts'
import { untilPage, withApplication } from './application/application.ts'
import { type Benchmark, elapsedMs, longestPauseMs, percentile } from './harness.ts'
import { fillLibrary, MAIN_PROJECT } from './library.ts'

const MEETINGS = 200
const LIBRARY = { meetings: 600, segments: 100, projects: 300 }

/**
 * Fills a fresh store with 200 meetings of `segmentCount` segments, then times the longest pause
 * of a rename and of a delete. The store is flushed and its write-ahead log emptied before the
 * first timing, and it is closed before the scratch folder goes at the end of the block.
 */
async function projectPauses(segmentCount: number) {
  using scratch = scratchFolder('kelo-bench-')
  const baseDir = path.join(scratch.path, 'meetings')
  const store = openRealMeetingStore({ dbDir: scratch.path, baseDir })
  // `transaction(work)` merely wraps the work; the second pair of parentheses runs it and hands
  // back its result.
  const transact = <T>(work: () => T) => store.rawDb().transaction(work)()
  fillLibrary({ add: store.add, transact }, MEETINGS, segmentCount)
  await store.flush()
  // Otherwise the first commit afterwards also carries the new library into the file.
  store.rawDb().pragma('wal_checkpoint(TRUNCATE)')
  const renaming = await longestPauseMs(() => store.renameProject(MAIN_PROJECT, 'Новый'))
  // Has to follow the rename, because it looks the project up under the name given there.
  const deleting = await longestPauseMs(() => store.deleteProject('Новый'))
  await store.close()
  return { renaming, deleting }
}

/** Every file has its size, so the model counts as there, and its worker fails as it loads. */
function damageEmbeddingModel(root: string): string {
  const weights = path.join(writeGeneratedModels(root), MODEL_LAYOUT.embedding.dir, ONNX_FILE)
  // The old size is read while the buffer is built, before the write replaces the content.
  fs.writeFileSync(weights, Buffer.alloc(fs.statSync(weights).size))
  return root
}

/**
 * Does everything in one launch, so that the times at rest and those during a question come from
 * the same running application and the same signed-in session.
 */
const questionToManyProjects = (isModelDamaged = false) =>
  withApplication(LIBRARY, async ({ page, kelo, backend }) => {
    const env = isModelDamaged
      ? { KELO_MODELS_DIR: damageEmbeddingModel(kelo.scratch('models')) }
      : {}
    const app = await kelo.launch({ env })
    await untilPage(page, 'has', '.meeting-card')
    await signIn(page, app, backend.addAccount({ hasCloudConsent: true }))
    const panel = agentPanel(page)
    await panel.open()
    // Resolves once the newest reply quotes the question, so a reply to an earlier question can't
    // end the wait.
    async function ask(question: string) {
      await panel.ask(question)
      await panel.last.getByText(`Ответ на вопрос «${question}»`).waitFor()
    }
    // The first question also loads what the later ones find ready.
    await ask('Что решили?')
    const idle = await answerTimes(app, () => page.waitForTimeout(3000))
    // Set inside the callback, as `answerTimes` itself returns the sampled times; one run thus
    // yields both figures.
    let answered = 0
    const busy = await answerTimes(app, async () => {
      answered = await elapsedMs(() => ask('Что решили по бюджету?'))
    })
    return { answered, idle, busy }
  })

const benchmark: Benchmark = async () => {
  const short = await projectPauses(3)
  const long = await projectPauses(300)
  // `doing` picks the same field of both results. With 10 ms for short meetings and 14 ms for long
  // ones the ratio is 1.4, within the 1.5 set for renaming, though the long ones have 100 times
  // the segments.
  const pause = (doing: keyof typeof long) => ({
    name: `Longest pause while ${doing} a project of hour-long meetings`,
    unit: 'ms' as const,
    value: long[doing],
    baseline: { name: 'of short ones', value: short[doing] },
  })
  const asked = await questionToManyProjects()
  const askedWithoutModel = await questionToManyProjects(true)
  return [
    { ...pause('renaming'), expectedAtMost: 1.5 },
    { ...pause('deleting'), expectedValueAtMost: 100 },
    {
      name: `An answer while ${LIBRARY.projects} projects are searched, 99th percentile`,
      unit: 'ms',
      value: percentile(asked.busy, 0.99),
      baseline: { name: 'at rest', value: percentile(asked.idle, 0.99) },
      expectedValueAtMost: 50,
    },
    {
      name: `A question to ${LIBRARY.projects} projects, the search model damaged`,
      unit: 'ms',
      value: askedWithoutModel.answered,
      baseline: { name: 'the search model ready', value: asked.answered },
      expectedAtMost: 2,
    },
  ]
}

export default benchmark
