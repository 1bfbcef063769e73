import { randomUUID } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import type { Meeting, TranscribeProgress } from '@kelo/shared-types'
import { ingestNotes } from '@kelo/validation'
import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import type { RescuedRecording, StoredMeeting } from '../../../shared/api/index.ts'
import { errorCode } from '../../../shared/errors.ts'
import { projectOf } from '../../../shared/meetings/projects.ts'
import { unsavedDocument } from '../../../shared/meetings/unsavedDocument.ts'
import type { Setback } from '../../../shared/setbacks.ts'
import { buildAudioOnlyMeeting } from '../../asr/newMeeting.ts'
import { wavDurationSec } from '../../asr/wav.ts'
import { WorkerCancelledError } from '../../asr/worker/asrHost.ts'
import { mixTracks } from '../../audio/mixTracks.ts'
import type { Ending, StoppedRecording, StoppedRecordings } from '../../audio/stoppedRecordings.ts'
import type { UnsavedRecordings } from '../../audio/unsavedRecordings.ts'
import { noteLine } from '../../store/files/markdown.ts'
import { PRIVATE_FILE_MODE } from '../../util/atomicFile.ts'
import type { CalendarLinks } from '../library/calendarLinks.ts'
import { deferredMembers } from './deferredTranscription.ts'
import { NO_RUN, type StartedRun } from './diarRuns.ts'
import { resolveRecordingStartMs } from './recordingStart.ts'
import type { SpeechJobs } from './speechJobs.ts'

const RETRY_MS = 10_000

export interface EndingDeps {
  store: RealMeetingStore
  calendarLinks: Pick<CalendarLinks, 'autoLinkByOverlap'>
  jobs: SpeechJobs
  stopped: StoppedRecordings
  unsavedRecordings: UnsavedRecordings
  config: { ffmpegPath: string | undefined }
  onTranscribeProgress(progress: TranscribeProgress): void
  /** The page that asked for the meeting may have gone. */
  onMeetingStored(meeting: StoredMeeting): void
  onRecordingRescued(recording: RescuedRecording): void
}

/** The words of a recording, and the run that still tells its speakers apart, or why there are none. */
interface Recognition {
  meeting?: Meeting
  splitJobId?: string
  run: StartedRun
  cause?: unknown
}

const NO_WORDS: Recognition = { run: NO_RUN }

const isTranscribed = ({ transcriptStatus = 'done' }: Meeting) => transcriptStatus === 'done'

/** It ends when it would have without its pauses, so that it meets no event of a later time. */
function timesOf({ wavPath, record }: StoppedRecording) {
  const { startedAtMs, stopMs, elapsedSec } = record
  const lengthSec = wavDurationSec(wavPath) ?? elapsedSec
  const startMs = resolveRecordingStartMs(startedAtMs, stopMs, elapsedSec || lengthSec)
  return { startMs, endMs: startMs + lengthSec * 1000 }
}

export function createEnding(deps: EndingDeps) {
  const { store, jobs, calendarLinks, stopped, unsavedRecordings, onTranscribeProgress } = deps
  const { transcribeDeferred } = deferredMembers(deps)

  /** For a later page: the one that stopped it has the ending for its answer. */
  const tell = ({ record: { title, jobId } }: StoppedRecording, setback: Setback) =>
    deps.onRecordingRescued({ title, jobId, setback })

  /**
   * Takes a recording from wherever it is to its one ending: for the page that waits, in a later
   * try, and at the next start. Never rejects.
   */
  async function bringToEnd(
    recording: StoppedRecording,
    wav = makeWav(recording),
  ): Promise<Ending> {
    recording.ending = wav
      .then(() => makeMeeting(recording))
      .catch((cause) => giveUp(recording, cause))
    const ending = await recording.ending
    const { fate } = ending
    // What waits has not come to its end.
    if (fate !== 'saved' && fate !== 'discarded' && fate !== 'waiting') tell(recording, fate)
    return ending
  }

  /** Writes down what came from the page, and mixes it. */
  async function makeWav(recording: StoppedRecording): Promise<void> {
    refuseDiscarded(recording)
    const { wavPath, record, tracks } = recording
    if (fs.existsSync(wavPath)) return
    // On a disk without any room this fails at once, and not after hours of sound were decoded.
    stopped.write(recording)
    for (const [file, bytes] of tracks ?? []) {
      await fs.promises.writeFile(file, bytes, { mode: PRIVATE_FILE_MODE, flush: true })
      refuseDiscarded(recording)
    }
    recording.tracks = undefined
    const trackBytes = await mixTracks(deps.config.ffmpegPath, wavPath, record)
    if (trackBytes < (record.trackBytes ?? 0)) stopped.update(recording, { isPart: true })
  }

  /**
   * After a stop, the meeting comes with its words. What has waited on the disk is safe in the
   * library first, and its words follow there.
   */
  async function makeMeeting(recording: StoppedRecording): Promise<Ending> {
    refuseDiscarded(recording)
    const { wavPath } = recording
    const { state, transcribe, meetingId } = recording.record
    const wordsFirst = transcribe && state === 'stopped'
    const words = wordsFirst ? await recognize(recording) : NO_WORDS
    try {
      refuseDiscarded(recording)
      // From an attempt that was cut off before the audio had arrived.
      const begun = store.get(meetingId)
      if (!begun) addMeeting(recording, words)
      if (!begun?.hasAudio) await store.attachAudio(meetingId, wavPath)
    } catch (error) {
      await words.run.abandon()
      throw error
    }
    stopped.update(recording, { state: 'done' })
    await words.run.releaseAudio(async () => stopped.remove(wavPath))
    // The user may have deleted it already.
    if (transcribe && !wordsFirst && store.get(meetingId)) transcribeLater(recording)
    return present(recording, words)
  }

  async function recognize(recording: StoppedRecording): Promise<Recognition> {
    const { wavPath, record } = recording
    const { meetingId, title, project, participantCount, jobId = randomUUID() } = record
    const run = jobs.diarRuns.startDiarRun(wavPath, jobId)
    onTranscribeProgress({ phase: 'asr', progress: 0, message: 'Завершаем расшифровку…' })
    try {
      const fields = { meetingId, title, project, participantCount }
      const { startMs } = timesOf(recording)
      const meeting = await jobs.recognizer().transcribe(wavPath, fields, startMs, jobId)
      run.armDiarRunExpiry(meetingId)
      return { meeting, splitJobId: jobId, run }
    } catch (cause) {
      await run.abandon()
      // The user has cancelled it, or Kelo is quitting.
      if (cause instanceof WorkerCancelledError) throw cause
      return { run, cause }
    }
  }

  function addMeeting(recording: StoppedRecording, { meeting }: Recognition): void {
    const { wavPath, record } = recording
    const { startMs, endMs } = timesOf(recording)
    const known = {
      startedAtUtc: new Date(startMs).toISOString(),
      notes: ingestNotes(record.notes, randomUUID),
      project: projectOf(record),
      participantCount: record.participantCount,
    }
    const heard = meeting ?? buildAudioOnlyMeeting(wavPath, record, new Date(startMs))
    store.add({ ...heard, ...known }, { writeRaw: Boolean(meeting) })
    if (meeting) onTranscribeProgress({ phase: 'asr', progress: 1 })
    calendarLinks.autoLinkByOverlap(record.meetingId, startMs, endMs)
  }

  /** As the user can have it done with a meeting that is audio only. Any other is left as it is. */
  function transcribeLater(recording: StoppedRecording): void {
    const { meetingId } = recording.record
    transcribeDeferred({ meetingId, jobId: randomUUID() }).catch((error) => {
      if (!(error instanceof WorkerCancelledError)) tell(recording, 'notTranscribed')
    })
  }

  /** Shows the meeting as the library has it now. */
  function present({ record }: StoppedRecording, words = NO_WORDS): Ending {
    const { splitJobId, cause } = words
    const stored = store.get(record.meetingId)
    // The user has deleted it already.
    if (!stored) return { fate: 'discarded' }
    const meeting = cause ? store.setTranscriptStatus(stored.id, 'error') : stored
    deps.onMeetingStored({ ...meeting, splitJobId })
    if (record.isPart) return { fate: 'savedInPart', cause }
    if (cause) return { fate: 'notTranscribed', cause }
    return { fate: stored.hasAudio ? 'saved' : 'savedWithoutAudio' }
  }

  async function giveUp(recording: StoppedRecording, cause: unknown): Promise<Ending> {
    if (isDiscarded(recording)) return discard(recording)
    try {
      // Only a quit stops a worker unasked, and the next start goes on from here.
      if (!(cause instanceof WorkerCancelledError)) return await keep(recording, cause)
    } catch (error) {
      console.error(`Kelo: could not keep an unsaved recording (${errorCode(error)})`)
    }
    // In memory it is lost by a quit. The page has this for its answer, so its job is over.
    const state = recording.tracks ? 'stopped' : 'waiting'
    stopped.update(recording, { state, jobId: undefined })
    const tryAgain = () => stopped.get(recording.wavPath) && bringToEnd(recording)
    setTimeout(tryAgain, RETRY_MS).unref()
    return { fate: 'waiting', cause }
  }

  /** Takes all that there is to the unsaved recordings, or throws and can be called again. */
  async function keep(recording: StoppedRecording, cause: unknown): Promise<Ending> {
    const { wavPath, record, tracks } = recording
    const { title, notes, startedAtMs, stopMs, meetingId } = record
    const begun = store.get(meetingId)
    const isWorthKeeping = begun && (isTranscribed(begun) || begun.hasAudio)
    if (!isWorthKeeping) await store.deleteMeeting(meetingId)

    // What has to be written comes first, and has the rest wait with it.
    for (const [file, bytes] of tracks ?? []) {
      await unsavedRecordings.write(path.basename(file), bytes)
    }
    const hasDocument = !isWorthKeeping && Boolean(title || notes.length > 0)
    if (hasDocument) {
      const document = unsavedDocument({ title, notes, startMs: startedAtMs ?? stopMs }, noteLine)
      await unsavedRecordings.write(`${path.parse(wavPath).name}.md`, document)
    }
    const files = stopped.soundOf(wavPath).filter((file) => !tracks?.has(file))
    for (const file of files) await unsavedRecordings.move(file)

    stopped.end(recording, 'done')
    if (isWorthKeeping) return present(recording)
    const hasSound = tracks?.size || files.length > 0
    if (!hasSound) return { fate: hasDocument ? 'notesOnly' : 'discarded', cause }
    return { fate: notes.length > 0 ? 'unsavedWithNotes' : 'unsaved', cause }
  }

  const isDiscarded = ({ record: { state, jobId = '' } }: StoppedRecording) =>
    state === 'discarded' || jobs.isCancelled(jobId)

  function refuseDiscarded(recording: StoppedRecording): void {
    if (isDiscarded(recording)) throw new WorkerCancelledError()
  }

  function discard(recording: StoppedRecording): Ending {
    stopped.end(recording, 'discarded')
    store
      .deleteMeeting(recording.record.meetingId)
      .catch((error) => console.error('Kelo: discard failed', error))
    return { fate: 'discarded', cause: new WorkerCancelledError() }
  }

  return { makeWav, bringToEnd, discard }
}
