import type { Unsubscribe } from '../../../../shared/listeners.ts'
import type { Jobs } from '../jobs/jobs.ts'
import { lostAudioCard } from '../jobs/slots.ts'
import { defaultTitle } from '../recordingState.ts'
import { rescuedText } from './stopFailure.ts'

/** Says which recordings of an earlier page, or of an earlier run, could not become meetings. */
export function listenToOtherStops(jobs: Pick<Jobs, 'add'>): Unsubscribe | undefined {
  return window.keloCapture?.onRecordingRescued(({ title, hasNotes }) =>
    jobs.add(lostAudioCard(title ?? defaultTitle(), rescuedText(hasNotes))),
  )
}
