import type { NarrationCue } from '../../../../shared/demo/narration.ts'

/** The paragraph at a position; -1 before the first. */
export function cueIndexAt(cues: readonly NarrationCue[], seconds: number): number {
  return cues.findLastIndex(({ startSec }) => startSec <= seconds)
}

/** The first paragraph after `index` that has a hint. */
export function nextHinted(cues: readonly NarrationCue[], index: number): NarrationCue | undefined {
  return cues.find(({ hint }, at) => at > index && hint)
}
