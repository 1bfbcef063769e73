import { type SpawnSyncOptions, spawnSync } from 'node:child_process'
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { ROOT } from './project.ts'

const MAX_OUTPUT_BYTES = 64 * 1024 * 1024

export interface ToolResult {
  /** 1 for a tool that could not start or was ended by a signal. */
  status: number
  stdout: string
  stderr: string
}

export type RunTool = (program: string, args: string[]) => ToolResult

/** Runs a tool whose answer is to be judged. */
export const runTool: RunTool = (program, args) => {
  const { status, stdout, stderr, error } = spawnSync(program, args, {
    stdio: ['ignore', 'pipe', 'pipe'],
    encoding: 'utf8',
    maxBuffer: MAX_OUTPUT_BYTES,
  })
  return { status: status ?? 1, stdout: stdout ?? '', stderr: stderr || (error?.message ?? '') }
}

export function outputOf({ stdout, stderr }: ToolResult): string {
  return [stdout, stderr].filter(Boolean).join('\n').trim()
}

/** Runs a command on the console, with `env` added to our own, and throws unless it succeeds. */
export function runCommand(
  program: string,
  args: string[],
  { env, ...options }: Pick<SpawnSyncOptions, 'cwd' | 'env' | 'shell'> = {},
): void {
  const { status, signal, error } = spawnSync(program, args, {
    cwd: ROOT,
    stdio: 'inherit',
    env: { ...process.env, ...env },
    ...options,
  })
  if (error) throw error
  if (status !== 0)
    throw new Error(`${[program, ...args].join(' ')} ended with ${status ?? signal}`)
}

/** A scratch folder that goes, with its contents, when its `using` block ends. */
export function scratchFolder(prefix: string) {
  return fs.mkdtempDisposableSync(path.join(os.tmpdir(), prefix))
}
