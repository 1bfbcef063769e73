import { HOST_GONE_EVENT } from '../../../../shared/browserHost/protocol.ts'
import type { Unsubscribe } from '../../../../shared/listeners.ts'
import { i18n } from '../../i18n/i18n.ts'
import { onWindow, teardownOf } from '../../lib/teardown.ts'
import type { AppStore } from '../appStore.ts'
import type { Jobs } from '../jobs/jobs.ts'
import { lostAudioCard } from '../jobs/slots.ts'
import { defaultTitle, isCapturing } from '../recordingState.ts'
import { SETBACK_TEXTS } from './stopFailure.ts'

interface Deps {
  store: AppStore
  jobs: Pick<Jobs, 'add'>
  /** The answer to its request says what became of it. */
  isOwnStop(jobId?: string): boolean
}

/**
 * Says which recordings of an earlier page, or of an earlier run, could not become meetings, and
 * when the main process is there no more.
 */
export function listenToMainProcess({ store, jobs, isOwnStop }: Deps): Unsubscribe {
  return teardownOf(
    window.keloCapture?.onRecordingRescued(({ jobId, title = defaultTitle(), setback }) => {
      if (isOwnStop(jobId)) return
      jobs.add(lostAudioCard(title, () => i18n.t(SETBACK_TEXTS[setback], { title })))
    }),
    onWindow(HOST_GONE_EVENT, () => {
      const { phase, title } = store.get().recording
      const text = isCapturing(phase) ? 'recording:hostGoneRecording' : 'recording:hostGone'
      jobs.add(lostAudioCard(title, () => i18n.t(text)))
    }),
  )
}
