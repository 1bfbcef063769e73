/*
 * Drives the start of a recording on a fake page, from the window's Record and from the tray's
 * global function, and checks the state, the tracked events and the calls to the API. The tests
 * follow the order of a start: the gates, then access and the capture, then what fills in the new
 * recording. Each test starts its own app. Where the moment matters, a promise is held open and
 * settled by hand.
 */
import type { PermissionStatus } from '@kelo/shared-types'
import type { CalendarFindOverlapResponse } from '@kelo/validation'
import { describe, expect, test, vi } from 'vitest'
import { pageObjects, push } from '../../../../../test/support/page/fakePage.ts'
import { startRecordingApp } from '../../../../../test/support/page/recordingApp.ts'
import { settle } from '../../../../../test/support/page/startApp.tsx'
import type { KeloApi } from '../../../../shared/api/index.ts'
import { playback } from '../../playback/playback.ts'
import { allJobs } from '../jobs/slots.ts'

type MeetingSound = 'granted' | 'denied' | 'unknown'

/**
 * Fakes the stream that the meeting sound check looks at: a live track reads as granted, an ended
 * one as denied, and none at all as unknown. A request for the microphone is answered with no, so
 * 'not-determined' ends as a refusal.
 */
function startWithAccess(microphone: PermissionStatus, meetingSound: MeetingSound) {
  const track = { readyState: meetingSound === 'denied' ? 'ended' : 'live', stop() {} }
  const tracks = meetingSound === 'unknown' ? [] : [track]
  const stream = { getTracks: () => tracks, getAudioTracks: () => tracks, getVideoTracks: () => [] }
  vi.stubGlobal('navigator', { mediaDevices: { getDisplayMedia: async () => stream } })
  return startRecordingApp({
    api: {
      getMediaPermissions: async () => ({ microphone }),
      requestMicPermission: async () => false,
    },
  })
}

describe('the gates', () => {
  test('a double click starts one capture, and a later press brings its screen back', async () => {
    const { actions, kelo, record, state, store } = await startRecordingApp()
    // Not awaited: the press sets `recordingPreparing` and blocks playback before its first await,
    // so the second press already finds a start under way.
    actions.startRecording()
    expect(playback.getSnapshot().captureBlocked).toBe(true)
    await record()
    store.set({ route: 'search' })
    // The phase is 'recording' by now, so the gate turns this press away and only sets the route.
    await record()

    expect(kelo.startCapture).toHaveBeenCalledOnce()
    expect(state()).toMatchObject({ route: 'recording', recording: { phase: 'recording' } })
  })

  test('without the models, their download starts in place of the capture, until they are back', async () => {
    const getModelStatus = vi.fn<KeloApi['getModelStatus']>()
    getModelStatus.mockResolvedValue({ state: 'absent', progress: 0 })
    const { kelo, record, state } = await startRecordingApp({ api: { getModelStatus } })
    await record()
    expect(state().modelAlertOpen).toBe(true)
    expect(kelo.startModelDownload).toHaveBeenCalledOnce()
    expect(kelo.startCapture).not.toHaveBeenCalled()

    // The press that failed must have cleared `recordingPreparing`, or the gate would refuse this
    // one too.
    getModelStatus.mockResolvedValue({ state: 'ready', progress: 100 })
    await record()
    expect(kelo.startCapture).toHaveBeenCalledOnce()
  })

  test('the tray starts nothing behind a screen that would hide its controls', async () => {
    const { kelo, store } = await startWithAccess('granted', 'granted')
    store.set({ onboardingDone: false })
    // Access is granted and nothing is recording, so only the covering screen can cause this no.
    expect(await window.__keloTrayStartRecording?.()).toEqual({ started: false })
    store.set({ onboardingDone: true })
    expect(await window.__keloTrayStartRecording?.()).toEqual({ started: true })
    expect(kelo.startCapture).toHaveBeenCalledOnce()
  })

  test('a sixth recording in flight is refused, while other jobs do not count', async () => {
    const { actions, kelo, record, stopRecording, state } = await startRecordingApp()
    // The gate counts only jobs whose source is 'recording', so these five take no room.
    for (const id of 'abcde') actions.transcribeMeeting(id)
    // Rounds 0 to 4 leave five recordings in processing. In round 5 the alert is still down before
    // the press, which then raises it and starts no capture.
    for (let count = 0; count < 6; count += 1) {
      expect(state().importBusyAlert).toBe(false)
      await record()
      await stopRecording()
    }

    expect(state().importBusyAlert).toBe(true)
    expect(kelo.startCapture).toHaveBeenCalledTimes(5)
  })
})

test('the tray goes on with the project of the last recording, until another is chosen', async () => {
  const { actions, kelo, record, stopRecording, reports } = await startRecordingApp()
  const projectInTray = () => reports().at(-1)?.project
  async function recordInto(project: string) {
    await record()
    actions.setRecordingProject(project)
    await stopRecording()
    expect(projectInTray()).toBe(project)
  }
  actions.setDefaultProject('Альфа')
  await recordInto('Бета')
  // It is the default already.
  push('kelo:trayUpdateProject', 'Альфа')
  // Picking the default still counts as a choice: it displaces 'Бета', the project of the last
  // recording.
  expect(projectInTray()).toBe('Альфа')

  await recordInto('Бета')
  // The remembered project follows a rename. Once it is deleted, the tray falls back to the
  // default.
  kelo.renameProject.mockResolvedValue(['Альфа', 'Гамма'])
  await actions.renameProject('Бета', 'Гамма')
  expect(projectInTray()).toBe('Гамма')
  kelo.deleteProject.mockResolvedValue(['Альфа'])
  await actions.deleteProject('Гамма')
  expect(projectInTray()).toBe('Альфа')
})

test('on Windows the tray names the project that the window starts in', async () => {
  const platform = { value: 'win32' }
  // `platform` is a property descriptor here, not the value itself: the new object shadows that
  // one field and inherits the rest of the fake.
  vi.stubGlobal('keloCapture', Object.create(pageObjects.keloCapture, { platform }))
  const { actions, record, stopRecording, reports } = await startRecordingApp()
  await record()
  actions.setRecordingProject('Бета')
  await stopRecording()
  expect(reports().at(-1)?.project).toBe('Без проекта')
})

describe('access', () => {
  // The tray refuses an 'unknown' microphone, which the window would let through to the capture.
  // Unknown meeting sound is not listed as missing, so the third row lacks only the microphone,
  // whose request was refused.
  test.each([
    ['window', 'denied', 'granted', 'mic'],
    ['window', 'restricted', 'denied', 'both'],
    ['window', 'not-determined', 'unknown', 'mic'],
    ['tray', 'unknown', 'granted', 'mic'],
    ['tray', 'granted', 'denied', 'system_audio'],
  ] as const)(
    'from the %s, with microphone %s and meeting sound %s, lacks %s',
    async (source, mic, sound, missing) => {
      const { kelo, record, state, events } = await startWithAccess(mic, sound)
      if (source === 'window') await record()
      else expect(await window.__keloTrayStartRecording?.()).toEqual({ started: false })

      expect(state().micAccessAlert).toEqual({
        mic: missing !== 'system_audio',
        system: missing !== 'mic',
      })
      // The last event is taken because unknown meeting sound is tracked just before the refusal.
      expect(events().at(-1)).toEqual([
        'recording_access_blocked',
        { source, missing, stage: 'precheck' },
      ])
      expect(kelo.startCapture).not.toHaveBeenCalled()
    },
  )

  // The first two names are refusals: they raise the alert and leave no card. The others leave the
  // alert alone and explain themselves in a card.
  test.each([
    ['SystemAudioDeniedError', { mic: false, system: true }, undefined],
    ['NotAllowedError', { mic: true, system: false }, undefined],
    ['NotFoundError', null, expect.stringContaining('не найден')],
    ['NotReadableError', null, expect.stringContaining('занят другой программой')],
    ['AbortError', null, expect.stringContaining('Не удалось')],
  ])(
    'a capture that fails with %s is explained until the next start',
    async (name, micAccessAlert, text) => {
      // An 'unknown' microphone passes the window's precheck, so the capture is reached and can
      // fail.
      const { kelo, record, state } = await startWithAccess('unknown', 'granted')
      kelo.startCapture.mockRejectedValueOnce(Object.assign(new Error('no'), { name }))
      await record()
      // The route stays where the press found it, since only an opened recording moves it.
      expect(state()).toMatchObject({ micAccessAlert, route: 'calendar' })
      expect(state().importJob?.message?.()).toEqual(text)
      expect(playback.getSnapshot().captureBlocked).toBe(false)

      // The rejection was for one call. This start drops the old card as soon as it has passed the
      // gates.
      await record()
      expect(state()).toMatchObject({ recording: { phase: 'recording' }, importJob: null })
    },
  )

  test('a capture that fails while another recording is processed is explained at once', async () => {
    const { kelo, record, state, stopRecording } = await startRecordingApp()
    await record()
    await stopRecording()
    expect(state().importJob).toMatchObject({ phase: 'asr' })

    kelo.startCapture.mockRejectedValueOnce(
      Object.assign(new Error('no'), { name: 'NotFoundError' }),
    )
    await record()
    // The failure is shown over the first recording, which is still being processed.
    expect(state().importJob?.message?.()).toContain('не найден')

    // Only the failure card goes; the job in 'asr' has to survive the new start.
    await record()
    expect(allJobs(state())).toMatchObject([{ phase: 'asr' }])
  })

  test('a lost microphone is told of the recording that it was lost in, and of no other', async () => {
    const lost = Promise.withResolvers<void>()
    const startCapture = async () => ({ startedAt: 0, micLost: lost.promise })
    const { actions, kelo, record, state, stopRecording } = await startRecordingApp({
      api: { startCapture },
    })
    // Already resolved and used once, so the first recording loses its microphone at the start,
    // and the later ones wait for `lost`.
    kelo.startCapture.mockResolvedValueOnce({ startedAt: 0, micLost: Promise.resolve() })
    await record()
    expect(state().importJob?.message?.()).toMatch(/^Микрофон отключился посреди записи\. /)
    actions.cancelRecording()
    // A cancel leads to 'idle', where the card is dropped along with the recording it was about.
    expect(state().importJob).toBeNull()

    await record()
    lost.resolve()
    await settle()
    await stopRecording()
    // The third recording shares the promise that is now resolved, so it raises a card of its own.
    // The second one's card, reworded at its stop with the time it started, is therefore looked
    // for in the whole list.
    await record()
    expect(allJobs(state()).map(({ message }) => message?.())).toContainEqual(
      expect.stringMatching(/^Микрофон отключился посреди записи, начатой в \d\d:\d\d\. /),
    )
  })

  test('the card of a lost microphone that the user has put away does not come back', async () => {
    const { actions, record, state, stopRecording } = await startRecordingApp({
      api: { startCapture: async () => ({ startedAt: 0, micLost: Promise.resolve() }) },
    })
    await record()
    // The watcher of the phase is still waiting at this point. Its `replace` at the stop must not
    // bring back a card that is gone.
    actions.dismissImportJob()
    await stopRecording()
    expect(allJobs(state())).toMatchObject([{ phase: 'asr' }])
  })

  test('unknown meeting sound holds the tray back, but not the window', async () => {
    const { kelo, record, state, events } = await startWithAccess('granted', 'unknown')
    // The window learns of the unknown sound from the capture's answer, the tray from its own
    // probe. The different reasons show below which path reported.
    const systemAudio = { access: 'unknown', reason: 'threw' } as const
    kelo.startCapture.mockResolvedValue({ startedAt: 0, systemAudio })

    expect(await window.__keloTrayStartRecording?.()).toEqual({ started: false })
    await record()

    expect(state().micAccessAlert).toBeNull()
    expect(events()).toEqual([
      ['system_audio_access_unknown', { source: 'tray', reason: 'no_track' }],
      ['system_audio_access_unknown', { source: 'window', reason: 'threw' }],
      ['recording_started'],
    ])
  })
})

describe("the tray's picks", () => {
  test('while idle they go to the next recording, the count to that one only', async () => {
    const { actions, record, state } = await startRecordingApp()
    push('kelo:trayUpdateProject', 'Client X')
    push('kelo:trayUpdateParticipantCount', 7)
    await record()
    expect(state().recording).toMatchObject({ project: 'Client X', participantCount: 7 })

    actions.cancelRecording()
    await record()
    // Opening the first recording cleared `nextParticipantCount`, so the count is automatic again,
    // while the project stays.
    expect(state().recording).toMatchObject({ project: 'Client X', participantCount: null })
  })

  test('a start brings its own, and later ones edit the running recording', async () => {
    const { state } = await startWithAccess('granted', 'granted')
    push('kelo:trayUpdateParticipantCount', 7)
    // Null is a choice of automatic and wins over the waiting 7; only an undefined count would
    // fall back to it.
    const picks = { project: 'A', participantCount: null }
    expect(await window.__keloTrayStartRecording?.(picks)).toEqual({ started: true })
    expect(state().recording).toMatchObject(picks)

    push('kelo:trayUpdateProject', 'B')
    push('kelo:trayUpdateParticipantCount', 12)
    // The pick of 12 is clamped to 8, the most that a recording takes.
    expect(state().recording).toMatchObject({ project: 'B', participantCount: 8 })
    expect(state().defaultProject).toBe('Без проекта')
  })
})

describe('the calendar prefill', () => {
  async function recordDuringLookup() {
    const app = await startRecordingApp()
    const lookup = Promise.withResolvers<CalendarFindOverlapResponse>()
    // Only the first lookup is held open. It begins once the recording is open, so the answer
    // comes while the user may already be editing.
    vi.spyOn(pageObjects.keloCalendar, 'findOverlap').mockReturnValueOnce(lookup.promise)
    await app.record()

    async function findEvent(attendeeCount: number, name = 'Sprint\nplanning') {
      const event = { connectionId: 'c', eventId: 'e', title: name, attendeeCount }
      lookup.resolve({ matched: true, ...event })
      await settle()
      const { title, participantCount } = app.state().recording
      return [title, participantCount]
    }
    return { ...app, findEvent }
  }

  // Below 2 or above 8 the count stays automatic, so 9 is not cut to 8. The line break in the
  // title becomes a space.
  test.each([
    [1, null],
    [8, 8],
    [9, null],
  ])('%i attendees give the count %s', async (attendees, count) => {
    const { findEvent } = await recordDuringLookup()
    expect(await findEvent(attendees)).toEqual(['Sprint planning', count])
  })

  test('keeps the title in an event that has none', async () => {
    const { findEvent } = await recordDuringLookup()
    // The empty title gives way to the one already there, while the count is still filled in.
    expect(await findEvent(8, '')).toEqual(['Новая встреча', 8])
  })

  test('leaves alone what the user chose meanwhile, automatic included', async () => {
    const { actions, findEvent } = await recordDuringLookup()
    actions.setRecordingTitle('Своё')
    // The count is null before and after this call, so only `participantCountTouched` records that
    // the user chose it.
    actions.setParticipantCount(null)
    expect(await findEvent(4)).toEqual(['Своё', null])
  })

  test('never reaches a later recording', async () => {
    const { actions, record, findEvent } = await recordDuringLookup()
    actions.cancelRecording()
    await record()
    // The second recording is running with its title and count untouched, so only the first one's
    // `isLatest`, false since the new start, keeps the late answer out.
    expect(await findEvent(4)).toEqual(['Новая встреча', null])
  })
})
