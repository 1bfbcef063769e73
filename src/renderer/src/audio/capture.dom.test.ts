import { beforeEach, expect, test, vi } from 'vitest'
import { pageObjects } from '../../../../test/support/page/fakePage.ts'
import { createRendererCapture } from './capture.ts'

/** A device with one audio track, and what a recorder gets out of it. */
class Source {
  readonly track = Object.assign(new EventTarget(), {
    source: this,
    readyState: 'live',
    stop: () => this.end(),
  })
  bytes = 0
  fault: 'cannot start' | 'cannot stop' | undefined
  recorder: FakeRecorder | undefined

  end() {
    this.track.readyState = 'ended'
  }
}

class FakeStream {
  readonly tracks: Source['track'][]
  constructor(tracks: Source['track'][]) {
    this.tracks = tracks
  }
  getTracks = () => this.tracks
  getAudioTracks = () => this.tracks
  getVideoTracks = () => []
}

class FakeRecorder extends EventTarget {
  static isTypeSupported = () => true
  readonly source: Source | undefined
  state = 'inactive'

  constructor({ tracks }: FakeStream) {
    super()
    this.source = tracks[0]?.source
  }

  start() {
    if (!this.source || this.source.fault === 'cannot start') throw new Error('cannot start')
    this.source.recorder = this
    this.state = 'recording'
  }

  stop() {
    if (this.source?.fault === 'cannot stop') throw new Error('cannot stop')
    this.state = 'inactive'
    queueMicrotask(() => {
      const data = new Blob([new Uint8Array(this.source?.bytes ?? 0)])
      this.dispatchEvent(Object.assign(new Event('dataavailable'), { data }))
      this.dispatchEvent(new Event('stop'))
    })
  }
}

function setUp() {
  const system = Object.assign(new Source(), { bytes: 10 })
  const mic = Object.assign(new Source(), { bytes: 20 })
  const getUserMedia = vi.fn(async () => new FakeStream([mic.track]))
  const getDisplayMedia = vi.fn(async () => new FakeStream([system.track]))
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia, getDisplayMedia } })
  const persist = vi.spyOn(pageObjects.keloCapture, 'persistRecording')
  return {
    system,
    mic,
    getUserMedia,
    capture: createRendererCapture(),
    persisted: () => persist.mock.calls.map(([sent]) => [sent.system?.length, sent.mic?.length]),
    live: () => [system, mic].filter(({ track }) => track.readyState === 'live'),
  }
}

beforeEach(() => {
  vi.stubGlobal('MediaStream', FakeStream)
  vi.stubGlobal('MediaRecorder', FakeRecorder)
})

test.each<[string, Partial<Source>, number | undefined]>([
  ['works', {}, 10],
  ['stays silent', { bytes: 0 }, undefined],
  ['cannot be recorded', { fault: 'cannot start' }, undefined],
  ['fails at the stop', { fault: 'cannot stop' }, undefined],
])(
  'the microphone is saved and both are released when the meeting sound %s',
  async (_, how, bytes) => {
    const { capture, system, persisted, live } = setUp()
    Object.assign(system, how)
    await capture.start()
    await capture.stop()

    expect(persisted()).toEqual([[bytes, 20]])
    expect(live()).toEqual([])
  },
)

test('a microphone that was unplugged keeps what it recorded', async () => {
  const { capture, mic, persisted } = setUp()
  await capture.start()
  mic.recorder?.stop()
  await vi.waitFor(() => expect(mic.recorder?.state).toBe('inactive'))
  await capture.stop()

  expect(persisted()).toEqual([[10, 20]])
})

test('tracks of many hours arrive whole and in turn, in parts that a message can hold', async () => {
  const { capture, system, mic } = setUp()
  const arrived: [string, number][] = []
  const details = { title: 'Планёрка', elapsedSec: 9000, transcribe: true, notes: [] }
  vi.spyOn(pageObjects.keloCapture, 'persistTrackPart').mockImplementation(async (part) => {
    expect(part).toMatchObject({ recordingId: expect.any(String), details })
    arrived.push([part.source, part.bytes.length])
  })
  const persist = vi.spyOn(pageObjects.keloCapture, 'persistRecording')
  system.bytes = 2 ** 27 + 5
  mic.bytes = 7
  await capture.start()
  await capture.stop(details)

  expect(arrived).toEqual([
    ['system', 2 ** 26],
    ['mic', 7],
    ['system', 2 ** 26],
  ])
  expect(persist.mock.lastCall?.[0]).toMatchObject({ system: { length: 5 } })
})

test('a stop without any audio fails, and sends nothing', async () => {
  const { capture, system, mic, persisted } = setUp()
  system.bytes = mic.bytes = 0
  await capture.start()

  await expect(capture.stop()).rejects.toThrow('no audio captured')
  expect(persisted()).toEqual([])
})

test('notes are handed over even without any audio', async () => {
  const { capture, system, mic, persisted } = setUp()
  system.bytes = mic.bytes = 0
  await capture.start()
  const notes = [{ id: 'n', text: 'бюджет' }]
  await capture.stop({ elapsedSec: 1, transcribe: true, notes })
  expect(persisted()).toEqual([[undefined, undefined]])
})

test('refused meeting sound ends the start before the microphone opens', async () => {
  const { capture, system, getUserMedia } = setUp()
  system.end()

  await expect(capture.start()).rejects.toMatchObject({ name: 'SystemAudioDeniedError' })
  expect(getUserMedia).not.toHaveBeenCalled()
})

test('a refused microphone gives its own error, and the meeting sound is released', async () => {
  const { capture, mic, getUserMedia, live } = setUp()
  const refusal = new DOMException('no', 'NotAllowedError')
  getUserMedia.mockRejectedValue(refusal)

  await expect(capture.start()).rejects.toBe(refusal)
  expect(live()).toEqual([mic])
})

test('a cancel releases the microphone even when the other recorder fails', async () => {
  const { capture, system, live } = setUp()
  system.fault = 'cannot stop'
  await capture.start()

  expect(capture.cancel).toThrow()
  expect(live()).toEqual([])
})

test('only a track that ends by itself counts as lost', async () => {
  const onLost = vi.fn()
  for (const end of ['cancel', 'stop'] as const) {
    const { capture } = setUp()
    const { micLost, systemLost } = await capture.start()
    for (const lost of [micLost, systemLost]) void lost?.then(onLost)
    await capture[end]()
  }

  const { capture, mic, system } = setUp()
  const { micLost, systemLost } = await capture.start()
  mic.recorder?.stop()
  await expect(micLost).resolves.toBeUndefined()
  system.track.dispatchEvent(new Event('ended'))
  await expect(systemLost).resolves.toBeUndefined()
  expect(onLost).not.toHaveBeenCalled()
})
