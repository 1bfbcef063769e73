/*
 * Checks the floating cards one at a time, each rendered without the shell around it. Job and
 * model states are put into the store by hand, and the tests read the card's text and accessible
 * names, click its buttons and look at the resulting state, bridge calls and events.
 */
import type { ModelStatus } from '@kelo/shared-types'
import { act, fireEvent, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { renderWithApp } from '../../../../../test/support/page/startApp.tsx'
import type { ImportJob } from '../../state/jobs/slots.ts'
import { idleRecording } from '../../state/recordingState.ts'
import { ImportProgressPill } from './ImportProgressPill.tsx'
import { ModelDownloadPill } from './ModelDownloadPill.tsx'
import { SignInWaitsCard } from './SignInWaitsCard.tsx'

/**
 * Throws unless exactly one group is on the page, so using it also checks that a single card is
 * shown.
 */
const card = () => screen.getByRole('group')
const click = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

/**
 * The random id keeps two jobs with otherwise equal fields apart, which the test of the discard
 * question needs.
 */
function aJob(job: Partial<ImportJob>): ImportJob {
  return { title: 'Встреча', phase: 'asr', meetingId: null, jobId: crypto.randomUUID(), ...job }
}

// All rows share one state, so the percentage shows which source was read: 50% is the shared
// recognition progress, 25% the entry of the meeting named split. The +1 is the queued job. The
// failed job shows neither.
test.each<[Partial<ImportJob>, string, string]>([
  [{ audioOnly: true }, 'Встреча · Импортируем…50%+1', 'Отменить импорт'],
  [{ source: 'transcribeDeferred' }, 'Встреча · Обработка50%+1', 'Отменить расшифровку'],
  [
    { source: 'diarization', phase: 'diarization', meetingId: 'split' },
    'Встреча · Разбиваем по спикерам…25%+1',
    'Отменить разбиение по спикерам',
  ],
  [{ phase: 'error' }, 'Не удалось добавить запись', 'Скрыть'],
])('the job %o reads "%s"', async (job, text, cross) => {
  await renderWithApp(<ImportProgressPill />, {
    state: {
      importJob: aJob(job),
      queuedRecordingJobs: [aJob({})],
      recordingProgress: 0.5,
      diarizationProgress: { split: 0.25 },
    },
  })
  expect(card().textContent).toBe(text)
  expect(screen.getByRole('button').ariaLabel).toBe(cross)
})

test('the card opens the meeting of its job, and its cross does not', async () => {
  const { state } = await renderWithApp(<ImportProgressPill />, {
    state: { importJob: aJob({ source: 'transcribeDeferred', meetingId: 'saved' }) },
  })
  // The cross lies inside the clickable card, so a click that reached the card would open the
  // meeting as well.
  click('Отменить расшифровку')
  expect(state().selectedMeetingId).toBeNull()
  fireEvent.click(card())
  expect(state()).toMatchObject({ route: 'meeting', selectedMeetingId: 'saved' })
})

test('a recording is discarded only after a question about that very recording', async () => {
  // Both jobs are recordings in recognition, the case in which the cross asks first. They differ
  // only by id.
  const [first, second] = [aJob({ source: 'recording' }), aJob({ source: 'recording' })]
  const { store, kelo } = await renderWithApp(<ImportProgressPill />, {
    state: { importJob: first, queuedRecordingJobs: [second] },
  })
  click('Отменить расшифровку')
  screen.getByRole('dialog')
  // The second recording moves up while the question about the first is still open. Were it to
  // stay, a confirmation would discard the wrong one.
  act(() => store.set({ importJob: second, queuedRecordingJobs: [] }))
  expect(screen.queryByRole('dialog')).toBeNull()

  click('Отменить расшифровку')
  click('Не отменять')
  expect(kelo.cancelImport).not.toHaveBeenCalled()
  click('Отменить расшифровку')
  click('Отменить транскрибацию')
  // Comparing the whole list of calls proves that there was one cancellation, and that it named
  // the second recording.
  expect(kelo.cancelImport.mock.calls).toEqual([[second.jobId]])
})

test('the speech models come before the search model, and only their download is reported', async () => {
  const { store, kelo, events } = await renderWithApp(<ModelDownloadPill />)
  const show = (modelStatus: ModelStatus) => act(() => store.set({ modelStatus }))
  const embedding = { state: 'error', progress: 0 } as const
  // From absent straight to ready is no finished download, so this step must add no event to the
  // count at the end.
  show({ state: 'absent', progress: 0 })
  show({ state: 'ready', progress: 100 })
  expect(screen.queryByRole('group')).toBeNull()

  // The search model has already failed here, but the running speech download must hide that. Its
  // card appears in the next step, when the speech models are ready.
  show({ state: 'downloading', progress: 37.6, updating: true, embedding })
  expect(card().ariaLabel).toBe('Обновление моделей распознавания 38%')
  show({ state: 'ready', progress: 100, embedding })
  expect(card().textContent).toBe('Не удалось подготовить умный поиск')

  // The retry call does not settle, so the card is read while the attempt is still pending: it
  // must show progress at once in place of the error.
  kelo.retryEmbeddingDownload.mockReturnValue(new Promise(() => {}))
  click('Повторить')
  expect(card().textContent).toBe('Готовим умный поиск0%')
  expect(kelo.startModelDownload).not.toHaveBeenCalled()
  // Ready was reached twice, but only once from downloading, hence a single event.
  expect(events().filter(([name]) => name === 'model_downloaded')).toHaveLength(1)
})

test('a sign-in that is asked for during a recording says when it comes', async () => {
  const recording = { ...idleRecording('Работа'), phase: 'recording' as const }
  const { actions, store } = await renderWithApp(<SignInWaitsCard />, { state: { recording } })
  const answer = () => screen.queryByText(/Вход откроется, когда вы остановите запись/)
  expect(answer()).toBeNull()
  // Neither condition is enough alone: the recording was running before the request without a
  // note, and the note goes once the recording is idle.
  act(() => actions.requestSignIn())
  expect(answer()).not.toBeNull()
  act(() => store.set({ recording: idleRecording('Работа') }))
  expect(answer()).toBeNull()
})
