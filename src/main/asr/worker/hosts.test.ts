/*
 * Drives both hosts against hand-scripted workers, so no process starts and each reply or exit
 * comes at the moment a test picks. The host under test gets its workers from a mocked start,
 * which hands out `first` and then `second`. The tests read `jobIds` to see what was sent and in
 * what order, and play the worker's side through `reply` and `exit`.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { AsrWorkerHost, WorkerCancelledError } from './asrHost.ts'
import { DiarWorkerCancelledError, DiarWorkerHost } from './diarHost.ts'
import type { DiarWorkerOut, WorkerOut } from './protocol.ts'

/** A worker whose replies and exit come exactly when the test says. */
function scriptedWorker() {
  // The host's listeners replace `reply` and `exit` on this same object. Call them as
  // `first.reply(...)`: a copy taken before the host subscribes would stay the placeholder that
  // does nothing.
  const worker = {
    jobIds: [] as string[],
    reply: (_message: WorkerOut | DiarWorkerOut) => {},
    exit: (_code: number | null) => {},
    // An init message carries no job id and is listed as 'init', so ['init', 'a'] also shows that
    // a second job is still held back.
    post: (message: { jobId?: string }) => void worker.jobIds.push(message.jobId ?? 'init'),
    onMessage: (listener: (message: unknown) => void) => Object.assign(worker, { reply: listener }),
    onExit: (listener: (code: number | null) => void) => Object.assign(worker, { exit: listener }),
    kill: vi.fn(),
  }
  return worker
}

function setUp() {
  const first = scriptedWorker()
  const second = scriptedWorker()
  // Both hosts draw on this one mock, so `first` goes to whichever starts a worker first. A third
  // start would get undefined.
  const workers = { start: vi.fn().mockReturnValueOnce(first).mockReturnValueOnce(second) }
  const onWorkerFailed = vi.fn()
  return {
    first,
    second,
    workers,
    onWorkerFailed,
    asr: new AsrWorkerHost({ workers, asrDir: 'asr', correctionCsv: 'terms.csv', onWorkerFailed }),
    diar: new DiarWorkerHost({ workers, diarDir: 'diar', onWorkerFailed }),
  }
}

const diarized = (jobId: string, speaker = 0): DiarWorkerOut => ({
  kind: 'diarized',
  jobId,
  segments: [{ start: 0, end: 1, speaker }],
})

// Without this, the fake clock of one test would stay in place for the next.
afterEach(() => void vi.useRealTimers())

test('sends one job at a time, and hands each only its own progress and reply', async () => {
  const { diar, first } = setUp()
  const onProgress = vi.fn()
  const a = diar.diarize('a.wav', { jobId: 'a' }, onProgress)
  // No id is given, so the host makes one up, which the test meets below as 'internal-diar-1'.
  const b = diar.diarize('b.wav')

  // Neither message for 'other' may count: its progress is not passed on, and its result does not
  // end a, so b stays unsent.
  first.reply({ kind: 'progress', jobId: 'other', progress: 0.1 })
  first.reply({ kind: 'progress', jobId: 'a', progress: 0.5 })
  first.reply(diarized('other'))
  expect(first.jobIds).toEqual(['init', 'a'])
  expect(onProgress.mock.calls).toEqual([[0.5]])

  first.reply({ kind: 'error', jobId: 'a', message: 'Not a WAV file' })
  // This follows without an await, so b must already have been sent while the host handled the
  // error of a.
  first.reply(diarized('internal-diar-1'))
  await expect(a).rejects.toThrow('Not a WAV file')
  await expect(b).resolves.toHaveLength(1)
  expect(first.kill).not.toHaveBeenCalled()
})

test('ignores the last words and the exit of a worker that was killed for a cancel', async () => {
  const { diar, first, second } = setUp()
  const a = diar.diarize('a.wav', { jobId: 'a', meetingId: 'm1' })
  const b = diar.diarize('b.wav', { jobId: 'b', meetingId: 'm1' })

  // Both jobs belong to m1, yet only the running one is cancelled; b moves to the second worker.
  diar.cancel('m1')
  // The speaker number tells the two replies apart: b must resolve with 2, from the live worker,
  // and not with 1.
  first.reply(diarized('b', 1))
  first.exit(null)
  second.reply(diarized('b', 2))

  await expect(a).rejects.toBeInstanceOf(DiarWorkerCancelledError)
  await expect(b).resolves.toMatchObject([{ speaker: 2 }])
  expect(first.kill).toHaveBeenCalledOnce()
})

test('joins speakers to the words of a new transcript at once, however late they come', async () => {
  vi.useFakeTimers()
  const { asr, first } = setUp()
  const transcription = asr.transcribeExisting('a.wav', 'A', 'a')
  const words = [{ text: 'привет', startSec: 1, endSec: 2 }]
  const result = { segments: [], speakers: [], durationMin: 1 }
  first.reply({ kind: 'transcribedExisting', jobId: 'a', result, words })
  await transcription
  // Keeps the worker busy for good, so the join below can finish only if the host does it from the
  // words it has kept.
  void asr.transcribeExisting('b.wav', 'B', 'b')
  vi.advanceTimersByTime(3_600_000)

  // The turn from 0 to 9 covers the word at 1 to 2 seconds. Speaker 3 is the first to be heard and
  // so becomes s1.
  const { segments } = await asr.assign('A', 'a.wav', [{ start: 0, end: 9, speaker: 3 }])
  expect(segments).toEqual([{ id: 'g1', speakerId: 's1', tc: '00:01', text: 'привет' }])
  expect(first.jobIds).toEqual(['init', 'a', 'b'])
})

test('cancelling a meeting drops its waiting speaker join, and not its transcription', async () => {
  const { asr, first } = setUp()
  const transcription = asr.transcribeExisting('a.wav', 'A', 'job')
  const joinA = asr.assign('A', 'a.wav', [])
  const joinB = asr.assign('B', 'b.wav', [])

  asr.cancel('A')
  // Nothing of A is left to drop but its running transcription, which must survive this call as
  // well.
  asr.cancel('A')
  asr.cancelJobId('unknown')
  await expect(joinA).rejects.toBeInstanceOf(WorkerCancelledError)

  const result = { segments: [], speakers: [], durationMin: 1 }
  first.reply({ kind: 'transcribedExisting', jobId: 'job', result })
  // The dropped join had used up 'internal-1'. A reply of the wrong kind must fail the job, not
  // pass as its result.
  first.reply({ kind: 'transcribedExisting', jobId: 'internal-2', result })
  await expect(transcription).resolves.toEqual(result)
  await expect(joinB).rejects.toThrow('asrHost: unexpected reply to assign')
  expect(first.jobIds).toEqual(['init', 'job', 'internal-2'])
  expect(first.kill).not.toHaveBeenCalled()
})

test('disposing cancels every job, starts nothing, and leaves the host usable', async () => {
  const { asr, first, second, workers } = setUp()
  asr.dispose()
  const jobs = [asr.transcribe('a.wav', {}), asr.transcribe('b.wav', {})]
  // One job is running and one is waiting. The waiting one must not bring up a new worker when the
  // first is killed.
  asr.dispose()
  asr.dispose()

  await Promise.all(jobs.map((job) => expect(job).rejects.toBeInstanceOf(WorkerCancelledError)))
  expect(first.kill).toHaveBeenCalledOnce()
  expect(workers.start).toHaveBeenCalledOnce()

  void asr.transcribe('c.wav', {}, undefined, 'c')
  expect(second.jobIds).toEqual(['init', 'c'])
})

test('tells of a worker that could not load its model or died, not of a failed or cancelled job', async () => {
  const { asr, first, second, onWorkerFailed } = setUp()
  const failed = asr.transcribe('a.wav', {}, undefined, 'a')
  first.reply({ kind: 'error', jobId: 'a', message: 'Not a WAV file' })
  await expect(failed).rejects.toThrow('Not a WAV file')
  const cancelled = asr.transcribe('b.wav', {}, undefined, 'b')
  asr.cancelJobId('b')
  await expect(cancelled).rejects.toBeInstanceOf(WorkerCancelledError)
  // The cancel has already killed this worker, so its exit is no failure to report.
  first.exit(null)
  expect(onWorkerFailed).not.toHaveBeenCalled()

  const died = asr.transcribe('c.wav', {})
  second.exit(255)
  await expect(died).rejects.toThrow('stopped unexpectedly')
  expect(onWorkerFailed).toHaveBeenCalledTimes(1)

  const { diar, ...other } = setUp()
  // This job meets a failed load. It is rejected with the load's message, and unlike the WAV error
  // above, the failure is reported.
  const unloaded = diar.diarize('a.wav')
  other.first.reply({ kind: 'error', jobId: '', message: 'Load model failed' })
  await expect(unloaded).rejects.toThrow('Load model failed')
  expect(other.onWorkerFailed).toHaveBeenCalledTimes(1)
})

test('a worker that cannot be started fails the job and does not block the next', async () => {
  const { diar, first, workers } = setUp()
  // The reset drops the two workers queued by `setUp`; otherwise they would still be handed out.
  // The first start then throws and later ones give `first`.
  workers.start.mockReset().mockReturnValue(first)
  workers.start.mockImplementationOnce(() => {
    throw new Error('spawn ENOMEM')
  })

  await expect(diar.diarize('a.wav')).rejects.toThrow('spawn ENOMEM')
  void diar.diarize('b.wav', { jobId: 'b' })
  expect(first.jobIds).toEqual(['init', 'b'])
})

test('stops a worker after ten minutes without work, and its late exit fails nothing', async () => {
  vi.useFakeTimers()
  const { diar, first, second } = setUp()
  void diar.diarize('a.wav', { jobId: 'a' })
  first.reply(diarized('a'))
  void diar.diarize('b.wav', { jobId: 'b' })
  // An hour of work is not idleness: the countdown begun after a must not run on while b is busy.
  vi.advanceTimersByTime(3_600_000)
  first.reply(diarized('b'))

  // One millisecond short of ten minutes, counted from the reply to b.
  vi.advanceTimersByTime(599_999)
  expect(first.kill).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(first.kill).toHaveBeenCalledOnce()

  const c = diar.diarize('c.wav', { jobId: 'c' })
  // The old worker's exit arrives while c runs on the second one, and must not be taken for the
  // end of c.
  first.exit(null)
  second.reply(diarized('c'))
  await expect(c).resolves.toHaveLength(1)
})
