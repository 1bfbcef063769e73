/*
 * Kills the application again and again while it works, and audits after each restart that the
 * archive still holds what was acknowledged. Every round runs four kinds of work side by side,
 * starts one mishap, kills the process and launches it anew on the same profile. The ledger and
 * the other records of the work outlive the kills, since each new scene is given the same objects.
 * Choices are drawn from generators seeded by the round number.
 */
import { execFileSync } from 'node:child_process'
import fs from 'node:fs'
import { errorMessage } from '../../../src/shared/errors.ts'
import { writeSampleRecording } from '../../support/generatedModels/speechWav.ts'
import { launchWithoutPage, type PagelessKelo, SOCKET_CLOSED } from '../support/socketBridge.ts'
import { expect, test } from '../support/test.ts'
import { auditArchive } from './crashes/audit.ts'
import { type Chance, createChance } from './crashes/chance.ts'
import { createLedger } from './crashes/ledger.ts'
import {
  editOne,
  fileOne,
  PRIVATE_WORD,
  summarizeOne,
  transcribeOne,
  type Workplace,
} from './crashes/work.ts'

type Scene = PagelessKelo & Workplace

/** Each begins its trouble, and may give the function that ends it. */
const MISHAPS = {
  nothing: async () => {},

  async 'a killed worker'({ host }: Scene, chance: Chance) {
    await host.crashWorker(chance.below(2) === 0 ? 'asrWorker' : 'diarWorker')
  },

  async 'a backend that drops out'({ backend }: Scene) {
    backend.goOffline()
    return backend.goOnline
  },

  // Past the limit, every write to a file fails, SQLite's and FFmpeg's too. Only Linux can set it
  // on a running process.
  ...(process.platform === 'linux' && {
    // Missing on other systems, where spreading `false` adds no key and the rounds rotate through
    // three mishaps instead of four.
    async 'a full disk'({ pid }: Scene, chance: Chance) {
      // The colon after the number sets the soft limit alone. The hard limit stays as it was,
      // which lets the soft one be raised again afterwards.
      const limit = (bytes: unknown) =>
        execFileSync('prlimit', [`--pid=${pid}`, `--fsize=${bytes}:`])
      limit(chance.pick([0, 100_000]))
      return () => limit('unlimited')
    },
  }),
}

const ROUNDS = Number(process.env.KELO_CRASH_ROUNDS ?? 8)
const ROUNDS_PER_PROFILE = 8

/** Works on four fronts at once, meets the mishap, works on, and is killed in the middle of it. */
async function workUntilKilled(scene: Scene, seed: string, mishap: keyof typeof MISHAPS) {
  const chance = createChance(seed)
  const refusals: string[] = []
  let isAlive = true
  let onStep = () => {}

  async function keepDoing(work: typeof transcribeOne) {
    // A generator per front, seeded with the function's name, so that the draws of one front do
    // not depend on how the others interleave with it.
    const own = createChance(`${seed} ${work.name}`)
    while (isAlive) {
      // The arrow looks `onStep` up at each step, so a front reports to whichever moment is being
      // awaited now. A failure is noted and the front carries on.
      await work(scene, own, () => onStep()).catch((error) => refusals.push(errorMessage(error)))
      await own.pause(40)
    }
  }

  /** Counted in requests of the slowest front, so that a slow machine gets as far as a fast one. */
  async function randomMoment() {
    for (let steps = 1 + chance.below(3); steps > 0; steps -= 1) {
      await new Promise<void>((resolve) => {
        onStep = resolve
      })
    }
    await chance.pause(250)
  }

  const fronts = [transcribeOne, editOne, fileOne, summarizeOne].map(keepDoing)
  await randomMoment()
  const endMishap = await MISHAPS[mishap]?.(scene, chance)
  await randomMoment()
  endMishap?.()
  if (chance.below(2) === 0) await randomMoment()
  await scene.kill()
  // Lowered only after the kill, so work is under way when it strikes. Waiting for the fronts then
  // keeps a late one from touching the shared records during the audit.
  isAlive = false
  await Promise.all(fronts)

  // Only a round without a mishap can say which refusals are legitimate.
  if (mishap !== 'nothing') return
  // One front deletes meetings that another is still working on.
  const expected = new RegExp(`${SOCKET_CLOSED}|meeting not found`, 'i')
  expect(refusals.filter((refusal) => !expected.test(refusal))).toEqual([])
}

// One test, with its own profile, per eight rounds: 20 rounds would give 1 to 8, 9 to 16 and 17 to
// 20.
for (let first = 1; first <= ROUNDS; first += ROUNDS_PER_PROFILE) {
  const last = Math.min(ROUNDS, first + ROUNDS_PER_PROFILE - 1)

  test(`nothing acknowledged is lost in kills ${first} to ${last}`, async ({ kelo, backend }) => {
    test.setTimeout(ROUNDS_PER_PROFILE * 60_000)
    const mishaps = Object.keys(MISHAPS) as (keyof typeof MISHAPS)[]
    const recording = writeSampleRecording(kelo.scratch('call.wav'))
    const sources = { recording, document: kelo.scratch('memo.md') }
    fs.writeFileSync(sources.document, `Памятка про ${PRIVATE_WORD}`)
    const unconfirmed = new Set<string>()
    const handedOver = { stopped: new Map(), parted: new Set<string>() }
    const place = { backend, sources, ledger: createLedger(), unconfirmed, ...handedOver }
    const launch = async () => ({ ...(await launchWithoutPage(kelo)), ...place })

    let scene = await launch()
    const { email, password } = backend.addAccount({ hasCloudConsent: true })
    // Done once per profile. Each later launch must find the session still there.
    await scene.bridge.kelo.login({ email, password })

    for (let round = first; round <= last; round += 1) {
      // With four mishaps, round 1 kills a worker, round 3 fills the disk and round 4 has no
      // trouble.
      const mishap = mishaps[round % mishaps.length] ?? 'nothing'
      await test.step(`kill ${round}, after ${mishap}`, async () => {
        await workUntilKilled(scene, `round ${round}`, mishap)
        scene = await launch()
        expect(await scene.bridge.kelo.getAuth()).toMatchObject({ email })
        await auditArchive(kelo, scene)
      })
    }

    await test.step('the work can go on', () => transcribeOne(scene, createChance(''), () => {}))
    expect(kelo.log()).not.toContain(PRIVATE_WORD)
  })
}
