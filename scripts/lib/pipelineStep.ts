import fs from 'node:fs'
import { errorMessage } from '../../src/shared/errors.ts'

/** Ends a step with these lines alone: the input was wrong, not the script. */
export class Refusal extends Error {
  readonly lines: string[]

  constructor(...lines: string[]) {
    super(lines.join('\n'))
    this.lines = lines
  }
}

/** A refusal that is printed without the script's name. */
export class BareRefusal extends Error {}

export interface Step {
  /** The arguments after the script's name. */
  args: string[]
  say(line: string): void
  warn(line: string): void
  /** The trimmed value; refuses when there is none. */
  requireEnv(name: string): string
  /** Passes values to the pipeline's later steps, when there is a pipeline. */
  handOn(values: Record<string, string>): void
}

export type Log = Pick<Step, 'say' | 'warn'>

/** Runs a script of the release pipeline, whose every line stands behind its name. */
export async function runStep(
  name: string,
  work: (step: Step) => unknown,
  { beforeErrors = 'failed: ' } = {},
): Promise<void> {
  const warn = (line: string) => console.error(`[${name}] ${line}`)
  try {
    await work({
      args: process.argv.slice(2),
      say: (line) => console.log(`[${name}] ${line}`),
      warn,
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
    if (error instanceof BareRefusal) console.error(error.message)
    else if (error instanceof Refusal) error.lines.forEach(warn)
    else warn(`${beforeErrors}${errorMessage(error)}`)
    process.exitCode = 1
  }
}
