import { durationBucket } from '@kelo/validation'
import { getElapsedSec, resetElapsedSec } from '../../audio/recordingClock.ts'
import { clampParticipants } from '../../lib/clamp.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { idleRecording, type RecordingState } from '../recordingState.ts'
import { resolveOriginRoute } from './origin.ts'
import { resetRecordingNotes } from './recordingNotes.ts'
import type { RecordingStart } from './start.ts'

interface ControlsDeps extends ModuleDeps {
  live(): RecordingStart | null
}

export type RecordingControls = ReturnType<typeof createRecordingControls>

/** Whatever does not apply to the phase is ignored: the tray's menu may be a step behind. */
export function createRecordingControls({ store, kelo, track, live }: ControlsDeps) {
  const phase = () => store.get().recording.phase

  /** What is stopped has been handed over as it was. */
  function change(fields: Partial<RecordingState>): void {
    if (live()) store.set(({ recording }) => ({ recording: { ...recording, ...fields } }))
  }

  return {
    pauseRecording(): void {
      if (phase() !== 'recording') return
      kelo.pauseCapture().catch(logFailure('pauseCapture'))
      change({ phase: 'paused' })
    },

    resumeRecording(): void {
      if (phase() !== 'paused') return
      kelo.resumeCapture().catch(logFailure('resumeCapture'))
      change({ phase: 'recording' })
    },

    /** Discards the audio and the notes. The caller has asked the user. */
    cancelRecording(): void {
      const start = live()
      if (!start) return
      track('recording_abandoned', { duration_bucket: durationBucket(getElapsedSec()) })
      resetElapsedSec()
      resetRecordingNotes()
      kelo.cancelRecording().catch(logFailure('cancelRecording'))
      store.set((state) => ({
        route: resolveOriginRoute(state, start.origin),
        recording: idleRecording(state.defaultProject),
        lastProject: state.recording.project,
        recordingProgress: 0,
      }))
    },

    /** Null is automatic. */
    setParticipantCount(count: number | null): void {
      const participantCount = count === null ? null : clampParticipants(count)
      change({ participantCount, participantCountTouched: true })
    },

    setRecordingTitle: (title: string) => change({ title }),
    setRecordingProject: (project: string) => change({ project }),
    /** For this recording only; the default is kept by the settings. */
    setTranscribeOnStop: (transcribeOnStop: boolean) => change({ transcribeOnStop }),
  }
}
