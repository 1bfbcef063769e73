import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Meeting, TranscribeProgress } from '@kelo/shared-types'
import type { DiarizeFn } from '../../../services/meetingFolder/diarization.ts'
import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import type { StoredMeeting } from '../../../shared/api/index.ts'
import { WorkerCancelledError } from '../../asr/worker/asrHost.ts'
import { DiarWorkerCancelledError } from '../../asr/worker/diarHost.ts'
import type { Notifications } from '../../shell/desktop.ts'
import type { Translator } from '../../texts/translator.ts'
import type { Members } from '../members.ts'
import type { SpeechJobs } from './speechJobs.ts'

/** Finding the turns fills this much of the bar; giving each word its speaker is the rest. */
const TURNS_SHARE = 0.95
const NOTICE_TITLE = 'Кело'

/** The work behind the store's `diarize`, which owns the status and commits the result. */
export function createDiarizeFn(jobs: SpeechJobs): DiarizeFn {
  return async (wavPath, ceiling, onProgress, signal, meetingId, jobId) => {
    try {
      const turns = await jobs.diarRuns.speakerTurns({ wavPath, meetingId, jobId }, (fraction) =>
        onProgress(TURNS_SHARE * fraction),
      )
      if (!turns || signal.cancelled) return null

      const result = await jobs.recognizer().assign(meetingId, wavPath, turns, ceiling)
      // Storing the result takes as long again, and others wait for their turn.
      await nextTurn()
      if (signal.cancelled) return null
      onProgress(1)
      return result
    } catch (error) {
      if (error instanceof WorkerCancelledError || error instanceof DiarWorkerCancelledError) {
        return null
      }
      console.error('Kelo: diarization failed:', error)
      throw error
    }
  }
}

interface DiarizationDeps {
  store: Pick<RealMeetingStore, 'get' | 'diarize' | 'cancelDiarization'>
  jobs: SpeechJobs
  notifications: Notifications
  t: Translator['t']
  focusWindow(): void
  onOpenMeeting(meetingId: string): void
  onTranscribeProgress(progress: TranscribeProgress): void
  /** The page that asked for the split may have gone. */
  onMeetingStored(meeting: StoredMeeting): void
}

export function diarizationMembers(deps: DiarizationDeps) {
  const { store, jobs, notifications, t } = deps

  function announceReady({ id, title }: Meeting): void {
    if (!notifications.isSupported()) return
    notifications.show({
      title: NOTICE_TITLE,
      body: t('notificationBody', { title }),
      onClick() {
        deps.focusWindow()
        // The notification stays in the system's list, and may be older than a deletion.
        if (store.get(id)) deps.onOpenMeeting(id)
      },
    })
  }

  async function separateSpeakers(meetingId: string, count?: number | null, jobId?: string) {
    const report = (progress: number) =>
      deps.onTranscribeProgress({ meetingId, phase: 'diarization', progress })
    try {
      const meeting = await store.diarize(meetingId, report, count, jobId)
      // A meeting that was deleted meanwhile comes back as it was before, which may be "done".
      if (meeting.diarizationStatus === 'done' && store.get(meetingId)) announceReady(meeting)
      return meeting
    } finally {
      const stored = store.get(meetingId)
      if (stored) deps.onMeetingStored(stored)
    }
  }

  function unchanged(meetingId: string): Meeting {
    const meeting = store.get(meetingId)
    if (!meeting) throw new Error(`Meeting not found: ${meetingId}`)
    return meeting
  }

  return {
    async diarize(meetingId, participantCount, jobId) {
      const run = () => separateSpeakers(meetingId, participantCount, jobId)
      if (jobId) return jobs.diarRuns.withClaim(jobId, run) ?? unchanged(meetingId)
      return jobs.diarRuns.isModelReady() ? run() : unchanged(meetingId)
    },

    async cancelDiarization(meetingId) {
      jobs.cancelDiarization(meetingId)
      store.cancelDiarization(meetingId)
    },
  } satisfies Members
}
