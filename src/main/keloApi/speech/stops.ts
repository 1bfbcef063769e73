// A meeting cannot be recorded twice. From the moment its tracks arrive, the main process answers
// for a recording: it becomes a meeting, in this run or at the next start, or goes to the unsaved
// recordings. Only the user's own word deletes it.

import { randomUUID } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import {
  type Meeting,
  NOTES_RESCUED_MARK,
  RECORDING_HELD_MARK,
  RECORDING_RESCUED_MARK,
  type WavTracks,
  WORKER_CANCELLED_MSG,
} from '@kelo/shared-types'
import { ingestNotes, type SaveRecordingAudioOnlyRequest, type StopDetails } from '@kelo/validation'
import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import type { RescuedRecording, StoredMeeting } from '../../../shared/api/index.ts'
import { errorCode, errorMessage } from '../../../shared/errors.ts'
import { projectOf } from '../../../shared/meetings/projects.ts'
import { buildAudioOnlyMeeting } from '../../asr/newMeeting.ts'
import { wavDurationSec } from '../../asr/wav.ts'
import type { RecordingSession, StoppedSound } from '../../audio/recordingSession.ts'
import type { Rescue } from '../../audio/rescue.ts'
import {
  newStopRecord,
  type StoppedRecordings,
  type StopRecord,
} from '../../audio/stoppedRecordings.ts'
import type { UnsavedRecordings } from '../../audio/unsavedRecordings.ts'
import { isInsideRoot } from '../../util/isInsideRoot.ts'
import type { CalendarLinks } from '../library/calendarLinks.ts'
import { addAudioOnlyMeeting } from './audioOnly.ts'
import { resolveRecordingStartMs } from './recordingStart.ts'

/** The page asks for its meeting as soon as it has the WAV, unless it has gone. */
const UNCLAIMED_MS = 10_000
const AUDIO_FILE = /\.(wav|webm)$/

export interface Stop extends StopRecord {
  wavPath: string
  project: string
  startMs: number
  /** When it would have ended without its pauses, so that it meets no event of a later time. */
  endMs: number
}

interface StopsDeps {
  store: RealMeetingStore
  calendarLinks: Pick<CalendarLinks, 'autoLinkByOverlap'>
  stopped: StoppedRecordings
  session: RecordingSession
  rescue: Rescue
  unsavedRecordings: Pick<UnsavedRecordings, 'move'>
  /** The page that asked for the meeting may have gone. */
  onMeetingStored(meeting: StoredMeeting): void
  onRecordingRescued(recording: RescuedRecording): void
}

export type Stops = ReturnType<typeof createStops>

function stopOf(wavPath: string, record: StopRecord): Stop {
  const { startedAtMs, stopMs, elapsedSec } = record
  const startMs = resolveRecordingStartMs(startedAtMs, stopMs, elapsedSec)
  const endMs = startMs + (wavDurationSec(wavPath) ?? elapsedSec) * 1000
  return { ...record, wavPath, startMs, endMs, project: projectOf(record) }
}

export function createStops(deps: StopsDeps) {
  const { store, calendarLinks, stopped, session, rescue } = deps
  const unclaimed = new Map<string, NodeJS.Timeout>()
  const settled = new Map<string, Promise<Meeting>>()
  store.onProjectGone(stopped.moveToProject)

  /** Adds what only the stop knows to a meeting that was built from its audio. */
  function withStopDetails(meeting: Meeting, stop: Stop): Meeting {
    return {
      ...meeting,
      startedAtUtc: new Date(stop.startMs).toISOString(),
      notes: ingestNotes(stop.notes, randomUUID),
      // It may have been renamed or deleted since the stop.
      project: projectOf(stopped.recordOf(stop.wavPath) ?? stop),
      participantCount: stop.participantCount,
    }
  }

  function linkAndReread(stop: Stop, splitJobId?: string): Meeting {
    const { meetingId, startMs, endMs, transcribe } = stop
    calendarLinks.autoLinkByOverlap(meetingId, startMs, endMs)
    const meeting = store.setDiarizationStatus(meetingId, 'none')
    const hasFailed = transcribe && meeting.transcriptStatus === 'none'
    const stored = hasFailed ? store.setTranscriptStatus(meetingId, 'error') : meeting
    deps.onMeetingStored({ ...stored, splitJobId })
    return stored
  }

  /** Throws if the user has confirmed the loss of this recording meanwhile. */
  function refuseDiscarded(stop: Stop): void {
    if (!stopped.isDiscarded(stop.wavPath)) return
    stopped.remove(stop.wavPath)
    throw new Error(WORKER_CANCELLED_MSG)
  }

  async function rescueWav(stop: Stop, cause: unknown): Promise<unknown> {
    const failure = await rescue(stop.wavPath, stop, [{ file: stop.wavPath }], cause)
    settleIfHeld(stop.wavPath, failure)
    return failure
  }

  /** If the transcript was wanted, the meeting says that it failed, and offers it again. */
  async function storeAudioOnly(stop: Stop): Promise<Meeting> {
    const { wavPath, startMs } = stop
    refuseDiscarded(stop)
    try {
      const meeting = buildAudioOnlyMeeting(wavPath, stop, new Date(startMs))
      await addAudioOnlyMeeting(store, withStopDetails(meeting, stop), wavPath)
    } catch (error) {
      throw await rescueWav(stop, error)
    }
    stopped.remove(wavPath)
    return linkAndReread(stop)
  }

  /** The meeting may be there from an attempt that was cut off before its audio had arrived. */
  async function complete(stop: Stop): Promise<Meeting> {
    const { wavPath, meetingId } = stop
    const begun = store.get(meetingId)
    if (!begun) return storeAudioOnly(stop)
    if (!begun.hasAudio) {
      await store.attachAudio(meetingId, wavPath).catch(async (error) => {
        throw await rescueWav(stop, error)
      })
    }
    stopped.remove(wavPath)
    return linkAndReread(stop)
  }

  function tell({ title, notes }: StopDetails, outcome?: RescuedRecording['outcome']): void {
    deps.onRecordingRescued({ title, hasNotes: notes.length > 0, outcome })
  }

  function tellOfRescue(details: StopDetails, failure: unknown): void {
    const message = errorMessage(failure)
    if (message.endsWith(NOTES_RESCUED_MARK)) tell(details, 'noAudio')
    else if (message.endsWith(RECORDING_RESCUED_MARK)) tell(details)
  }

  /** Brings a recording to its end without a page. Never rejects. */
  async function settle(wavPath: string): Promise<void> {
    const record = stopped.recordOf(wavPath)
    if (!record) return
    const meeting = session.resume(wavPath, record).then(async ({ isPart }) => {
      const stored = await complete(stopOf(wavPath, record))
      if (isPart) tell(record, 'savedInPart')
      else if (stored.transcriptStatus === 'error') tell(record, 'notTranscribed')
      return stored
    })
    settled.set(wavPath, meeting)
    try {
      await meeting
    } catch (error) {
      console.error(`Kelo: could not store a stopped recording (${errorCode(error)})`)
      settleIfHeld(wavPath, error)
      tellOfRescue(record, error)
    }
  }

  /** Waits for the page to ask for this recording's meeting, and otherwise sees to it alone. */
  function settleUnlessClaimed(wavPath: string): void {
    clearTimeout(unclaimed.get(wavPath))
    const timer = setTimeout(() => void settle(wavPath), UNCLAIMED_MS)
    unclaimed.set(wavPath, timer.unref())
  }

  /** By then, there may be room on the disk. */
  function settleIfHeld(wavPath: string, failure: unknown): void {
    if (errorMessage(failure).endsWith(RECORDING_HELD_MARK)) settleUnlessClaimed(wavPath)
  }

  async function rescueUnknown(file: string): Promise<void> {
    try {
      if (!AUDIO_FILE.test(file)) return await fs.promises.rm(file, { force: true })
      await deps.unsavedRecordings.move(file)
      deps.onRecordingRescued({ hasNotes: false })
    } catch (error) {
      stopped.leave(file)
      console.error(`Kelo: could not keep an unsaved recording (${errorCode(error)})`)
    }
  }

  async function persist({ details, ...tracks }: StoppedSound): Promise<WavTracks> {
    const project = details?.project && store.currentProject(details.project)
    const wav = await session.persist(
      { ...tracks, details: details && { ...details, project } },
      settle,
    )
    settleUnlessClaimed(wav.path)
    return wav
  }

  return {
    persist,

    /** The page has crashed before it had sent the rest. */
    async persistPart(recording: StoppedSound): Promise<void> {
      const details = recording.details ?? newStopRecord()
      try {
        await persist(recording)
        tell(details, 'savedInPart')
      } catch (error) {
        tellOfRescue(details, error)
      }
    },

    /** The meeting that is made without the page, which was merely slow to ask for it. */
    settledMeeting: ({ wavPath }: { wavPath: string }) => settled.get(path.resolve(wavPath)),

    /** The path comes from the page, and this module reads, moves and deletes what it names. */
    accept(request: SaveRecordingAudioOnlyRequest, transcribe: boolean): Stop {
      const wavPath = path.resolve(request.wavPath)
      if (!isInsideRoot(stopped.folder, path.dirname(wavPath))) {
        throw new Error('Kelo: wavPath is outside the recordings temp dir')
      }
      clearTimeout(unclaimed.get(wavPath))
      unclaimed.delete(wavPath)

      const known = stopped.recordOf(wavPath) ?? newStopRecord()
      const { meetingId, stopMs, project = store.currentProject(request.project) } = known
      const record = { ...newStopRecord({ ...request, transcribe }), meetingId, stopMs, project }
      try {
        stopped.accept(wavPath, record)
      } catch (error) {
        console.error(`Kelo: could not write down a stopped recording (${errorCode(error)})`)
      }
      return stopOf(wavPath, record)
    },

    release: ({ wavPath }: Stop): void => stopped.release(wavPath),
    withStopDetails,
    storeAudioOnly,
    linkAndReread,
    rescueWav,
    refuseDiscarded,
    discard: ({ wavPath }: Stop): void => stopped.remove(wavPath),
    settleUnlessClaimed,

    /** Brings what earlier runs have left to its end. */
    async settleLeftovers(): Promise<void> {
      const { owed, unknown } = stopped.takeLeftovers()
      await Promise.all([...owed.map(settle), ...unknown.map(rescueUnknown)])
    },

    isAnyUnderWay: stopped.isAnyUnderWay,

    /** The user has confirmed that a quit may discard every recording that is not a meeting yet. */
    discardAll(): void {
      for (const { meetingId } of stopped.discardAll()) {
        store
          .deleteMeeting(meetingId)
          .catch((error) => console.error('Kelo: discard failed', error))
      }
    },
    purge: stopped.purge,
  }
}
