/*
 * Joins the kept flags with one running sequence, which `starts` begins and `progress` moves on or
 * ends; both get the same `sequence` object and write flags through functions of `flags`.
 */
import { teardownOf } from '../../lib/teardown.ts'
import { createFlags, type FlagsDeps } from './flags.ts'
import { createProgress } from './progress.ts'
import { createRunningSequence } from './runningSequence.ts'
import { createStarts } from './starts.ts'

/** The checklist's flags, which are kept, and the running guided sequence, which never is. */
export function createFirstSteps(deps: FlagsDeps) {
  const flags = createFlags(deps)
  const sequence = createRunningSequence(deps)
  const starts = createStarts({ ...deps, sequence, markAutoShown: flags.markAutoShown })
  const { markAgentAsked } = flags.actions
  const progress = createProgress({ ...deps, sequence, markAgentAsked })

  return {
    actions: { ...flags.actions, ...starts.actions, ...progress.actions },
    // The flags and the progress are already watching when `starts` begins.
    start: () => teardownOf(flags.start(), progress.start(), starts.start()),
  }
}
