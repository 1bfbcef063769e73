/*
 * Checks how the application comes up, and how it keeps in step with the main process afterwards.
 * `startApp` runs it over a scripted main process, `push` plays that process's events, and
 * `lateAnswers` holds replies back until a test settles them by their index. With these the tests
 * put early events, failed reads and late replies in a chosen order and look at the resulting
 * state. The last one follows the busy signals that the state sends to the updater.
 */
import type { ModelStatus } from '@kelo/shared-types'
import { render } from '@testing-library/react'
import { StrictMode } from 'react'
import { expect, test, vi } from 'vitest'
import { aMeeting, someSettings } from '../../../../test/support/builders.ts'
import { pageObjects, push } from '../../../../test/support/page/fakePage.ts'
import { lateAnswers } from '../../../../test/support/page/lateAnswers.ts'
import { settle, startApp } from '../../../../test/support/page/startApp.tsx'
import { AppProvider } from './AppProvider.tsx'
import { type AppCtx, useApp } from './useApp.ts'

const READY: ModelStatus = { state: 'ready', progress: 100 }
const fail = () => Promise.reject(new Error('the database is locked'))

test('a cold start under strict mode reports itself once, and loses nothing that came early', async () => {
  // Only for its scripted main process: the provider makes an application of its own.
  const { kelo, stop } = await startApp({ api: { listMeetings: async () => [aMeeting()] } })
  // Stopped and cleared, so that the pushes and the single `app_start` below concern the
  // provider's application alone.
  stop()
  kelo.trackEvent.mockClear()
  const statuses = lateAnswers(kelo.getModelStatus)
  // These come before the provider is rendered, so they have to be kept until it can act on them.
  // The paths also cover backslashes and an extension in capitals.
  push('kelo:openFileFromDock', 'C:\\Users\\anna\\call.mp3')
  push('kelo:openFileFromDock', '/home/anna/NOTES.MD')
  push('kelo:openMeeting', 'm1')

  const seen = vi.fn<(app: AppCtx) => void>()
  function Probe() {
    seen(useApp())
    return null
  }
  const latest = () => seen.mock.lastCall?.[0]
  render(
    <StrictMode>
      <AppProvider>
        <Probe />
      </AppProvider>
    </StrictMode>,
  )
  await settle()
  // The library is loaded, but the model status is still unanswered, so the file waits with
  // neither a dialog nor an alert.
  expect(latest()).toMatchObject({ loaded: true, s: { importDialog: null, modelAlertOpen: false } })

  // Strict mode runs the effects twice, so request 0 belongs to the mount already torn down and
  // request 1 to the live one.
  await statuses.answer(1, READY)
  expect(latest()?.s).toMatchObject({
    importDialog: { name: 'call.mp3' },
    noteImportDialog: { name: 'NOTES.MD' },
    modelAlertOpen: false,
    route: 'meeting',
    selectedMeetingId: 'm1',
  })
  // A closed dialog has to stay closed: the early file must not be delivered a second time.
  latest()?.cancelNoteImport()
  await settle()
  expect(latest()?.s.noteImportDialog).toBeNull()
  expect(kelo.trackEvent.mock.calls).toEqual([['app_start', { is_first_launch: false }]])
})

test('a library that cannot be read is empty, but the user is still a returning guest', async () => {
  const { state, events } = await startApp({
    api: {
      // The meetings can be read, but the failed tasks leave the whole library empty. The user
      // still counts as a returning one.
      listMeetings: async () => [aMeeting()],
      listTasks: fail,
      // The stored false comes out as true below, so the first steps do not open by themselves for
      // this user.
      getSettings: async () => someSettings({ firstStepsAutoShown: false }),
    },
  })
  expect(state()).toMatchObject({
    loaded: true,
    meetings: [],
    onboardingDone: true,
    guestMode: true,
    firstStepsAutoShown: true,
  })
  expect(events()).toEqual([])
})

test('nothing that fails at the start keeps the window blank or a dropped file waiting', async () => {
  const { state, actions } = await startApp({ api: { getSettings: fail, getModelStatus: fail } })
  // A status that failed to load is an answer too: the file leads to the model alert at once,
  // where a pending status would keep it waiting.
  actions.handleDroppedFile('/call.mp3', 'call.mp3')
  expect(state()).toMatchObject({ loaded: true, modelAlertOpen: true })
})

test('a pushed model status beats the older snapshot, and a malformed one is ignored', async () => {
  const snapshot = Promise.withResolvers<ModelStatus>()
  const { state } = await startApp({ api: { getModelStatus: () => snapshot.promise } })
  const pushed: ModelStatus = { ...READY, embedding: { state: 'downloading', progress: 40 } }

  push('kelo:modelProgress', pushed)
  // `JSON.parse` returns `any`, which lets a progress of the wrong type past the compiler.
  push('kelo:modelProgress', JSON.parse('{ "state": "ready", "progress": "all" }'))
  // The snapshot was asked for before the push and arrives after it, so applying it would lose the
  // embedding's 40 percent.
  snapshot.resolve(READY)
  await settle()
  expect(state().modelStatus).toEqual(pushed)
})

test('the model actions show their effect at once, and a failure afterwards', async () => {
  const { kelo, actions, state } = await startApp()
  const retries = lateAnswers(kelo.retryEmbeddingDownload)
  const downloads = lateAnswers(kelo.startModelDownload)
  // Never answered, so the state after the cancel comes from the action itself.
  lateAnswers(kelo.cancelModelDownload)

  actions.retryEmbeddingDownload()
  expect(state().modelStatus).toEqual({
    ...READY,
    embedding: { state: 'downloading', progress: 0 },
  })
  actions.cancelModelDownload()
  expect(state().modelStatus).toMatchObject({ ...READY, embedding: { state: 'absent' } })
  // The refusal arrives after the cancel and still turns the embedding to an error, while the main
  // model stays ready.
  await retries.refuse(0, 'offline')
  expect(state().modelStatus).toMatchObject({ ...READY, embedding: { state: 'error' } })

  push('kelo:modelProgress', { state: 'absent', progress: 0 })
  actions.startModelDownload()
  expect(state().modelStatus.state).toBe('downloading')
  await downloads.refuse(0, 'offline')
  expect(state().modelStatus).toMatchObject({
    state: 'error',
    message: 'Не удалось скачать модели',
  })
})

// The signals are read as a pair, recording first. A paused recording and the job of a stopped one
// both count as recording, a job in error counts as neither, and a queued job with no recording
// source counts as other work.
test('the updater hears of recording and other work apart, and never of progress', async () => {
  const recordingBusy = vi.spyOn(pageObjects.keloUpdater, 'setRecordingBusy')
  const importBusy = vi.spyOn(pageObjects.keloUpdater, 'setImportBusy')
  const { store, state } = await startApp()
  const signals = () => [recordingBusy.mock.lastCall?.[0], importBusy.mock.lastCall?.[0]]
  const idle = state().recording
  const job = { title: 'Планёрка', phase: 'diarization', meetingId: 'm1' } as const
  expect(signals()).toEqual([false, false])

  store.set({ recording: { ...idle, phase: 'paused' } })
  expect(signals()).toEqual([true, false])
  store.set({ recording: idle, importJob: { ...job, source: 'recording' } })
  expect(signals()).toEqual([true, false])
  store.set({ importJob: { ...job, phase: 'error' } })
  expect(signals()).toEqual([false, false])
  store.set({ queuedRecordingJobs: [job] })
  expect(signals()).toEqual([false, true])

  // Cleared after the last change of signal, so that a call from here on could only come from
  // progress.
  importBusy.mockClear()
  push('kelo:transcribeProgress', { phase: 'asr', progress: 0.2 })
  push('kelo:transcribeProgress', { phase: 'diarization', progress: 0.4, meetingId: 'm1' })
  // A numeric meeting id makes this one malformed, so the recording's progress stays at 0.2 and
  // does not jump to 1.
  push('kelo:transcribeProgress', JSON.parse('{ "phase": "asr", "progress": 1, "meetingId": 7 }'))
  expect([state().recordingProgress, state().diarizationProgress]).toEqual([0.2, { m1: 0.4 }])
  expect(importBusy).not.toHaveBeenCalled()
})
