import type { Meeting } from '@kelo/shared-types'
import { vi } from 'vitest'
import type { KeloBridge } from '../../../src/renderer/src/kelo.ts'
import { pageObjects } from './fakePage.ts'
import { type AppSetup, settle, startApp } from './startApp.tsx'

/** A machine that grants everything, and whose capture works. */
export const RECORDER_API: Partial<KeloBridge> = {
  getMediaPermissions: async () => ({ microphone: 'granted' }),
  startCapture: async () => ({ startedAt: 0, systemAudio: { access: 'granted' } }),
  stopCapture: async () => ({ path: '/tmp/recording.wav', sampleRate: 16_000 }),
}

/** Requests for a meeting that stay open until the test answers them. */
function openRequests() {
  const requests: PromiseWithResolvers<Meeting>[] = []
  function request(): Promise<Meeting> {
    const pending = Promise.withResolvers<Meeting>()
    requests.push(pending)
    return pending.promise
  }

  /** Answers the oldest one; a text is a failure as the channel words it. */
  async function answer(outcome: Meeting | string): Promise<void> {
    const pending = requests.shift()
    if (!pending) throw new Error('no request is open')
    if (typeof outcome !== 'string') pending.resolve(outcome)
    else pending.reject(new Error(`Error invoking remote method 'kelo:x': Error: ${outcome}`))
    await settle()
  }
  return { request, answer }
}

/** An application that can record. Its jobs stay in flight until `answer` and `answerSplit`. */
export async function startRecordingApp({ api, state }: AppSetup = {}) {
  const jobs = openRequests()
  const splits = openRequests()
  const reports = vi.spyOn(pageObjects.keloCapture, 'reportRecordingStatus')
  const app = await startApp({
    api: {
      ...RECORDER_API,
      transcribe: jobs.request,
      saveRecordingAudioOnly: jobs.request,
      transcribeDeferred: jobs.request,
      diarize: splits.request,
      ...api,
    },
    state: { route: 'calendar', ...state },
  })

  async function record(): Promise<void> {
    app.actions.startRecording()
    await settle()
  }

  async function stopRecording(): Promise<void> {
    app.actions.stopRecording()
    await settle()
  }

  return {
    ...app,
    record,
    stopRecording,
    answer: jobs.answer,
    answerSplit: splits.answer,
    /** What the main process has been told of the recording. */
    reports: () => reports.mock.calls.map(([status]) => status),
    /** The usage events since the launch. */
    events: () => app.events().filter(([name]) => name !== 'app_start'),
  }
}
