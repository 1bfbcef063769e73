/*
 * Takes stopped recordings through the facade and checks where their sound, notes and words end
 * up: in the library, still in the temp folder, or among the unsaved recordings. A test either
 * calls the API as the page would, or hands raw tracks to `kelo.stops.persist` and lets Kelo store
 * the meeting unasked. `testFacade` gives a single run, while `testInstallation` can launch again
 * on what an earlier run left behind. Workers are held, released or crashed to fix the moment at
 * which something happens, so a hold has to come before the call that it is meant to stall. The
 * table at the end checks the choice of the start time by itself.
 */
import { randomUUID } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import { WORKER_CANCELLED_MSG } from '@kelo/shared-types'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { anEvent } from '../../../../test/support/facade/cachedEvents.ts'
import { NO_MODELS } from '../../../../test/support/facade/profile.ts'
import {
  PROJECT,
  type TestFacade,
  testFacade,
  testInstallation,
} from '../../../../test/support/facade/testFacade.ts'
import { SAMPLE_SCRIPT, speechWav } from '../../../../test/support/generatedModels/speechWav.ts'
import { opusTrack } from '../../../../test/support/media.ts'
import { errorMessage } from '../../../shared/errors.ts'
import { formatDate } from '../../../shared/meetings/meetingDate.ts'
import { clockTime, HOUR_MS, MINUTE_MS } from '../../../shared/time.ts'
import type { TrackBytes } from '../../audio/unsavedRecordings.ts'
import { resolveRecordingStartMs } from './recordingStart.ts'

/**
 * Read-only because of `as const`, which is why the tests that need an ordinary array pass a copy
 * of it.
 */
const NOTES = [{ id: 'n1', text: 'позвонить заказчику', type: 'task', atSec: 5 } as const]

/** It began 50 hours ago, during an event, and was paused until long after another one. */
function aDetailedStop() {
  // The requests give only 11 seconds of sound, so a start counted back from the stop would be 50
  // hours off. The date, the time and the event below come out right only if the page's own start
  // is believed.
  const start = new Date(Date.now() - 50 * HOUR_MS)
  // `stored` is what the library must hold for these details. Only the time's beginning is
  // compared, up to the dash, since the end depends on when the test runs.
  return {
    events: [
      anEvent('sync', start.getTime(), 30),
      anEvent('with other guests', start.getTime() + HOUR_MS, 60),
    ],
    details: { title: 'Синк', startedAtMs: start.getTime(), notes: NOTES },
    stored: {
      title: 'Синк',
      project: PROJECT,
      notes: NOTES,
      startedAtUtc: start.toISOString(),
      date: formatDate(start),
      time: expect.stringMatching(`^${clockTime(start)}–`),
      calendarEventId: 'sync',
      hasAudio: true,
    },
  }
}

/** The recognition has begun, and goes on while the worker is held. */
const untilRecognized = ({ workers }: Pick<TestFacade, 'workers'>) =>
  vi.waitUntil(() => workers.sent('transcribe').length > 0, { timeout: 30_000 })

// The words are answered before the speakers are known: `transcribe` returns with one speaker and
// the status 'none', and `diarize` then waits for the split under the same job id.
test('two tracks become a searchable meeting whose speakers follow its transcript', async () => {
  const { events, details, stored } = aDetailedStop()
  const { kelo, api, workers, user, progress, ...app } = testFacade({ events })
  // Each voice gets a track of its own, so the microphone carries voice 0 and the system sound
  // voice 1.
  const trackOf = (voice: number) =>
    opusTrack(speechWav(SAMPLE_SCRIPT.filter((line) => line.voice === voice)))
  const { path: wavPath } = await kelo.stops.persist({ mic: trackOf(0), system: trackOf(1) })
  const jobId = randomUUID()
  // Held before the transcription starts, or the split could be over before the plain meeting is
  // looked at.
  const releaseDiarizer = workers.hold('diarWorker')

  const request = { jobId, wavPath, project: PROJECT, elapsedSec: 11, participantCount: 2 }
  const plain = await api.transcribe({ ...request, ...details })
  expect(plain).toMatchObject({ ...stored, diarizationStatus: 'none', speakers: [{ id: 's1' }] })
  const { name } = path.parse(wavPath)
  // The WAV and its record stay in the temp folder while the split is outstanding; they are gone
  // only at the end of the test.
  expect(app.tempFiles()).toEqual([`${name}.json`, `${name}.wav`])
  // The word occurs in the note and not in the speech, so finding it here would mean that the
  // notes are sent along to the recognition.
  expect(JSON.stringify(workers.sent('transcribe'))).not.toContain('заказчику')
  // `splice(0)` also empties the list, so what is read from it later was reported after the words
  // were done.
  expect(progress.splice(0)).toEqual([
    { phase: 'asr', progress: 0, message: 'Завершаем расшифровку…' },
    { phase: 'asr', progress: 1 },
  ])

  // Asked for while the worker is still held, so this call has to join the split already begun.
  // The single 'diarize' message below proves that no second one was started.
  const joined = api.diarize(plain.id, undefined, jobId)
  releaseDiarizer()
  const meeting = await joined
  expect(meeting).toMatchObject({ ...stored, diarizationStatus: 'done' })
  // The two voices take turns, so the tracks must have been merged by time: set one after the
  // other, they would not give s1, s2, s1.
  expect(meeting.segments.map(({ speakerId }) => speakerId)).toEqual(['s1', 's2', 's1'])
  expect(workers.sent('diarize')).toHaveLength(1)
  expect(workers.sent('assign')).toEqual([])
  expect(progress.slice(-2)).toEqual(
    [0.95, 1].map((done) => ({ meetingId: plain.id, phase: 'diarization', progress: done })),
  )
  expect(await api.searchMeetings({ query: 'релиз', project: PROJECT })).toHaveLength(1)

  expect(user.seen().notifications).toEqual([{ title: 'Кело', body: 'Готова расшифровка: Синк' }])
  user.clickLastNotification()
  expect(app.focusWindow).toHaveBeenCalledOnce()
  expect(app.onOpenMeeting).toHaveBeenCalledWith(plain.id)

  // Polled, because the temp files may go a little later than the answer comes.
  await expect.poll(app.tempFiles).toEqual([])
  expect(await app.archiveAfterClose()).toEqual(['audio.wav', 'meeting.md', 'transcript.raw.md'])
})

// The first stop has details and the second has none, so a mix-up of the two would show in the
// stored fields.
test('an audio-only stop needs no worker, and two at once stay two meetings', async () => {
  const { events, details, stored } = aDetailedStop()
  const { kelo, api, workers, aStop, ...app } = testFacade({ events })

  // Both calls are under way before either has ended, which is what could make them share a name
  // or a folder.
  const saved = await Promise.all([aStop(details), aStop()].map(api.saveRecordingAudioOnly))

  expect(saved).toMatchObject([{ ...stored, transcriptStatus: 'none' }, { hasAudio: true }])
  expect(await api.meetingAudioDuration(saved[0]?.id ?? '')).toBe(11)
  expect(workers.started).toEqual([])
  expect(app.tempFiles()).toEqual([])
  // Two files of each name mean two separate meetings. There is no raw transcript, as nothing was
  // recognised.
  expect(await app.archiveAfterClose()).toEqual([
    'audio.wav',
    'audio.wav',
    'meeting.md',
    'meeting.md',
  ])
})

// The location is checked before anything is read, moved or started, for both ways of storing a
// stop.
test('a path outside the recordings folder is refused and left alone', async () => {
  const { api, workers, aStop, progress, ...app } = testFacade()
  const stop = aStop()
  const folder = path.dirname(stop.wavPath)
  // Shares its beginning with the folder: for a folder `recs` it is `recs-private.wav`, which a
  // bare comparison of prefixes would let through.
  const outside = `${folder}-private.wav`
  fs.copyFileSync(stop.wavPath, outside)

  // The second path begins with the folder and a slash but leaves it through `..`, so it has to be
  // resolved before it is compared. The third is the folder itself, which is no recording.
  for (const wavPath of [outside, `${folder}/../${path.basename(outside)}`, folder]) {
    for (const operation of [api.transcribe, api.saveRecordingAudioOnly]) {
      await expect(operation({ ...stop, wavPath })).rejects.toThrow(
        'Kelo: wavPath is outside the recordings temp dir',
      )
    }
  }
  // The copy outside still exists, and the stop's own file is still alone in the temp folder.
  expect([fs.existsSync(outside), app.tempFiles().length]).toEqual([true, 1])
  expect([await api.listMeetings(), workers.started, progress]).toEqual([[], [], []])
})

describe('a recording is never lost', () => {
  // Both failures come after the stop, so the audio goes to the library without its words and the
  // error carries the mark `[recording_kept]`.
  test.each([
    ['the worker dies', {}, 'Kelo: the transcription worker stopped unexpectedly'],
    ['the models are absent', { models: NO_MODELS }, 'Kelo: models are not ready'],
  ])('when %s, it is kept and can be transcribed after a restart', async (_, config, reason) => {
    const { events, details, stored } = aDetailedStop()
    const installation = testInstallation()
    const first = installation.launch({ config, events })

    first.workers.hold('asrWorker')
    const stopped = first.api.transcribe(first.aStop(details))
    // Without models `recognizer()` throws before there is a worker, so only the other case has
    // one to crash. It waits for the request to be sent, so that the crash falls into the
    // recognition.
    if (!('models' in config)) {
      await untilRecognized(first)
      first.workers.crash('asrWorker')
    }
    await expect(stopped).rejects.toThrow(new RegExp(`^${reason} \\[recording_kept\\]$`))
    // Nothing is left here because the audio now belongs to the meeting, not because it was
    // dropped; the next run finds it.
    expect(first.tempFiles()).toEqual([])
    await first.kelo.close()

    // Launched without the config of the first run, so the models are there this time.
    const { api } = installation.launch()
    const [kept] = await api.listMeetings()
    expect(kept).toMatchObject({ ...stored, transcriptStatus: 'error' })
    // The second attempt needs only the meeting's id, as the audio is taken from the library.
    // Title, notes and start must come through it unchanged.
    const meeting = await api.transcribeDeferred({ meetingId: kept?.id ?? '', jobId: randomUUID() })
    expect(meeting).toMatchObject({ ...stored, transcriptStatus: 'done' })
    expect(meeting.segments[0]?.text).toMatch(/обсудим бюджет/)
  })

  // The trigger aborts each insert into `meetings`, so the index fails while the meetings folder
  // can still be written.
  const refuseRows = ({ kelo }: Pick<TestFacade, 'kelo'>) =>
    kelo.calendarDb.exec(
      "CREATE TRIGGER full BEFORE INSERT ON meetings BEGIN SELECT raise(ABORT, 'disk full'); END",
    )
  const breakFolder = (app: TestFacade) => app.breakMeetingsFolder()

  // When the library cannot take the recording, the WAV is moved to the unsaved recordings. The
  // last row fails twice: there are no models for the words, and no folder for the audio alone.
  test.each([
    ['saveRecordingAudioOnly', 'the meetings folder is unwritable', breakFolder, {}],
    ['saveRecordingAudioOnly', 'the index is full', refuseRows, {}],
    ['transcribe', 'the index is full', refuseRows, {}],
    ['transcribe', 'it can be neither recognised nor kept', breakFolder, { models: NO_MODELS }],
  ] as const)('%s rescues the audio when %s', async (operation, _, sabotage, config) => {
    const app = testFacade({ config })
    const stop = app.aStop()
    app.workers.hold('diarWorker')
    sabotage(app)

    // The character before the mark must not be a bracket, so a message ending in
    // `[recording_kept] [recording_rescued]` would fail: an error may claim one outcome only.
    await expect(app.api[operation](stop)).rejects.toThrow(/[^\]] \[recording_rescued\]$/)

    expect(app.unsavedFiles()).toEqual([path.basename(stop.wavPath)])
    expect([app.tempFiles(), await app.api.listMeetings()]).toEqual([[], []])
  })

  // Here the index works and only the folder is broken, so the words can be stored although the
  // audio cannot. The call therefore succeeds, with `hasAudio` false, instead of being rejected.
  test('a transcript whose audio cannot be copied is stored, and the audio rescued', async () => {
    const onRecordingRescued = vi.fn()
    const { api, workers, ...app } = testFacade({ deps: { onRecordingRescued } })
    const stop = app.aStop()
    workers.hold('diarWorker')
    app.breakMeetingsFolder()

    const meeting = await api.transcribe(stop)

    expect(meeting).toMatchObject({ hasAudio: false, segments: [expect.anything()] })
    expect(app.unsavedFiles()).toEqual([path.basename(stop.wavPath)])
    // Asking for the speakers of such a meeting gives it back as it is and does not fail.
    expect(await api.diarize(meeting.id, null, stop.jobId)).toEqual(meeting)
    // For a page that comes after the one that got the meeting.
    expect(onRecordingRescued.mock.calls).toMatchObject([[{ setback: 'savedWithoutAudio' }]])
  })

  // Both ways out are closed, the library by the trigger and the unsaved recordings by the file
  // below. The recording then stays in the temp folder, marked `[recording_held]`, and is tried
  // again by a timer.
  test.each(['transcribe', 'saveRecordingAudioOnly'] as const)(
    'on a full disk it stays with its notes, and becomes a meeting when there is room (%s)',
    async (operation) => {
      const { api, kelo, ...app } = testFacade()
      const unsaved = path.join(app.base.config.userDataDir, 'unsaved-recordings')
      refuseRows({ kelo })
      // A plain file under the folder's name keeps the folder from being created or written to.
      fs.writeFileSync(unsaved, '')
      // Only the timeouts are faked, so that the wait for the next attempt can be skipped while
      // dates and file work go on as usual.
      vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
      onTestFinished(() => void vi.useRealTimers())
      const stop = app.aStop({ title: 'Синк', notes: [...NOTES] })
      await expect(api[operation](stop)).rejects.toThrow(/ \[recording_held\]$/)
      // Two files, the audio and the record with its title and notes. Without the record the later
      // meeting would lose both.
      expect(app.tempFiles()).toHaveLength(2)

      // Both obstacles go before the clock moves, or the next attempt would fail like the first.
      fs.rmSync(unsaved)
      kelo.calendarDb.exec('DROP TRIGGER full')
      vi.advanceTimersByTime(10_000)
      // Real timers return before the polling, so that whatever the attempt schedules next can run
      // by itself.
      vi.useRealTimers()
      const stored = { title: 'Синк', notes: NOTES, hasAudio: true }
      await expect.poll(api.listMeetings).toMatchObject([stored])
      await expect.poll(app.tempFiles).toEqual([])
      expect(app.unsavedFiles()).toEqual([])
    },
  )

  test('a failure claims no rescue when there was no audio to move', async () => {
    const { api, aStop } = testFacade()
    const stop = aStop()
    fs.rmSync(stop.wavPath)
    // The pattern is anchored at both ends, so no mark may follow the message: nothing was kept,
    // rescued or held.
    await expect(api.saveRecordingAudioOnly(stop)).rejects.toThrow(/^No audio captured$/)
  })
})

describe('a stop whose page never asks for its meeting', () => {
  const mic = opusTrack(speechWav(SAMPLE_SCRIPT))
  // The details go along with the tracks and ask for a transcription, so Kelo can make the meeting
  // without a call of `transcribe`.
  const handOver = ({ kelo }: TestFacade, track: TrackBytes = mic, jobId = randomUUID()) => {
    const known = { title: 'Синк', project: PROJECT, elapsedSec: 11, transcribe: true }
    return kelo.stops.persist({ mic: track, details: { ...known, jobId, notes: [...NOTES] } })
  }
  const stored = { title: 'Синк', project: PROJECT, notes: NOTES, hasAudio: true }
  const transcribed = { ...stored, transcriptStatus: 'done' }

  /** Kelo has ended with the recording at hand. */
  async function interrupted(track?: TrackBytes) {
    const installation = testInstallation()
    const first = installation.launch()
    // Keeps the words from being finished before the close, which would leave no leftovers for the
    // next start.
    first.workers.hold('asrWorker')
    const { path: wav } = await handOver(first, track)
    await first.kelo.close()
    const onRecordingRescued = vi.fn()
    // All later launches report to the same mock, so its calls add up over the runs. This `launch`
    // stands after the spread below and so replaces the installation's own.
    const launch = () => installation.launch({ deps: { onRecordingRescued } })
    return { ...installation, launch, wav, onRecordingRescued }
  }

  test.each([
    ['during its recognition', () => {}],
    [
      'while its tracks were being mixed',
      (wav: string) => {
        // Puts the folder back to an earlier stage: the raw track is there again, and the mix
        // exists only under its unfinished name. `recording-1000-0.wav` becomes
        // `recording-1000-0.partial.wav`, next to `recording-1000-0.mic.webm`.
        fs.writeFileSync(wav.replace('wav', 'mic.webm'), mic)
        fs.renameSync(wav, wav.replace('wav', 'partial.wav'))
      },
    ],
  ])('becomes one meeting at the next start when Kelo ended %s', async (_, cutOff) => {
    const { launch, wav, onRecordingRescued, ...installation } = await interrupted()
    cutOff(wav)

    // The second start must find nothing left to take over. The list is matched with its length,
    // so a meeting stored twice would fail here.
    for (let start = 1; start <= 2; start += 1) {
      const { api, kelo } = launch()
      await expect.poll(api.listMeetings, { timeout: 30_000 }).toMatchObject([transcribed])
      await kelo.close()
    }
    expect(onRecordingRescued).not.toHaveBeenCalled()
    expect([installation.tempFiles(), installation.unsavedFiles()]).toEqual([[], []])
  })

  // The meeting is stored before its recognition begins. If Kelo ends again in between, only the
  // words are lost, and the third run shows the status 'none' instead of one that is 'running'
  // forever.
  test('is in the library before its words, which another end of Kelo costs it alone', async () => {
    const { launch } = await interrupted()
    const second = launch()
    second.workers.hold('asrWorker')
    // This settles although the recognition is still held, so it stands for the storing of the
    // leftovers and not for their words.
    await second.kelo.leftoversSettled
    expect(await second.api.listMeetings()).toMatchObject([
      { ...stored, transcriptStatus: 'running' },
    ])
    await second.kelo.close()

    const { api, kelo } = launch()
    await kelo.leftoversSettled
    expect(await api.listMeetings()).toMatchObject([{ ...stored, transcriptStatus: 'none' }])
  })

  test('becomes one in the same run, for a page that asks late, too', async () => {
    const onMeetingStored = vi.fn()
    const app = testFacade({ deps: { onMeetingStored } })
    const jobId = randomUUID()
    const { path: wavPath } = await handOver(app, mic, jobId)
    await expect.poll(app.api.listMeetings, { timeout: 30_000 }).toMatchObject([transcribed])

    // The late request names the same WAV and job id, and is answered with the meeting that exists
    // already instead of making a second one.
    expect(await app.api.transcribe(app.aStop({ wavPath, jobId }))).toMatchObject(transcribed)
    expect(onMeetingStored.mock.calls).toMatchObject([[{ ...transcribed, splitJobId: jobId }]])
    expect(await app.api.listMeetings()).toHaveLength(1)
  })

  test('is discarded by a cancel that has come before it', async () => {
    const app = testFacade()
    const jobId = randomUUID()
    // No recording has this job id yet, so the cancel has to be remembered until one arrives with
    // it.
    await app.api.cancelImport(jobId)
    await expect(handOver(app, mic, jobId)).rejects.toThrow(WORKER_CANCELLED_MSG)
    expect([app.tempFiles(), app.unsavedFiles()]).toEqual([[], []])
  })

  test('is not among those that a confirmed quit of the next run discards', async () => {
    const { api, kelo } = (await interrupted()).launch()
    // Called while the leftovers may still be on their way into the library. A quit discards the
    // stops of its own run, not those of the run before.
    kelo.stops.discardAll()
    await kelo.leftoversSettled
    expect(await api.listMeetings()).toMatchObject([stored])
  })

  // What a quit discards must not depend on the date, which the system can set back, so the test
  // moves the date and the steady clock in opposite directions.
  test('is discarded with those of a confirmed quit alone, also when the date is set back', async () => {
    const app = testFacade()
    onTestFinished(() => void vi.restoreAllMocks())
    const now = Date.now()
    const date = vi.spyOn(Date, 'now').mockReturnValue(now - HOUR_MS)
    // The `catch` is attached at once, so the rejection is handled whenever it comes. Nine bytes
    // are no usable track, yet the message has to be that of the cancel, and nothing may be
    // rescued.
    const damaged = handOver(app, new Uint8Array(9)).catch(errorMessage)
    app.kelo.stops.discardAll()
    expect(await damaged).toBe(WORKER_CANCELLED_MSG)
    expect([app.tempFiles(), app.unsavedFiles()]).toEqual([[], []])

    // The quit came to nothing, and a minute later there is another recording.
    date.mockReturnValue(now - 2 * HOUR_MS)
    // By the date this stop lies an hour before the quit, and by the steady clock a minute after
    // it. Judged by the date it would be discarded too.
    vi.spyOn(performance, 'now').mockReturnValue(performance.now() + MINUTE_MS)
    await expect(handOver(app)).resolves.toBeDefined()
  })

  // A long track arrives in several pieces, here the first nine bytes and the rest, and has to be
  // recovered like one that came whole.
  test.each([
    ['a track', mic],
    ['a long track', [mic.subarray(0, 9), mic.subarray(9)]],
  ])('becomes a meeting of what was on the disk of %s, and the user is told', async (_, track) => {
    const { launch, wav, onRecordingRescued } = await interrupted(track)
    // Leaves half of the raw track and no mix, as if Kelo had ended while the track was being
    // written.
    fs.rmSync(wav)
    fs.writeFileSync(wav.replace('wav', 'mic.webm'), mic.subarray(0, mic.length / 2))

    const { api, kelo } = launch()
    await kelo.leftoversSettled
    expect(await api.listMeetings()).toMatchObject([stored])
    expect(onRecordingRescued.mock.calls).toMatchObject([[{ setback: 'savedInPart' }]])
  })

  // An empty track gives no meeting, so the title and notes go to the unsaved recordings as a
  // document, and the user hears of `notesOnly`.
  test('leaves its notes alone when Kelo ended before any of its sound was written', async () => {
    const { launch, wav, onRecordingRescued, ...installation } = await interrupted()
    fs.rmSync(wav)
    fs.writeFileSync(wav.replace('wav', 'mic.webm'), '')

    await launch().kelo.leftoversSettled
    expect(installation.unsavedFiles()).toEqual([`${path.parse(wav).name}.md`])
    expect(onRecordingRescued.mock.calls).toMatchObject([[{ setback: 'notesOnly' }]])
  })

  test('becomes a meeting without its title and notes when its record cannot be read', async () => {
    const { launch, wav, ...installation } = await interrupted()
    // An emptied record cannot be parsed. The audio must still be stored, under the default title,
    // and the useless record must not stay behind.
    fs.writeFileSync(wav.replace('wav', 'json'), '')

    const { api, kelo } = launch()
    await kelo.leftoversSettled
    expect(await api.listMeetings()).toMatchObject([{ title: 'Новая встреча', hasAudio: true }])
    expect(installation.tempFiles()).toEqual([])
  })

  test('is taken to the unsaved recordings with its notes when it cannot be stored', async () => {
    const { launch, wav, onRecordingRescued, ...installation } = await interrupted()
    // Broken between the two runs, so that the first one could still take the recording normally.
    installation.breakMeetingsFolder()

    const { kelo, api } = launch()
    await kelo.leftoversSettled

    expect(onRecordingRescued.mock.calls).toEqual([
      [{ title: 'Синк', setback: 'unsavedWithNotes' }],
    ])
    const { name } = path.parse(wav)
    expect(installation.unsavedFiles()).toEqual([`${name}.md`, `${name}.wav`])
    const document = path.join(
      installation.base.config.userDataDir,
      'unsaved-recordings',
      `${name}.md`,
    )
    // The rescued document can be brought back as a note. `atSec: 5` was written as [00:05] and
    // the type 'task' as (задача), and both survive the import.
    const note = await api.addNote({ path: document, title: 'Синк', project: PROJECT })
    expect(JSON.stringify(note.segments)).toContain('[00:05] (задача) позвонить заказчику')
  })
})

test('cancelling one of two stops discards that recording alone', async () => {
  const { api, aStop, ...app } = testFacade()
  const [unwanted, wanted] = [aStop(), aStop({ title: 'Нужная' })]
  // Neither call is awaited, so both are in flight when the cancel comes and it has to pick its
  // own by the job id.
  const cancelled = api.transcribe(unwanted)
  const finished = api.transcribe(wanted)

  await api.cancelImport(unwanted.jobId)

  await expect(cancelled).rejects.toThrow(new RegExp(`^${WORKER_CANCELLED_MSG}$`))
  const { id } = await finished
  // Waits for the speakers of the wanted meeting, so that no work still needs the temp files when
  // they are checked.
  expect(await api.diarize(id, null, wanted.jobId)).toMatchObject({ diarizationStatus: 'done' })
  expect(await api.listMeetings()).toMatchObject([{ title: 'Нужная' }])
  await expect.poll(app.tempFiles).toEqual([])
  expect(app.unsavedFiles()).toEqual([])
})

test('a quit cancels the recognition of a stop, stores no meeting of it and leaves no worker', async () => {
  const { kelo, api, workers, aStop } = testFacade()
  workers.hold('asrWorker')
  const stopped = api.transcribe(aStop())
  // The quit has to hit a recognition that is running; before this point there might be no worker
  // to stop.
  await untilRecognized({ workers })

  kelo.disposeAsr()

  await expect(stopped).rejects.toThrow(WORKER_CANCELLED_MSG)
  // Waits for the exit of both workers that were started, so one that outlived the quit would let
  // the test time out.
  expect(await Promise.all(workers.started.map(({ exited }) => exited))).toHaveLength(2)
  expect(await api.listMeetings()).toEqual([])
})

// The recording lasted 600 seconds, so a rejected start becomes the stop minus 600,000 ms. A start
// up to 5000 ms after the stop is accepted, and 5001 is too late. Three days earlier is still
// believed, while minus infinity fails the lower bound and NaN fails each comparison.
test.each([
  [5000, 5000],
  [5001, -600_000],
  [-72 * HOUR_MS, -72 * HOUR_MS],
  [Number.NEGATIVE_INFINITY, -600_000],
  [Number.NaN, -600_000],
])('a start %d ms from the stop of ten minutes is taken as %d', (offset, resolved) => {
  const stopMs = Date.UTC(2026, 2, 10, 12)
  expect(resolveRecordingStartMs(stopMs + offset, stopMs, 600)).toBe(stopMs + resolved)
})
