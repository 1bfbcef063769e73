/*
 * Turns command-line arguments into a lookup, a path into a list of files, and results into
 * tab-separated rows. `runProgram` wraps a tool's whole work: what the parser or a lookup throws
 * becomes one line on standard error and exit status 1.
 */
import fs from 'node:fs'
import path from 'node:path'
import { errorMessage } from '../../src/shared/errors.ts'

/** Reads `--key value` pairs. Where one value is asked for, the last one counts. */
export function parseOptions(args: string[]) {
  const values = new Map<string, string[]>()
  const all = (key: string) => values.get(key) ?? []
  for (let index = 0; index < args.length; index += 2) {
    const [key = '', value] = args.slice(index)
    if (!key.startsWith('--')) throw new Error(`Unexpected argument: ${key}`)
    // In `--wav --out`, the second key is not taken as the value of the first.
    if (value === undefined || value.startsWith('--')) throw new Error(`Missing value for ${key}`)
    values.set(key, [...all(key), value])
  }

  return {
    all,
    optional: (key: string) => all(key).at(-1),
    required(key: string): string {
      const value = all(key).at(-1)
      if (value === undefined) throw new Error(`${key} is required`)
      return value
    },
  }
}

export type Options = ReturnType<typeof parseOptions>

/** A file itself, or those entries of a folder that have the extension. */
export function filesAt(target: string, extension: string): string[] {
  if (!fs.statSync(target).isDirectory()) return [target]
  // The extension must be given in lower case, since only the name is lowered. Sorting keeps the
  // order of rows the same between runs.
  return fs
    .readdirSync(target)
    .filter((name) => name.toLowerCase().endsWith(extension))
    .sort()
    .map((name) => path.join(target, name))
}

export const printRow = (...cells: (string | number)[]) => console.log(cells.join('\t'))

export async function runProgram(name: string, work: (args: string[]) => unknown): Promise<void> {
  try {
    await work(process.argv.slice(2))
  } catch (error) {
    console.error(`${name}: ${errorMessage(error)}`)
    process.exitCode = 1
  }
}
