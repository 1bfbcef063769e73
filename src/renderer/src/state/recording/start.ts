import { errorName } from '../../../../shared/errors.ts'
import { createGeneration, type IsCurrent } from '../../../../shared/generation.ts'
import { projectOf } from '../../../../shared/meetings/projects.ts'
import { clockTime } from '../../../../shared/time.ts'
import { resetElapsedSec } from '../../audio/recordingClock.ts'
import { i18n } from '../../i18n/i18n.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import type { PlaybackController } from '../../playback/controller.ts'
import type { Route } from '../appState.ts'
import type { State } from '../appStore.ts'
import type { Jobs } from '../jobs/jobs.ts'
import { type ImportJob, lostAudioCard } from '../jobs/slots.ts'
import type { Models } from '../models.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { readStoredTranscribeOnStop } from '../preferences.ts'
import { idleRecording, isCapturing, type RecordingState } from '../recordingState.ts'
import { gateOf } from '../window/gate.ts'
import { inView } from '../window/navigation.ts'
import { createRecordingAccess } from './access.ts'
import { findCurrentEvent, prefillFromEvent } from './calendarPrefill.ts'
import { originOf } from './origin.ts'
import { resetRecordingNotes } from './recordingNotes.ts'

export interface StartOverrides {
  project?: string
  /** Null is an explicit choice of automatic. */
  participantCount?: number | null
}

/** What the end of a recording needs to know about its start. */
export interface RecordingStart {
  startedAtMs: number
  origin: Route | null
  /** No newer recording has taken over the clock and the live notes. */
  isLatest: IsCurrent
}

export interface StartDeps extends ModuleDeps {
  jobs: Pick<Jobs, 'requireCapacity' | 'add' | 'replace' | 'drop'>
  models: Pick<Models, 'requireModelFiles'>
  playback: Pick<PlaybackController, 'setCaptureBlocked'>
}

/** An empty project on screen says that a recording will appear there. */
export function emptyProjectOnScreen({ route, projectFilter, meetings }: State): string | null {
  const hasEntries = () => meetings.some((meeting) => projectOf(meeting) === projectFilter)
  return route !== 'library' || hasEntries() ? null : projectFilter
}

function newRecording(state: State, overrides: StartOverrides): RecordingState {
  const {
    project = emptyProjectOnScreen(state) ?? state.defaultProject,
    participantCount = state.nextParticipantCount,
  } = overrides
  return {
    ...idleRecording(project),
    phase: 'recording',
    participantCount: participantCount ?? null,
    transcribeOnStop: readStoredTranscribeOnStop(),
  }
}

/** Why a capture failed that was not refused. */
function captureFailure(error: unknown): string {
  switch (errorName(error)) {
    case 'NotFoundError':
      return i18n.t('recording:micMissing')
    case 'NotReadableError':
      return i18n.t('recording:micBusy')
    default:
      return i18n.t('recording:captureFailed')
  }
}

export function createRecordingStart(deps: StartDeps) {
  const { store, kelo, track, jobs, models, playback } = deps
  const recordingGeneration = createGeneration()
  let latest: RecordingStart | null = null
  let failure: ImportJob | null = null

  function passesGates(): boolean {
    if (isCapturing(store.get().recording.phase)) {
      store.set(inView({ route: 'recording' }))
      return false
    }
    return (
      jobs.requireCapacity(({ source }) => source === 'recording') &&
      !store.get().recordingPreparing
    )
  }

  /**
   * The clock and the other track go on, so nothing else would tell. Once the recording is over, the
   * card says which one it was, or the next would seem to be at fault.
   */
  function warnOfLostTrack(source: 'mic' | 'system'): void {
    const time = clockTime(new Date(latest?.startedAtMs ?? Date.now()))
    const card = lostAudioCard(store.get().recording.title, () => i18n.t(`recording:${source}Lost`))
    jobs.add(card)

    const stopWatching = store.watch(
      ({ recording }) => recording.phase,
      (phase) => {
        if (isCapturing(phase)) return
        stopWatching()
        if (phase === 'idle') return jobs.drop(card)
        const { title } = store.get().recording
        jobs.replace(
          card,
          lostAudioCard(title, () => i18n.t(`recording:${source}LostIn`, { time })),
        )
      },
    )
  }

  async function startCapture(source: 'window' | 'tray'): Promise<boolean> {
    const access = createRecordingAccess(deps, source)
    try {
      // The tray has made its own, stricter check.
      if (source === 'window' && !(await access.precheckMicrophone())) return false
      const { systemAudio, micLost, systemLost } = await kelo.startCapture('system+mic')
      access.reportIfUnknown(systemAudio)
      void micLost?.then(() => warnOfLostTrack('mic'))
      void systemLost?.then(() => warnOfLostTrack('system'))
      return true
    } catch (error) {
      if (access.explainRefusal(error)) return false
      logFailure('startCapture')(error)
      // Shown over any job: the meeting may be going on unrecorded.
      failure = lostAudioCard(i18n.t('recording:micAccess.title'), () => captureFailure(error))
      jobs.add(failure)
      return false
    }
  }

  async function prefill(isLatest: IsCurrent, overrides: StartOverrides): Promise<void> {
    const event = await findCurrentEvent()
    const { recording } = store.get()
    if (!event || !isLatest() || !isCapturing(recording.phase)) return
    const isCountGiven = overrides.participantCount !== undefined
    store.set({ recording: prefillFromEvent(recording, event, isCountGiven) })
  }

  function openRecording(origin: Route | null, overrides: StartOverrides): void {
    track('recording_started')
    resetElapsedSec()
    resetRecordingNotes()
    latest = { startedAtMs: Date.now(), origin, isLatest: recordingGeneration.next() }
    const recording = newRecording(store.get(), overrides)
    store.set(
      inView({
        route: 'recording',
        recording,
        recordingPreparing: false,
        recordingProgress: 0,
        nextParticipantCount: undefined,
      }),
    )
    prefill(latest.isLatest, overrides).catch(logFailure('calendar findOverlap'))
  }

  /** Resolves with whether this call began a capture. Never rejects. */
  async function begin(source: 'window' | 'tray', overrides: StartOverrides = {}) {
    if (!passesGates()) return false
    if (failure) jobs.drop(failure)
    const origin = originOf(store.get().route)
    store.set({ recordingPreparing: true })
    // Nothing that Kelo itself plays may end up in the recording.
    playback.setCaptureBlocked(true)

    const started = (await models.requireModelFiles()) && (await startCapture(source))
    if (started) {
      openRecording(origin, overrides)
    } else {
      playback.setCaptureBlocked(false)
      store.set({ recordingPreparing: false })
    }
    return started
  }

  /** When this says no, the main process shows the window, with the alert if there is one. */
  async function startFromTray(overrides?: StartOverrides): Promise<{ started: boolean }> {
    const state = store.get()
    // Where a gate hides the window's own controls, it would also hide the recording's.
    const isCovered = gateOf(state) !== null
    if (isCovered || state.recording.phase !== 'idle' || state.recordingPreparing) {
      return { started: false }
    }
    const hasAccess = await createRecordingAccess(deps, 'tray')
      .precheckBoth()
      .catch(logFailure('tray-start permission check'))
    return { started: hasAccess === true && (await begin('tray', overrides)) }
  }

  return {
    startFromTray,
    /** The start of the recording that is running or paused; null at any other time. */
    live: () => (isCapturing(store.get().recording.phase) ? latest : null),
    /** While a recording runs, this only brings its screen back. */
    startRecording: (): void => void begin('window'),
  }
}
