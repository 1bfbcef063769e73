import fs from 'node:fs/promises'
import path from 'node:path'
import { z } from 'zod'
import { EMBEDDING_MODEL_ID, ONNX_FILE } from '../layout.ts'

const MAX_TOKENS = 512
/** More than any token covers. Cutting the text first spares tokenising a whole meeting. */
const MAX_CHARS_PER_TOKEN = 32

const tokenizerSchema = z.looseObject({})
const tokenizerConfigSchema = z.looseObject({ model_max_length: z.number().default(MAX_TOKENS) })

/** Turns one text into a vector of unit length. */
export type Embedder = (text: string) => Promise<Float32Array>

/** Loads the model under a models root. Neither library is loaded earlier, and neither fetches. */
export async function loadPipeline(root: string): Promise<Embedder> {
  const { Tokenizer } = await import('@huggingface/tokenizers')
  const { InferenceSession, Tensor } = await import('onnxruntime-node')

  const dir = path.join(root, EMBEDDING_MODEL_ID)
  const readJson = async (name: string): Promise<unknown> =>
    JSON.parse(await fs.readFile(path.join(dir, name), 'utf8'))
  const config = tokenizerConfigSchema.parse(await readJson('tokenizer_config.json'))
  const tokenizer = new Tokenizer(tokenizerSchema.parse(await readJson('tokenizer.json')), config)
  const session = await InferenceSession.create(path.join(dir, ONNX_FILE))
  const maxTokens = Math.min(MAX_TOKENS, config.model_max_length)

  const row = (values: number[]) =>
    new Tensor('int64', BigInt64Array.from(values, BigInt), [1, values.length])

  return async (text) => {
    const ids = cutTokens(
      tokenizer.encode(text.slice(0, maxTokens * MAX_CHARS_PER_TOKEN)).ids,
      maxTokens,
    )
    // The runtime passes over an input that the graph does not declare.
    const outputs = await session.run({
      input_ids: row(ids),
      attention_mask: row(ids.map(() => 1)),
      token_type_ids: row(ids.map(() => 0)),
    })
    const tokenVectors = outputs.last_hidden_state?.data
    if (!(tokenVectors instanceof Float32Array)) {
      throw new Error('embedText: the model gave no token vectors')
    }
    return meanDirection(tokenVectors, ids.length)
  }
}

/** Keeps the closing special token, which the model expects at the end of every input. */
function cutTokens(ids: number[], limit: number): number[] {
  return ids.length <= limit ? ids : [...ids.slice(0, limit - 1), ...ids.slice(-1)]
}

/** The mean of the token vectors at unit length, which is their sum at unit length. */
function meanDirection(tokenVectors: Float32Array, tokens: number): Float32Array {
  const sum = new Float32Array(tokenVectors.length / tokens)
  tokenVectors.forEach((value, index) => {
    const dimension = index % sum.length
    sum[dimension] = (sum[dimension] ?? 0) + value
  })
  const length = Math.hypot(...sum)
  return sum.map((value) => value / length)
}
