import { spawn } from 'node:child_process'
import { once } from 'node:events'
import path from 'node:path'
import { runCommand } from './commands.ts'
import { findElectron } from './findElectron.ts'
import { OUT_DIR, ROOT } from './project.ts'
import { isWorthTryingElectron } from './worthTryingElectron.ts'

const RESIGN_DEV = path.join(ROOT, 'scripts/macDev/resign-dev.ts')

/** Runs a program to its end, passing signals on so that it can stop cleanly. Gives its exit code. */
async function supervise(program: string, args: string[], env: NodeJS.ProcessEnv): Promise<number> {
  const child = spawn(program, args, { stdio: 'inherit', env: { ...process.env, ...env } })
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => child.kill(signal))
  const [exitCode] = await once(child, 'exit')
  return exitCode ?? 1
}

export function runInBrowserHost(env: NodeJS.ProcessEnv): Promise<number> {
  const entry = path.join(OUT_DIR, 'browser-main', 'index.js')
  return supervise(process.execPath, [entry, ...process.argv.slice(2)], env)
}

/** Runs the built application in Electron where that can be had, else in the browser host. */
export async function runKelo(env: NodeJS.ProcessEnv): Promise<number> {
  const electron = (await isWorthTryingElectron()) ? findElectron() : undefined
  console.log(`Kelo: starting in ${electron ? 'Electron' : 'the browser host'}`)
  if (electron && process.platform === 'darwin') runCommand(process.execPath, [RESIGN_DEV])
  return electron
    ? supervise(electron, [ROOT, ...process.argv.slice(2)], env)
    : runInBrowserHost(env)
}
