/*
 * Turns 16 kHz audio into speaker turns. The factory reads the mel filters and the silence frame,
 * opens the model sessions and hands all three to the builder, whose closure holds them until
 * release. For each recording the chunk loop asks for encoder frames range by range; each request
 * reads just the samples it needs, computes their features and runs the embed session. The
 * resulting probabilities are then cut into turns.
 */
import fs from 'node:fs'
import path from 'node:path'
import type { DiarSegment } from '../records.ts'
import type { Wav } from '../wav.ts'
import { HIDDEN_SIZE, SUBSAMPLING } from './cacheConfig.ts'
import { runChunkLoop } from './chunkLoop.ts'
import { createMelBank, HOP, logMel, N_MELS, numMelFrames, SAMPLE_RATE } from './features.ts'
import { probsToSegments } from './segments.ts'
import { createSortformerSessions, type SortformerSessions } from './sessions.ts'

/** How many frames to either side a frame's values depend on. */
const REACH = 2

export interface SortformerDiarizer {
  /** Who speaks when in 16 kHz mono audio. One call at a time. */
  process(wav: Wav, onProgress?: (fraction: number) => void): Promise<DiarSegment[]>
  /**
   * Ends the use of the diarizer: later calls of `process` are rejected. It may be called again.
   */
  release(): Promise<void>
}

function buildSortformerDiarizer(
  sessions: SortformerSessions,
  melFilters: Float32Array,
  silence: Float32Array,
): SortformerDiarizer {
  // Checked here because the chunk loop hands this frame to its cache without looking at its size.
  if (silence.length !== HIDDEN_SIZE) {
    throw new Error(`silence embedding must hold ${HIDDEN_SIZE} floats, got ${silence.length}`)
  }
  const bank = createMelBank(melFilters)
  let isReleased = false

  return {
    async process({ sampleRate, length, read }, onProgress) {
      if (isReleased) throw new Error('Sortformer diarizer already released')
      if (sampleRate !== SAMPLE_RATE) {
        throw new Error(
          `Sortformer expects ${SAMPLE_RATE} Hz, got ${sampleRate} — resample audio first.`,
        )
      }

      // Features exist only for the chunk at hand; those of an hour would take 184 MB.
      const embed = (start: number, end: number) => {
        // Frames start * 8 up to end * 8 are wanted, plus the margin that their windows touch. For
        // encoder frames 340 to 720 the read begins at frame 2718, so the wanted rows are 2 to
        // 3042 of the piece, or 3040 rows. At the start of the recording there is no margin, and
        // the offset is 0.
        const first = Math.max(0, start * SUBSAMPLING - REACH)
        const samples = read(first * HOP, (end * SUBSAMPLING + REACH) * HOP)
        const features = logMel(
          samples,
          bank,
          start * SUBSAMPLING - first,
          end * SUBSAMPLING - first,
        )
        // The row count is taken from the result, because `logMel` cuts a range that goes past the
        // signal.
        return sessions.embed(features, features.length / N_MELS)
      }
      const numFrames = numMelFrames(length)
      const deps = { embed, step: sessions.step, silence, onProgress }
      return probsToSegments(await runChunkLoop(numFrames, deps), numFrames)
    },

    release() {
      // Set before the sessions are let go, so that no new call can start on them meanwhile.
      isReleased = true
      return sessions.release()
    },
  }
}

async function readFloats(file: string): Promise<Float32Array> {
  const bytes = await fs.promises.readFile(file)
  if (bytes.length % 4 !== 0) {
    throw new Error(`${path.basename(file)} must hold 32-bit floats, got ${bytes.length} bytes`)
  }
  // Reads each float as little-endian whatever the processor, and copies it, since a Float32Array
  // view would need an offset divisible by 4, which a Buffer does not promise.
  return Float32Array.from({ length: bytes.length / 4 }, (_, index) => bytes.readFloatLE(index * 4))
}

export async function createSortformerDiarizer(
  diarDir: string,
  { numThreads }: { numThreads?: number } = {},
): Promise<SortformerDiarizer> {
  // Both small files are read before the sessions open, so an unreadable one leaves nothing to
  // release.
  const melFilters = await readFloats(path.join(diarDir, 'mel_filters.bin'))
  const silence = await readFloats(path.join(diarDir, 'silence_embeds.bin'))
  const sessions = await createSortformerSessions(diarDir, numThreads)
  try {
    return buildSortformerDiarizer(sessions, melFilters, silence)
  } catch (error) {
    // The caller gets no diarizer to release when a size check fails, so the sessions must be
    // freed here.
    await sessions.release()
    throw error
  }
}
