import { spawn } from 'node:child_process'
import { once } from 'node:events'
import fs from 'node:fs'
import path from 'node:path'
import { openThroughLauncher } from '../macDev/developmentApp.ts'
import { type RunTool, runCommand, runTool, scratchFolder } from './commands.ts'
import { findElectron } from './findElectron.ts'
import { OUT_DIR, ROOT } from './project.ts'
import { isWorthTryingElectron } from './worthTryingElectron.ts'

const RESIGN_DEV = path.join(ROOT, 'scripts/macDev/resign-dev.ts')

/** An application that ends as soon as it could open a window. */
const PROBE = `const { app } = require('electron')
app.setPath('userData', __dirname)
app.whenReady().then(() => app.exit())`
const PROBE_MANIFEST = '{ "name": "kelo-probe", "version": "1.0.0", "main": "index.js" }'
const ELECTRON_FAULT =
  /FATAL.*sandbox.*|error while loading shared libraries.*|Missing X server.*|The platform failed.*/i

interface RunOptions {
  /** On a Mac, lets it record: as an application of its own, apart from this terminal. */
  detached?: boolean
}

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

/** On Linux, Electron dies at once where it gets no sandbox or screen, or lacks a library. */
export function electronFault(electron: string, run: RunTool): string | undefined {
  if (process.platform !== 'linux') return undefined
  using probe = scratchFolder('kelo-electron-')
  fs.writeFileSync(path.join(probe.path, 'package.json'), PROBE_MANIFEST)
  fs.writeFileSync(path.join(probe.path, 'index.js'), PROBE)
  const { stderr } = run(electron, [probe.path])
  return ELECTRON_FAULT.exec(stderr)?.[0]
}

/** Runs the built application in Electron where that can be had, else in the browser host. */
export async function runKelo(
  env: NodeJS.ProcessEnv,
  { detached = false }: RunOptions = {},
): Promise<number> {
  const isWorthTrying = await isWorthTryingElectron()
  let electron = isWorthTrying ? findElectron() : undefined
  const fault = electron
    ? electronFault(electron, runTool)
    : isWorthTrying && 'it could not be fetched'
  if (fault) {
    console.warn(`Kelo: Electron cannot start here: ${fault}`)
    electron = undefined
  }
  console.log(`Kelo: starting in ${electron ? 'Electron' : 'the browser host'}`)
  if (!electron) return runInBrowserHost(env)

  const args = process.argv.slice(2)
  if (process.platform === 'darwin') {
    runCommand(process.execPath, [RESIGN_DEV])
    if (detached) {
      openThroughLauncher({ executable: electron, root: ROOT, env, args }, runTool, console.log)
      return 0
    }
  }
  return supervise(electron, [ROOT, ...args], env)
}
