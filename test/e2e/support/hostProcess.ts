import { fork } from 'node:child_process'
import path from 'node:path'
import { ROOT } from '../../../scripts/lib/project.ts'
import { createPendingCalls, type Outcome } from '../../../src/shared/browserHost/protocol.ts'
import type { HostControls, Pose } from './posedHost.ts'

export interface HostCall {
  id: number
  name: keyof HostControls
  args: unknown[]
}
export type HostReport = { url: string } | { id: number; outcome: Outcome }

export type Remote<T> = {
  [Name in keyof T]: T[Name] extends (...args: infer Args) => infer Result
    ? (...args: Args) => Promise<Awaited<Result>>
    : never
}

const ENTRY = path.join(import.meta.dirname, 'hostEntry.ts')

/** Starts the main process. Nothing of the developer's own Kelo environment reaches it. */
export function startHostProcess(pose: Pose, env: NodeJS.ProcessEnv, cwd?: string) {
  const inherited = Object.entries(process.env).filter(([name]) => !name.startsWith('KELO_'))
  const child = fork(ENTRY, [JSON.stringify(pose)], {
    cwd,
    execArgv: [],
    serialization: 'advanced',
    silent: true,
    env: {
      ...Object.fromEntries(inherited),
      NODE_COMPILE_CACHE: path.join(ROOT, 'node_modules/.cache/node'),
      ...env,
    },
  })

  let output = ''
  for (const stream of [child.stdout, child.stderr]) {
    stream?.setEncoding('utf8').on('data', (text) => {
      output += text
    })
  }

  const calls = createPendingCalls()
  const address = Promise.withResolvers<string | null>()
  const exited = new Promise<number | null>((resolve) => child.once('close', resolve))
  child.on('message', (report: HostReport) => {
    if ('url' in report) address.resolve(report.url)
    else calls.settle(report.id, report.outcome)
  })
  void exited.then(() => {
    address.resolve(null)
    calls.failAll('the main process has ended')
  })

  const host = new Proxy({} as Remote<HostControls>, {
    get:
      (_, name) =>
      (...args: unknown[]) =>
        calls.start((id) => {
          if (!child.connected) throw new Error('the main process has ended')
          child.send({ id, name, args })
        }),
  })

  return {
    /** The desktop's side of the application: dialogs, the window, links, the quit. */
    host,
    pid: child.pid,
    /** Where the page can be opened; null when the process ended before it had a window. */
    address: address.promise,
    exited,
    /** Everything that the main process and its workers have logged. */
    log: () => output,
    async kill(): Promise<void> {
      child.kill('SIGKILL')
      await exited
    },
  }
}
