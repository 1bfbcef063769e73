import type { IsCurrent } from '../../shared/generation.ts'
import type { ConfirmOptions, Dialogs } from '../shell/desktop.ts'

export interface DiscardQuestionDeps {
  dialogs: Pick<Dialogs, 'confirm'>
  /** Gives a check that holds until a recording begins. */
  untilNextRecording(): IsCurrent
}

/** "outdated": a recording has begun since, and the user's yes was not about that one. */
type Answer = 'discard' | 'keep' | 'outdated'

/** Asks whether what is being recorded or processed may be discarded. */
export function createDiscardQuestion({ dialogs, untilNextRecording }: DiscardQuestionDeps) {
  let box: AbortController | undefined

  return {
    async ask(options: ConfirmOptions): Promise<Answer> {
      try {
        for (;;) {
          box = new AbortController()
          const isCurrent = untilNextRecording()
          const discard = await dialogs.confirm(options, box.signal)
          if (discard) return isCurrent() ? 'discard' : 'outdated'
          if (!box.signal.aborted) return 'keep'
        }
      } finally {
        box = undefined
      }
    },

    /** Asks an open question anew, since its box may lie behind a window. False if none is open. */
    bringForward(): boolean {
      box?.abort()
      return box !== undefined
    },
  }
}
