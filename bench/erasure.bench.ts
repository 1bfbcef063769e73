// What it costs that deleted text is erased from the archive's file.

import { setTimeout as sleep } from 'node:timers/promises'
import { scratchFolder } from '../scripts/lib/commands.ts'
import { eraseDeleted } from '../src/main/store/erasure/eraseDeleted.ts'
import { type MeetingStoreDb, openMeetingStoreDb } from '../src/main/store/meetingStoreDb.ts'
import { answerTimes, isErasureDue, until } from './application/answers.ts'
import { untilPage, withApplication } from './application/application.ts'
import { elapsedMs, type Measurement, medianMs, percentile } from './harness.ts'
import { fillLibrary, libraryMeeting } from './library.ts'

const MEETINGS = 2000
const SEGMENTS = 100
/**
 * An odd number, so that the median is a true middle: the 21st of 41 sorted times.
 */
const ROUNDS = 41
const IDLE_MS = 5000
const PAGE_MS = 1000

/**
 * Meeting 100 is one of those that `fillLibrary` adds, and the deletions below start at 200, so it
 * is there for every edit.
 */
const { id, segments } = libraryMeeting(100, SEGMENTS)
const edit = (store: MeetingStoreDb) => store.saveTranscript(id, segments)

/** In turn, so that whatever else the machine does falls on both alike. */
async function withAndWithout(store: MeetingStoreDb, work: (round: number) => unknown) {
  const times = { ON: [] as number[], OFF: [] as number[] }
  for (let round = 0; round < ROUNDS; round += 1) {
    for (const mode of ['ON', 'OFF'] as const) {
      // With this on, SQLite overwrites deleted content with zeros; with it off, the old bytes may
      // stay in the file.
      store.rawDb().pragma(`secure_delete = ${mode}`)
      // Each call gets a number of its own: 0 and 1 in the first round, up to 80 and 81 in the
      // last. A deletion thus never meets a meeting that is already gone.
      times[mode].push(await elapsedMs(() => work(2 * round + (mode === 'ON' ? 0 : 1))))
    }
  }
  // The last round ends with the setting off, and the measurements that follow are to run with it
  // on.
  store.rawDb().pragma('secure_delete = ON')
  return { on: percentile(times.ON, 0.5), off: percentile(times.OFF, 0.5) }
}

/** How long each step of an erasure holds up everything else. */
async function erasureSteps(store: MeetingStoreDb): Promise<number[]> {
  const steps = eraseDeleted(store.rawDb())
  const times: number[] = []
  // `isDone` starts undefined, so at least one step is timed, and the call that reports the end
  // counts too. The list is therefore never empty, which the `reduce` without an initial value
  // relies on.
  for (let isDone: boolean | undefined; !isDone; ) {
    times.push(await elapsedMs(() => (isDone = steps.next().done)))
  }
  return times
}

const answersWhileErasing = () =>
  withApplication({ meetings: MEETINGS, segments: SEGMENTS }, async ({ page, kelo }) => {
    const app = await kelo.launch()
    await untilPage(page, 'has', '.meeting-card')
    const idle = await answerTimes(app, () => sleep(IDLE_MS))
    await app.bridge.kelo.deleteMeeting(id)
    // Its project's page is written at once, which is no part of the erasure.
    await sleep(PAGE_MS)
    // Sampling goes on until no erasure is due, so the answers cover its whole course and not a
    // fixed time.
    const busy = await answerTimes(app, () => until(() => !isErasureDue(kelo.userData)))

    const name = `An answer while a deleted meeting is erased, ${MEETINGS} meetings`
    const at = (fraction: number) => ({
      unit: 'ms' as const,
      value: percentile(busy, fraction),
      baseline: { name: 'at rest', value: percentile(idle, fraction) },
    })
    return [
      { name: `${name}, 99th percentile`, ...at(0.99), expectedValueAtMost: 50 },
      { name: `${name}, the slowest`, ...at(1) },
    ]
  })

export default async function erasure(): Promise<Measurement[]> {
  using scratch = scratchFolder('kelo-bench-')
  const store = openMeetingStoreDb({ dbDir: scratch.path })
  try {
    fillLibrary(store, MEETINGS, SEGMENTS)
    // Runs the generator to its end, so that anything the filling left to erase is dealt with
    // before the first timing.
    for (const _ of eraseDeleted(store.rawDb()));
    const saving = await withAndWithout(store, () => edit(store))
    const deleting = await withAndWithout(store, (n) => store.deleteMeeting(`m${200 + n}`))
    const atRest = await medianMs(() => edit(store), ROUNDS)
    // Comes after the edits and deletions, which give it something to erase.
    const steps = await erasureSteps(store)
    const total = steps.reduce((sum, step) => sum + step)

    // Without a limit the spread adds nothing, and the row is reported with no expectation.
    const row = (name: string, value: number, baseline: string, of: number, limit?: number) => ({
      name: `${name}, ${MEETINGS} meetings`,
      unit: 'ms' as const,
      value,
      baseline: { name: baseline, value: of },
      ...(limit && { expectedAtMost: limit }),
    })
    return [
      row('Save one transcript', saving.on, 'its old text left in the file', saving.off, 1.25),
      row('Delete a meeting', deleting.on, 'its text left in the file', deleting.off, 1.5),
      row('Erase what was deleted', total, 'save one transcript', atRest, 100),
      row('A step of that', percentile(steps, 0.5), 'save one transcript', atRest, 1),
      row('The longest such step', percentile(steps, 1), 'save one transcript', atRest),
      ...(await answersWhileErasing()),
    ]
  } finally {
    // The store closes before `scratch` is disposed of, which happens only as the function
    // returns.
    store.close()
  }
}
