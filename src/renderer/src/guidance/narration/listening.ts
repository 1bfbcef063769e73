import { type AnalyticsNarrationParagraph, NARRATION_PARAGRAPHS } from '@kelo/validation'
import { DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'
import { DEMO_NARRATION_CUES } from '../../../../shared/demo/narration.ts'
import { teardownOf } from '../../lib/teardown.ts'
import type { PlaybackController } from '../../playback/controller.ts'
import type { ChainKey } from '../../state/firstSteps/sequences.ts'
import type { Track } from '../../state/track.ts'
import { cueIndexAt } from './cues.ts'

type NarrationPlaybackSource = Pick<
  PlaybackController,
  'getSnapshot' | 'getCurrentTime' | 'subscribe' | 'subscribeTime' | 'onStopped'
>

interface ListeningDeps {
  playback: NarrationPlaybackSource
  track: Track
}

/** From the demo's first sound until the player lets go of it. Pauses stay within it. */
interface Run {
  paragraph: AnalyticsNarrationParagraph
  reached: Set<AnalyticsNarrationParagraph>
  /** A pause would be the listener's own, and is to be reported. */
  sounding: boolean
}

/** Reports how the demo is listened to. Only paragraph numbers and sequence names leave it. */
export function createNarrationAnalytics({ playback, track }: ListeningDeps) {
  let run: Run | null = null
  /** The player tells who stopped it only after it has announced the change. */
  let justEnded: Run | null = null

  function readParagraph(): void {
    const paragraph =
      NARRATION_PARAGRAPHS[cueIndexAt(DEMO_NARRATION_CUES, playback.getCurrentTime())]
    if (!run || !paragraph) return
    run.paragraph = paragraph
    if (run.reached.has(paragraph)) return
    run.reached.add(paragraph)
    track('narration_paragraph_reached', { paragraph })
  }

  function followSession(): void {
    const { meetingId, status } = playback.getSnapshot()
    justEnded = meetingId === DEMO_MEETING_ID ? null : run
    if (meetingId !== DEMO_MEETING_ID) {
      run = null
    } else if (run) {
      if (run.sounding && status === 'paused')
        track('narration_paused', { paragraph: run.paragraph })
      run.sounding = status === 'playing'
    } else if (status === 'playing') {
      run = { paragraph: '1', reached: new Set(), sounding: true }
      track('narration_started')
      readParagraph()
    }
  }

  function reportStop({ meetingId, user }: { meetingId: string; user: boolean }): void {
    if (!justEnded || !user || meetingId !== DEMO_MEETING_ID) return
    track('narration_stopped', { paragraph: justEnded.paragraph })
  }

  return {
    attach: () =>
      teardownOf(
        playback.subscribe(followSession),
        playback.subscribeTime(readParagraph),
        playback.onStopped(reportStop),
      ),

    /** The pause that follows at once is the guide's, made for this sequence. */
    gatePause(chain: ChainKey): void {
      if (!run) return
      track('narration_gated', { chain })
      run.sounding = false
    },
  }
}
