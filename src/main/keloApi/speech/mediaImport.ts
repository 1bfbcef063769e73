/*
 * Turns a media file chosen by the user into a stored meeting. The source is first decoded to a
 * temporary WAV, which then goes either through recognition with a parallel diarization run or
 * straight into the store as audio only. Both routes add the meeting before linking it to a
 * calendar event and attaching the audio, and both see to the removal of the WAV. Project renames
 * and deletions are followed from before decoding until the import ends, so the meeting lands in
 * the project's current successor.
 */
import fs from 'node:fs'
import path from 'node:path'
import type { Meeting, TranscribeProgress } from '@kelo/shared-types'
import type { ImportMediaRequest } from '@kelo/validation'
import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import type { StoredMeeting } from '../../../shared/api/index.ts'
import { buildAudioOnlyMeeting } from '../../asr/newMeeting.ts'
import { wavDurationSec } from '../../asr/wav.ts'
import { decodeMediaToWav } from '../../audio/decodeMedia.ts'
import type { Dialogs } from '../../shell/desktop.ts'
import type { LinkedEvent } from '../../store/operations/annotations.ts'
import type { Translator } from '../../texts/translator.ts'
import { PRIVATE_FOLDER_MODE } from '../../util/atomicFile.ts'
import type { CalendarLinks } from '../library/calendarLinks.ts'
import type { Members } from '../members.ts'
import type { SpeechJobs } from './speechJobs.ts'

const AUDIO_EXTENSIONS = ['wav', 'mp3', 'm4a', 'aac', 'ogg', 'opus', 'flac']
const VIDEO_EXTENSIONS = ['webm', 'mp4', 'mov', 'mkv', 'avi', 'm4v']
const IMPORT_FILTER = {
  name: 'Аудио, видео и документы',
  extensions: [...AUDIO_EXTENSIONS, ...VIDEO_EXTENSIONS, 'md', 'txt'],
}

interface MediaImportDeps {
  store: RealMeetingStore
  jobs: SpeechJobs
  calendarLinks: CalendarLinks
  dialogs: Pick<Dialogs, 'pickFile'>
  t: Translator['t']
  importsDir: string
  config: { ffmpegPath: string | undefined }
  onTranscribeProgress(progress: TranscribeProgress): void
  /** The page that asked for the import may have gone. */
  onMeetingStored(meeting: StoredMeeting): void
}

/**
 * What both storing routes work from: the request, the result of decoding, and the event and
 * project lookup settled before decoding began.
 */
interface DecodedImport extends ImportMediaRequest {
  wavPath: string
  /**
   * Handed back to the caller of `importMedia` only; the meeting passed to `onMeetingStored` does
   * not carry it.
   */
  endedEarly: boolean
  /** Where the meeting goes, whatever has become of `project` since. */
  currentProject(): string
  /** The event that the user picked, if any. */
  event: LinkedEvent | null
}

/** The user still has the source file, so a failed import keeps nothing. */
function discardWav({ wavPath }: DecodedImport): Promise<void> {
  // `force` accepts a file that is already gone and other failures are only logged, so this does
  // not reject, as `releaseAudio` requires.
  return fs.promises
    .rm(wavPath, { force: true })
    .catch((error) => console.error('Kelo: import temp WAV cleanup failed', error))
}

export function mediaImportMembers(deps: MediaImportDeps) {
  const { store, jobs, calendarLinks, importsDir, config, onTranscribeProgress } = deps

  function decode({ path: source, jobId }: ImportMediaRequest) {
    // Tracked under the job id that `cancelImport` receives; the signal carries the cancel into
    // the decoder.
    return jobs.trackDecode(jobId, async (signal) => {
      await fs.promises.mkdir(importsDir, { recursive: true, mode: PRIVATE_FOLDER_MODE })
      const wavPath = path.join(importsDir, `import-${Date.now()}-${jobId}.wav`)
      const { ffmpegPath } = config
      const decoded = await decodeMediaToWav({ ffmpegPath, source, output: wavPath, signal })
      return { ...decoded, wavPath }
    })
  }

  // An event picked by the user wins over matching by time, and an undated file is not matched at
  // all. Otherwise the recording's span is compared: a start at 09:30:00 with a WAV of 90 seconds
  // gives 09:30:00 to 09:31:30. If the WAV yields no duration, the meeting's whole minutes stand
  // in.
  async function link(meeting: Meeting, media: DecodedImport) {
    const { event, wavPath, startedAtMs, undated } = media
    if (event) return calendarLinks.writeManualLink(meeting.id, event)
    if (undated) return
    const seconds = wavDurationSec(wavPath) ?? meeting.durationMin * 60
    return calendarLinks.autoLinkByOverlap(meeting.id, startedAtMs, startedAtMs + seconds * 1000)
  }

  // The audio is all that this meeting has, so a failure to attach it, or to link the meeting,
  // deletes the meeting again and fails the import.
  async function storeAudioOnly(media: DecodedImport): Promise<Meeting> {
    const { wavPath, title } = media
    const fields = { title, project: media.currentProject(), elapsedSec: 0 }
    const start = new Date(media.startedAtMs)
    const meeting = buildAudioOnlyMeeting(wavPath, fields, start)
    try {
      store.add({ ...meeting, startedAtUtc: start.toISOString() }, { writeRaw: false })
      await store.attachAudio(meeting.id, wavPath)
      await link(meeting, media)
      return store.setDiarizationStatus(meeting.id, 'none')
    } catch (error) {
      // A failed rollback is only logged, so that the caller still gets the error that caused it.
      await store
        .deleteMeeting(meeting.id)
        .catch((failure) => console.error('Kelo: import rollback failed', failure))
      throw error
    } finally {
      await discardWav(media)
    }
  }

  async function storeTranscribed(media: DecodedImport): Promise<Meeting> {
    const { wavPath, jobId, startedAtMs, title, project, participantCount } = media
    // Started before recognition so that both workers go through the WAV at the same time. Without
    // the diarization model this is `NO_RUN`, and the steps below work unchanged.
    const run = jobs.diarRuns.startDiarRun(wavPath, jobId)
    onTranscribeProgress({ phase: 'asr', progress: 0, message: 'Расшифровываем…' })
    try {
      const fields = { title, project, participantCount }
      const meeting = await jobs.recognizer().transcribe(wavPath, fields, startedAtMs, jobId)
      // From here the run can be found by its meeting, so cancelling the meeting's diarization
      // reaches it even before anyone joins.
      run.armDiarRunExpiry(meeting.id)

      // The project is read again here, because it may have been renamed or deleted while
      // recognition ran.
      store.add({
        ...meeting,
        project: media.currentProject(),
        startedAtUtc: new Date(startedAtMs).toISOString(),
        participantCount,
      })
      await link(meeting, media)
      // Unlike in the audio-only route, a failure here keeps the meeting: the transcript is worth
      // having without its audio.
      await store
        .attachAudio(meeting.id, wavPath)
        .catch((error) => console.error('Kelo: importMedia attachAudio failed', error))
      onTranscribeProgress({ phase: 'asr', progress: 1 })

      // With a real run this only schedules the removal for when the run settles; with `NO_RUN`
      // the WAV is removed at once. The audio must therefore be attached before this point.
      await run.releaseAudio(() => discardWav(media))
      return store.setDiarizationStatus(meeting.id, 'none')
    } catch (error) {
      // Waits for the run to settle, so that the WAV is not deleted while the other worker is
      // reading it.
      await run.abandon()
      await discardWav(media)
      throw error
    }
  }

  return {
    async pickImportFile() {
      const title = deps.t('importMediaTitle')
      const file = await deps.dialogs.pickFile({ title, filters: [IMPORT_FILTER] })
      // The Windows rules know both kinds of slash.
      return file ? { path: file, name: path.win32.basename(file) } : null
    },

    async importMedia(request) {
      const event = calendarLinks.resolveLinkEvent(request.linkEventRef)
      let project = store.currentProject(request.project)
      // Renames chain: after A becomes B, `project` is B, so B becoming C is followed as well. A
      // new project that takes the name A changes nothing.
      const unfollow = store.onProjectGone((name, successor) => {
        if (name === project) project = successor
      })
      const currentProject = () => project
      try {
        const media = { ...request, event, currentProject, ...(await decode(request)) }
        // Awaited inside the `try`, so that `unfollow` runs only after the meeting has been
        // stored.
        const meeting = await (request.transcribe ? storeTranscribed(media) : storeAudioOnly(media))
        // Tells the page which run to join for the speakers. An audio-only import has started
        // none.
        const splitJobId = request.transcribe ? request.jobId : undefined
        deps.onMeetingStored({ ...meeting, splitJobId })
        return media.endedEarly ? { ...meeting, endedEarly: true } : meeting
      } finally {
        unfollow()
      }
    },

    cancelImport: async (jobId) => jobs.cancelJob(jobId),
  } satisfies Members
}
