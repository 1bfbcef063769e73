import fs from 'node:fs'
import { errorMessage } from '../../src/shared/errors.ts'

/** Ends a step with this message alone: the input was wrong, not the script. */
export class Refusal extends Error {}

export interface Step {
  /** The arguments after the script's name. */
  args: string[]
  say(line: string): void
  /** The trimmed value; refuses when there is none. */
  requireEnv(name: string): string
  /** Passes values to the pipeline's later steps, when there is a pipeline. */
  handOn(values: Record<string, string>): void
}

/** Runs a script of the release pipeline, whose every line stands behind its name. */
export async function runStep(name: string, work: (step: Step) => unknown): Promise<void> {
  try {
    await work({
      args: process.argv.slice(2),
      say: (line) => console.log(`[${name}] ${line}`),
      requireEnv(variable) {
        const value = process.env[variable]?.trim()
        if (!value) throw new Refusal(`missing required env var: ${variable}`)
        return value
      },
      handOn(values) {
        const lines = Object.entries(values).map(([key, value]) => `${key}=${value}\n`)
        if (process.env.GITHUB_OUTPUT) fs.appendFileSync(process.env.GITHUB_OUTPUT, lines.join(''))
      },
    })
  } catch (error) {
    console.error(`[${name}] ${error instanceof Refusal ? '' : 'failed: '}${errorMessage(error)}`)
    process.exitCode = 1
  }
}
