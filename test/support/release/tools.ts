import path from 'node:path'
import type { RunTool, ToolResult } from '../../../scripts/lib/commands.ts'

/** By the beginning of a command line. What is not listed succeeds in silence. */
export type ToolAnswers = Record<
  string,
  Partial<ToolResult> | ((args: string[]) => Partial<ToolResult>)
>

/** Stands in for the tools that only a Mac has, and keeps the command lines that were run. */
export function scriptedTools(answers: ToolAnswers = {}) {
  const calls: string[] = []
  const run: RunTool = (program, args) => {
    const line = [path.basename(program), ...args].join(' ')
    calls.push(line)
    const answer = Object.entries(answers).find(([start]) => line.startsWith(start))?.[1]
    return {
      status: 0,
      stdout: '',
      stderr: '',
      ...(typeof answer === 'function' ? answer(args) : answer),
    }
  }
  return { run, calls }
}

export function recordedLog() {
  const lines: string[] = []
  const record = (line: string) => void lines.push(line)
  return { say: record, warn: record, lines }
}
