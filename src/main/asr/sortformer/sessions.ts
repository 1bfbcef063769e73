import os from 'node:os'
import path from 'node:path'
import type { InferenceSession, Tensor } from 'onnxruntime-node'
import { diarThreadsFor } from '../threadBudget.ts'
import { HIDDEN_SIZE } from './cacheConfig.ts'
import { N_MELS } from './features.ts'

/** The two graphs of the model, as functions over plain arrays. */
export interface SortformerSessions {
  embed(features: Float32Array, numFrames: number): Promise<Float32Array>
  step(embeds: Float32Array, numFrames: number): Promise<Float32Array>
  release(): Promise<void>
}

function defaultDiarThreads(): number {
  return diarThreadsFor(os.availableParallelism())
}

/** Copies the output, so that no memory of the runtime outlives the run. */
async function run(
  session: InferenceSession,
  inputs: Record<string, Tensor>,
  outputName: string,
): Promise<Float32Array> {
  const output = (await session.run(inputs))[outputName]
  if (!output) throw new Error(`Sortformer model returned no "${outputName}" output`)
  // Both graphs return float32; the runtime's types cannot know that.
  const values = new Float32Array(output.data as Float32Array)
  output.dispose()
  return values
}

export async function createSortformerSessions(
  diarDir: string,
  numThreads = defaultDiarThreads(),
): Promise<SortformerSessions> {
  const { InferenceSession, Tensor } = await import('onnxruntime-node')
  const open = (file: string) =>
    InferenceSession.create(path.join(diarDir, file), {
      intraOpNumThreads: numThreads,
      graphOptimizationLevel: 'all',
    })
  const frames = (values: Float32Array, count: number, width: number) =>
    new Tensor('float32', values, [1, count, width])

  const embedSession = await open('embed.onnx')
  const stepSession = await open('step_int8.onnx').catch(async (error: unknown) => {
    await embedSession.release()
    throw error
  })
  let released: Promise<unknown> | undefined

  return {
    embed: (features, count) =>
      run(embedSession, { features: frames(features, count, N_MELS) }, 'embeds'),
    step: (embeds, count) =>
      run(stepSession, { embeds: frames(embeds, count, HIDDEN_SIZE) }, 'logits'),
    async release() {
      released ??= Promise.all([embedSession.release(), stepSession.release()])
      await released
    },
  }
}
