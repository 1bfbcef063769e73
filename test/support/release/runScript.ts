import { spawn } from 'node:child_process'
import { once } from 'node:events'
import path from 'node:path'
import { text } from 'node:stream/consumers'
import { ROOT } from '../../../scripts/lib/project.ts'

/** Runs a file of `scripts/` as its own process, with no environment but the PATH and `env`. */
export async function runScript(
  [script = '', ...args]: string[],
  env: NodeJS.ProcessEnv = {},
  root = ROOT,
) {
  const child = spawn(process.execPath, [path.join(root, 'scripts', `${script}.ts`), ...args], {
    cwd: root,
    env: { PATH: process.env.PATH, ...env },
  })
  const [stdout, stderr, [status]] = await Promise.all([
    text(child.stdout),
    text(child.stderr),
    once(child, 'exit'),
  ])
  return { status: Number(status), stdout, stderr }
}
