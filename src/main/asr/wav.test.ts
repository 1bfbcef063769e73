/*
 * Builds small WAV files byte by byte and checks what openWav reads from them and what
 * wavDurationSec reports. chunk wraps a body in an id and a size, fmt uses it for the format, and
 * fileOf joins the parts on disk.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempDir } from '../../../test/support/tempDir.ts'
import { openWav, wavDurationSec } from './wav.ts'

/**
 * A `size` unlike the body's imitates an unfinished or cut-off file, and an odd body gets the pad
 * byte that the reader skips. The bytes are viewed through offset and length, because copying an
 * Int16Array into a Uint8Array would convert it value by value.
 */
function chunk(id: string, body: ArrayBufferView, size = body.byteLength): Buffer {
  const bytes = [Buffer.from(id), Uint32Array.of(size), body, Buffer.alloc(body.byteLength % 2)]
  return Buffer.concat(bytes.map((b) => new Uint8Array(b.buffer, b.byteOffset, b.byteLength)))
}

/** At two frames a second, so that durations are easy to read. */
function fmt({ format = 1, channels = 1, bits = 16 } = {}): Buffer {
  return chunk(
    'fmt ',
    Uint16Array.of(format, channels, 2, 0, (2 * channels * bits) / 8, 0, 0, bits),
  )
}

function fileOf(...parts: (Buffer | string)[]): string {
  const file = path.join(tempDir(), 'audio.wav')
  fs.writeFileSync(file, Buffer.concat(parts.map((part) => Buffer.from(part))))
  return file
}

const HEADER = 'RIFF....WAVE'
const PCM = Int16Array.of(16_384, -32_768, 0, 8192)
const SAMPLES = [0.5, -1, 0, 0.25]

// The file cut short claims 40 bytes at 4 a second, hence 10 s, though only four samples can be
// read. Three channels take 6 bytes a frame, so 8 bytes hold one whole frame: (0 + 0.25 + 0.5) / 3
// = 0.25.
test.each([
  ['mono PCM', [fmt(), chunk('data', PCM), chunk('LIST', PCM)], SAMPLES, 2],
  [
    'a leading chunk of odd size',
    [chunk('LIST', Buffer.alloc(3)), fmt(), chunk('data', PCM)],
    SAMPLES,
    2,
  ],
  ['an unfilled size of 0', [fmt(), chunk('data', PCM, 0)], SAMPLES, 2],
  ['an unfilled size of all ones', [fmt(), chunk('data', PCM, 0xffff_ffff)], SAMPLES, 2],
  ['a file cut short', [fmt(), chunk('data', PCM, 40)], SAMPLES, 10],
  ['no samples', [fmt(), chunk('data', Buffer.alloc(0))], [], null],
  ['stereo', [fmt({ channels: 2 }), chunk('data', PCM)], [-0.25, 0.125], 1],
  [
    'a partial last frame',
    [fmt({ channels: 3 }), chunk('data', Int16Array.of(0, 8192, 16_384, 1))],
    [0.25],
    8 / 12,
  ],
  ['floats', [fmt({ format: 3, bits: 32 }), chunk('data', Float32Array.of(1.5, -2))], [1.5, -2], 1],
])('reads %s', (_, chunks, samples, seconds) => {
  const file = fileOf(HEADER, ...chunks)
  const wav = openWav(file)
  expect(wav).toMatchObject({ length: samples.length, sampleRate: 2 })
  expect([...wav.read(0, 2), ...wav.read(2, 99)]).toEqual(samples)
  wav.close()
  expect(wavDurationSec(file)).toBe(seconds)
})

test('reads beyond two gigabytes', () => {
  const file = fileOf(HEADER, fmt(), chunk('data', PCM, 0))
  // The file has a hole, which takes no room on the disk.
  fs.truncateSync(file, 2.5e9)
  // Little-endian 0x2000 is 8192, which reads as 0.25.
  fs.appendFileSync(file, Uint8Array.of(0, 0x20))

  const wav = openWav(file)
  expect([...wav.read(wav.length - 2, wav.length)]).toEqual([0, 0.25])
  wav.close()
})

// The 8-bit file still has a duration, 8 bytes at 2 a second = 4 s, since only openWav needs a
// sample reader.
test.each([
  [[''], 'Not a WAV file: ', null],
  [['some notes about the meeting'], 'Not a WAV file: ', null],
  [[HEADER, fmt().subarray(0, 18)], 'WAV fmt chunk too small', null],
  [[HEADER, chunk('data', PCM), fmt()], 'WAV missing fmt/data chunk', null],
  [
    [HEADER, fmt({ bits: 8 }), chunk('data', PCM)],
    'Unsupported WAV format: audioFormat=1 bits=8',
    4,
  ],
])('refuses a file that it cannot decode (%#)', (parts, message, seconds) => {
  const file = fileOf(...parts)
  expect(() => openWav(file)).toThrow(message)
  expect(wavDurationSec(file)).toBe(seconds)
})
