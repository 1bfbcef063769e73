import fs from 'node:fs'
import { z } from 'zod'
import { errorCode } from '../../shared/errors.ts'
import { MODEL_LAYOUT, type ModelName, perModel } from './layout.ts'
import builtIn from './pins.json' with { type: 'json' }

/** The name of the pins file that lies beside the models in a folder of ready models. */
export const PINS_FILE_NAME = 'pins.json'

/** A commit id; a branch name would let a new commit change what is fetched. */
export const REVISION_PATTERN = /^[0-9a-f]{40}$/

const filePinSchema = z.object({
  bytes: z.int().positive(),
  sha256: z
    .string()
    .regex(/^[0-9a-f]{64}$/)
    .nullable(),
})

function modelPinSchema(name: ModelName) {
  return z.object({
    revision: z.string().regex(REVISION_PATTERN).nullable(),
    files: z.record(z.enum(MODEL_LAYOUT[name].files), filePinSchema),
  })
}

const pinsSchema = z.object(perModel(modelPinSchema))

/** Each model's revision and each file's size and digest. What nobody has seen yet is null. */
export type ModelPins = z.infer<typeof pinsSchema>

export function parsePins(value: unknown): ModelPins {
  return pinsSchema.parse(value)
}

export function builtInPins(): ModelPins {
  return parsePins(builtIn)
}

/**
 * Null when there is no such file. A damaged one throws: judged by other pins, the models beside
 * it would be deleted as forgeries.
 */
export function readPinsFile(file: string): ModelPins | null {
  try {
    return parsePins(JSON.parse(fs.readFileSync(file, 'utf8')))
  } catch (error) {
    if (['ENOENT', 'ENOTDIR'].includes(errorCode(error) ?? '')) return null
    throw new Error(`${file} cannot be read. Delete it and start again`, { cause: error })
  }
}
