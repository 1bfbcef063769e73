/*
 * Runs the hosts with real worker processes, on small generated models and generated speech, from
 * a recording to its words, speakers and timecodes. Each test gets its own folder, hosts and
 * sample from `setUp`, and `workers.started` lists the processes, which shows when one was reused
 * or replaced. The later tests cancel jobs, kill processes and take model files away to see which
 * jobs fail and with what message.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { writeAsrModel } from '../../../../test/support/generatedModels/asrModel.ts'
import { writeDiarModel } from '../../../../test/support/generatedModels/diarModel.ts'
import {
  speechWav,
  writeSampleRecording,
  writeSpeechWav,
} from '../../../../test/support/generatedModels/speechWav.ts'
import { VOCABULARY, VOICE_COUNT } from '../../../../test/support/generatedModels/tones.ts'
import { opusTrack } from '../../../../test/support/media.ts'
import { mixedWav } from '../../../../test/support/mixedWav.ts'
import { createSourceWorkers } from '../../../../test/support/shell/sourceWorkers.ts'
import { tempDir } from '../../../../test/support/tempDir.ts'
import type { DiarizationResult } from '../records.ts'
import { AsrWorkerHost, WorkerCancelledError } from './asrHost.ts'
import { DiarWorkerHost } from './diarHost.ts'

const lines = ({ segments }: DiarizationResult) =>
  segments.map(({ speakerId, tc, text }) => `${speakerId} ${tc} ${text}`)

function setUp() {
  const dir = tempDir()
  writeAsrModel(dir)
  writeDiarModel(dir)
  const correctionCsv = path.join(dir, 'corrections.csv')
  fs.writeFileSync(correctionCsv, '')

  const workers = createSourceWorkers()
  const asr = new AsrWorkerHost({ workers, asrDir: dir, correctionCsv })
  const diar = new DiarWorkerHost({ workers, diarDir: dir })
  // Waiting for the exits, and not only disposing, keeps a process from outliving its test.
  onTestFinished(async () => {
    asr.dispose()
    diar.dispose()
    await Promise.all(workers.started.map((worker) => worker.exited))
  })
  return { dir, workers, asr, diar, sample: writeSampleRecording(path.join(dir, 's.wav')) }
}

test('two Opus tracks come back as words, speakers and timecodes', async () => {
  const { dir, asr, diar } = setUp()
  // The third line crosses the end of the first diarization chunk and of the first window.
  const mic = speechWav([
    { at: 1, voice: 3, text: 'привет коллеги обсудим бюджет проекта' },
    { at: 26, voice: 3, text: 'нужно проверить отчёт договор сроки релиз будет в пятницу да' },
  ])
  // Its lines fall between and after those of the microphone, so the right order below depends on
  // both tracks sharing one clock.
  const system = speechWav([
    { at: 10, voice: 0, text: 'hello team the release is ready' },
    { at: 61, voice: 1, text: 'хорошо спасибо коллеги в пятницу' },
  ])
  const wav = await mixedWav(dir, { mic: opusTrack(mic), system: opusTrack(system) })

  const progress: number[] = []
  // Built from local time, as the expected date and time are, so the test holds in any time zone.
  const startMs = new Date(2020, 0, 5, 10, 0).getTime()
  const [meeting, turns] = await Promise.all([
    asr.transcribe(wav, { title: 'Синк', participantCount: 2 }, startMs),
    diar.diarize(wav, {}, (fraction) => progress.push(fraction)),
  ])
  // Before the speakers are joined, all the speech is one segment of s1. The pattern counts its
  // words: 5 + 6 + 10 + 5 = 26, which is the first, 24 between and the last.
  expect(meeting).toMatchObject({
    title: 'Синк',
    date: '2020-01-05',
    time: '10:00–10:01',
    participantCount: 2,
    participantIds: ['s1'],
    segments: [{ tc: '00:01', text: expect.stringMatching(/^привет( \S+){24} пятницу$/) }],
  })
  // Three reports, the first two within 0.05 of these values and the last exactly 1.
  expect(progress).toEqual([expect.closeTo(0.43, 1), expect.closeTo(0.85, 1), 1])

  // Speakers are numbered in the order they are first heard: voice 3 becomes s1, voice 0 s2 and
  // voice 1 s3. Voice 3 is s1 again at 26 seconds.
  const joined = await asr.assign(meeting.id, wav, turns)
  expect(lines(joined)).toEqual([
    's1 00:01 привет коллеги обсудим бюджет проекта',
    's2 00:10 hello team the release is ready',
    's1 00:26 нужно проверить отчёт договор сроки релиз будет в пятницу да',
    's3 01:01 хорошо спасибо коллеги в пятницу',
  ])
  expect(joined.speakers.at(-1)).toEqual({ id: 's3', name: 'Спикер 3', color: '#B08066' })

  // With at most two speakers, the line of s3 goes to s1. It then follows another line of s1 and
  // merges with it, so four segments become three.
  const folded = await asr.assign(meeting.id, wav, turns, 2)
  expect(folded.segments.map((segment) => segment.speakerId)).toEqual(['s1', 's2', 's1'])
})

test('every generated word and voice survives Opus', async () => {
  const { dir, asr, diar } = setUp()
  const text = VOCABULARY.join(' ')
  const voices = [...Array(VOICE_COUNT).keys()]
  const mic = opusTrack(speechWav(voices.map((voice) => ({ at: voice * 15, voice, text }))))
  const wav = await mixedWav(dir, { mic })

  // No transcription of 'm1' came before, so the host has no words to join and the worker has to
  // recognise the file itself.
  const { segments } = await asr.assign('m1', wav, await diar.diarize(wav))
  expect(segments).toMatchObject(voices.map((voice) => ({ speakerId: `s${voice + 1}`, text })))
})

test('odd audio gives a result or an error, and the same workers carry on', async () => {
  const { dir, asr, diar, workers } = setUp()
  const file = path.join(dir, 'odd.wav')

  writeSpeechWav(file, [], { durationSec: 0, sampleRate: 0 })
  await expect(asr.transcribe(file, {})).rejects.toThrow('sampled at 0 Hz')
  await expect(diar.diarize(file)).rejects.toThrow('expects 16000 Hz, got 0')

  // Silence is a valid recording: no segments and no speakers, and its three seconds count as one
  // minute.
  writeSpeechWav(file, [], { durationSec: 3 })
  expect(await asr.transcribeExisting(file, 'm1')).toEqual({
    segments: [],
    speakers: [],
    durationMin: 1,
  })
  expect(await diar.diarize(file)).toEqual([])

  // 30 seconds are 480,000 samples, so this file runs ten samples past them, with its one word
  // just before.
  writeSpeechWav(file, [{ at: 29, voice: 0, text: 'да' }], { durationSec: 480_010 / 16_000 })
  expect(lines(await asr.transcribe(file, {}))).toEqual(['s1 00:29 да'])
  expect(await diar.diarize(file)).toHaveLength(1)
  // One process for each host: the errors above did not cost either of them its worker.
  expect(workers.started).toHaveLength(2)
})

test('cancelling a running job ends its process, and the waiting job completes', async () => {
  const { asr, workers, sample } = setUp()
  // Lets the worker load its model first, so that the cancel below meets a process that is ready
  // for work.
  await asr.transcribe(sample, {})
  const running = asr.transcribe(sample, {}, undefined, 'running')
  const waiting = asr.transcribe(sample, {})

  asr.cancelJobId('running')
  await expect(running).rejects.toBeInstanceOf(WorkerCancelledError)
  // Resolves only when the process is really gone; a cancel that merely rejected the promise would
  // leave the test hanging here.
  await workers.started[0]?.exited
  expect((await waiting).segments).toHaveLength(1)
})

const JOBS = {
  recognition: ({ asr, sample }: ReturnType<typeof setUp>) => asr.transcribe(sample, {}),
  diarization: ({ diar, sample }: ReturnType<typeof setUp>) => diar.diarize(sample),
}

test.each([
  ['recognition', 'Kelo: the transcription worker stopped unexpectedly'],
  ['diarization', 'Kelo: diarization worker exited unexpectedly'],
] as const)('a %s worker that dies fails its own job only, as no cancel', async (job, message) => {
  const speech = setUp()
  const running = JOBS[job](speech)
  const waiting = JOBS[job](speech)

  // Killed without the host's knowledge, so the host must see a crash. The waiting job then needs
  // a new process.
  speech.workers.started[0]?.kill()
  await expect(running).rejects.toEqual(new Error(message))
  await expect(waiting).resolves.toBeDefined()
})

test.each([
  ['recognition', 'joiner.int8.onnx'],
  ['diarization', 'embed.onnx'],
] as const)('%s without %s fails every job with the cause, until it is back', async (job, name) => {
  const speech = setUp()
  const file = path.join(speech.dir, name)
  fs.renameSync(file, `${file}.away`)
  // Turns either outcome into a string, so that the two failures can be matched and compared.
  const failure = () => JOBS[job](speech).then(() => 'no failure', String)

  const [running, waiting] = await Promise.all([failure(), failure()])
  // The message must name the cause. 'before init' would mean that the job did not wait for the
  // load, and 'unexpectedly' that the process died of it.
  expect(running).toMatch(/^\w*Error: (?!.*(before init|unexpectedly))/)
  expect(waiting).toBe(running)
  // The waiting job fails with the same text, and no second process is started for it.
  expect(speech.workers.started).toHaveLength(1)

  fs.renameSync(`${file}.away`, file)
  // A failed load must not be remembered: with the file back, the same host works again.
  await expect(JOBS[job](speech)).resolves.toBeDefined()
})
