/*
 * Drives a recording from start to stop through the app's own actions and tray pushes, with a
 * scripted main process behind it. A stop leaves its request pending until `answer` settles it,
 * with a meeting for success or a string for a failure's message; `answerSplit` then settles the
 * speaker split. Between those steps the tests move the faked clock, change the route or begin
 * another recording, and then check the state, the status reports and the analytics events. The
 * order of steps matters, because a stop behaves differently once a newer recording, a newer visit
 * or a cancel has come in between.
 */
import { MODELS_MISSING_MSG, type WavTracks, WORKER_CANCELLED_MSG } from '@kelo/shared-types'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { aMeeting } from '../../../../../test/support/builders.ts'
import { push } from '../../../../../test/support/page/fakePage.ts'
import { startRecordingApp } from '../../../../../test/support/page/recordingApp.ts'
import { settle } from '../../../../../test/support/page/startApp.tsx'
import { HOST_GONE } from '../../../../shared/browserHost/protocol.ts'
import { getElapsedSec } from '../../audio/recordingClock.ts'
import { setRecordingNotes, takeAllForStop } from './recordingNotes.ts'

/**
 * `hasAudio` has to be true here: a meeting with false adds a lost-audio card, and `importJob`
 * would not end as null.
 */
const MEETING = aMeeting({ hasAudio: true })
const NOTE = { id: 'n', text: 'бюджет', atSec: 4, type: 'task' } as const

// The timers are faked before the app starts, so recorded seconds pass only as a test advances
// them.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a stop leaves at once, and its job goes through recognition and the split', async () => {
  const app = await startRecordingApp()
  // The faked clock stands still, so this reading is also the moment that the recording starts.
  const startedAtMs = Date.now()
  await app.record()
  // Whitespace alone clamps to an empty title, so the request below carries the default one.
  app.actions.setRecordingTitle(' \n')
  app.actions.setParticipantCount(3)
  // Two seconds, then thirty in a pause, then one more: the pause does not count, so `elapsedSec`
  // is 3.
  vi.advanceTimersByTime(2000)
  push('kelo:trayRequestPause')
  vi.advanceTimersByTime(30_000)
  push('kelo:trayRequestResume')
  vi.advanceTimersByTime(1000)
  setRecordingNotes([NOTE])
  push('kelo:trayRequestStop')

  // Nothing is awaited between the stop and this check: the route and the job change in one
  // synchronous batch, before the tracks arrive.
  expect(app.state()).toMatchObject({ route: 'calendar', importJob: { phase: 'asr' } })
  const jobId = app.state().importJob?.jobId
  // With the phase at processing there is nothing left to stop, resume or cancel. A second stop
  // would break the "exactly once" below.
  for (const late of ['Stop', 'Resume', 'Cancel'] as const) push(`kelo:trayRequest${late}`)
  // No longer capturing, so this project is for the next recording, and the request keeps the one
  // taken at the stop.
  push('kelo:trayUpdateProject', 'For the next one')
  await settle()
  expect(app.kelo.transcribe).toHaveBeenCalledExactlyOnceWith({
    jobId,
    wavPath: '/tmp/recording.wav',
    title: 'Новая встреча',
    project: 'Без проекта',
    participantCount: 3,
    elapsedSec: 3,
    startedAtMs,
    notes: [NOTE],
  })

  await app.answer(MEETING)
  expect(app.kelo.diarize).toHaveBeenCalledExactlyOnceWith('m1', 3, jobId)
  await app.answerSplit(MEETING)
  expect(app.state()).toMatchObject({ route: 'calendar', importJob: null, meetings: [MEETING] })
  // A status equal to the last is not sent, so entries that look alike differ in a field not
  // printed here: the participant count at "recording 0", the project at "processing 3". The end
  // goes straight from "processing 3" to "idle 0", because the slot and the clock are settled in
  // one update.
  expect(
    app
      .reports()
      .map(({ phase, elapsedSec }) => `${phase} ${elapsedSec}`)
      .join(', '),
  ).toBe(
    'idle 0, recording 0, recording 0, recording 1, recording 2, paused 2, recording 2, recording 3, processing 3, processing 3, idle 0',
  )
  expect(app.events()).toEqual([
    ['recording_started'],
    ['recording_notes_saved', { count_bucket: '1_5', has_types: true, has_multiline: false }],
    ['recording_completed', { duration_bucket: 'lt_5m' }],
    ['transcription_completed', { duration_bucket: 'lt_5m' }],
  ])
})

// Both wait in the library, but only a recording with a null origin opens its meeting by itself.
// The first row has such an origin; the second returns to the library and stays.
test.each([
  ['onboarding', 'meeting'],
  ['meeting', 'library'],
] as const)('begun on "%s" with no meeting open, it ends on the %s', async (route, last) => {
  const app = await startRecordingApp({ state: { route } })
  await app.record()
  await app.stopRecording()
  expect(app.state().route).toBe('library')
  await app.answer(MEETING)
  expect(app.state().route).toBe(last)
})

// Without the focused field, the meeting would open over the library, and the failure would lead
// from the search back to the origin.
test.each([
  [MEETING, 'library'],
  ['asr boom', 'search'],
] as const)('whoever is typing stays where they are', async (outcome, route) => {
  const app = await startRecordingApp({ state: { route: 'onboarding' } })
  await app.record()
  await app.stopRecording()
  app.store.set({ route })
  // It has to be in the document, as a detached element cannot take the focus.
  const field = document.body.appendChild(document.createElement('input'))
  field.focus()
  // As while another program has the focus, when nothing matches ":focus".
  vi.spyOn(document, 'querySelector').mockReturnValue(null)
  await app.answer(outcome)
  // Removed before the check, so that a failed expectation leaves no focused field to the next
  // test.
  field.remove()
  expect(app.state().route).toBe(route)
})

// The route is the library again, just as the stop left it. Only the count of visits tells that
// the user has been elsewhere, and that keeps the meeting from opening.
test('the first meeting of the day does not open over what its user has gone on to', async () => {
  const app = await startRecordingApp({ state: { route: 'onboarding' } })
  await app.record()
  await app.stopRecording()
  app.actions.go('calendar')
  app.actions.go('library')
  await app.answer(MEETING)
  expect(app.state().route).toBe('library')
})

// The older stop is no longer the latest, so settling it only lowers the count of stops in flight.
// Resetting the slot, the clock or the notes would wipe seven seconds and a note of the newer
// recording.
test.each([MEETING, 'asr boom'])(
  'an earlier stop leaves a newer recording alone',
  async (outcome) => {
    const app = await startRecordingApp({ state: { route: 'onboarding' } })
    await app.record()
    await app.stopRecording()
    await app.record()
    vi.advanceTimersByTime(7000)
    setRecordingNotes([NOTE])
    await app.answer(outcome)

    expect(app.state()).toMatchObject({ route: 'recording', recording: { phase: 'recording' } })
    expect(getElapsedSec()).toBe(7)
    expect(takeAllForStop()).toEqual([NOTE])
  },
)

// With one stop in flight, a capturing phase is reported as it is, while the idle one after the
// cancel is reported as processing. The answer brings the count to 0, and idle gets through.
test.each([true, false])(
  'an unsaved stop is reported past a cancel (transcribing: %s)',
  async (on) => {
    const app = await startRecordingApp()
    await app.record()
    app.actions.setTranscribeOnStop(on)
    await app.stopRecording()
    await app.record()
    expect(app.reports().at(-1)?.phase).toBe('recording')
    push('kelo:trayRequestCancel')

    expect(app.state().recording.phase).toBe('idle')
    expect(app.reports().at(-1)?.phase).toBe('processing')
    await app.answer(MEETING)
    expect(app.reports().at(-1)?.phase).toBe('idle')
  },
)

describe('no loss goes unsaid', () => {
  const NO_SOUND =
    'В записи не оказалось звука. Заметки лежат в папке unsaved-recordings в данных приложения'
  const RESCUED =
    'Не удалось сохранить встречу. Аудио лежит в папке unsaved-recordings в данных приложения'
  const KEPT = 'Запись сохранена, но не расшифрована'
  const NO_MODELS = 'нет моделей распознавания, их можно скачать в настройках'
  const LOST = 'Не удалось расшифровать запись - встреча не сохранена'

  // The mark in brackets tells what was kept. Without one the recording is lost, and the failed
  // step picks the text. A cancelled worker counts as lost too, since nobody here asked for a
  // cancel. A cause that the user can mend is added only to a loss or to a recording kept without
  // its transcript.
  test.each([
    [true, 'boom', LOST],
    [true, WORKER_CANCELLED_MSG, LOST],
    [true, 'boom [recording_kept]', KEPT],
    [true, `${MODELS_MISSING_MSG} [recording_kept]`, `${KEPT}: ${NO_MODELS}`],
    [true, 'ENOSPC [recording_rescued]', RESCUED],
    [true, 'ENOSPC [recording_held]', expect.stringContaining('Освободите место на диске')],
    [true, 'No audio captured [notes_rescued]', NO_SOUND],
    [true, HOST_GONE, expect.stringContaining('Запись появится среди встреч')],
    [false, 'ENOSPC [recording_rescued]', RESCUED],
    [false, 'copy failed', 'Не удалось сохранить запись'],
    [false, 'ENOSPC: write', 'Не удалось сохранить запись: на диске нет места'],
  ])('transcribing: %s, failing with "%s"', async (on, failure, message) => {
    const app = await startRecordingApp()
    await app.record()
    app.actions.setTranscribeOnStop(on)
    await app.stopRecording()
    await app.answer(failure)

    expect(app.state().importJob?.message?.()).toEqual(message)
    // Only the transcribing path sends this event; a failed audio-only save is just logged.
    expect(app.events().some(([name]) => name === 'transcription_failed')).toBe(on)
    expect(app.reports().at(-1)?.phase).toBe('idle')
  })

  test.each([
    ['boom', LOST],
    ['ENOSPC [recording_rescued]', RESCUED],
    ['boom [recording_kept]', undefined],
  ])('after "%s", the next job removes the card only if nothing is lost', async (failure, left) => {
    const app = await startRecordingApp()
    await app.record()
    await app.stopRecording()
    await app.record()
    await app.answer(failure)
    await app.stopRecording()
    // The new job takes the place in front, over the card of the failure.
    expect(app.state().importJob?.phase).toBe('asr')

    // Once this job is through, a card for a loss comes back, while the one for a kept recording
    // is gone.
    await app.answer(MEETING)
    await app.answerSplit(MEETING)
    expect(app.state().importJob?.message?.()).toBe(left)
  })

  test.each([true, false])(
    'what waits for room on the disk has its card until it is a meeting (transcribing: %s)',
    async (on) => {
      const app = await startRecordingApp()
      await app.record()
      app.actions.setTranscribeOnStop(on)
      await app.stopRecording()
      // The clock has not moved since the start, so this equals the start time by which the card
      // looks for its meeting.
      const startedAtUtc = new Date().toISOString()
      await app.answer('ENOSPC [recording_held]')
      push('kelo:meetingStored', aMeeting({ id: 'another' }))
      expect(app.state().importJob?.phase).toBe('error')
      push('kelo:meetingStored', aMeeting({ startedAtUtc }))
      expect(app.state().importJob).toBeNull()
    },
  )

  test('what is lost is shown at once, in front of the work that goes on', async () => {
    const app = await startRecordingApp()
    for (const title of ['a', 'b']) {
      await app.record()
      app.actions.setRecordingTitle(title)
      await app.stopRecording()
    }
    // It names no job of this page, so it counts as news from elsewhere and gets a card.
    push('kelo:recordingRescued', { title: 'c', setback: 'unsaved' })
    expect(app.state().importJob?.message?.()).toBe(RESCUED)
    app.actions.dismissImportJob()
    await app.answer(MEETING)
    await app.answer('boom')

    // The first recording is already being split, yet the second one's loss comes in front of it;
    // dismissing the card uncovers the split.
    expect(app.state().importJob?.message?.()).toBe(LOST)
    app.actions.dismissImportJob()
    expect(app.state().importJob).toMatchObject({ title: 'a', phase: 'diarization' })
  })

  // The ampersand also checks that the title reaches the text without HTML escaping.
  test.each([
    ['savedInPart', 'Запись «a & b» сохранена не целиком'],
    ['notesOnly', 'В записи не оказалось звука'],
  ] as const)('what an earlier run left says what became of it: %s', async (setback, text) => {
    const app = await startRecordingApp()
    await app.record()
    await app.stopRecording()
    const jobId = app.state().importJob?.jobId
    push('kelo:recordingRescued', { jobId, setback })
    // The page's own stop says so itself.
    expect(app.state().importJob?.phase).toBe('asr')
    push('kelo:recordingRescued', { title: 'a & b', setback })
    expect(app.state().importJob?.message?.()).toContain(text)
  })

  // The meeting exists and its split still runs, but the missing audio is a loss, so its card
  // outlasts the job.
  test('a meeting that comes back without its audio says so', async () => {
    const app = await startRecordingApp()
    await app.record()
    await app.stopRecording()
    await app.answer(aMeeting({ hasAudio: false }))
    await app.answerSplit(aMeeting({ hasAudio: false }))

    expect(app.state().importJob?.message?.()).toMatch(/^Встреча сохранена без аудио/)
  })
})

test('a cancel before the tracks have arrived leaves no card', async () => {
  // Held open, so that the cancel comes while the tracks are still on their way.
  const persist = Promise.withResolvers<WavTracks>()
  const stopCapture = vi.fn(() => persist.promise)
  const app = await startRecordingApp({ api: { stopCapture } })
  await app.record()
  await app.stopRecording()
  const jobId = app.state().importJob?.jobId
  app.actions.cancelImportJob()
  expect(app.kelo.cancelImport).toHaveBeenCalledExactlyOnceWith(jobId)
  // By this the main process knows the tracks when they come.
  expect(stopCapture).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ jobId }))

  // The same message without a cancel from the user is shown as a loss. Here the cancel mark is
  // set, so the job is dropped with neither a card nor a failure event.
  persist.reject(new Error(WORKER_CANCELLED_MSG))
  await settle()
  expect(app.state()).toMatchObject({ importJob: null, recording: { phase: 'idle' } })
  expect(app.events()).toEqual([['recording_started']])
})
