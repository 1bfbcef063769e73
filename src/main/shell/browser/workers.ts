import { fork, type Serializable } from 'node:child_process'
import type { WorkerEntry, Workers } from '../shell.ts'

/** Workers as child processes of plain Node. */
export function createNodeWorkers(scriptOf: (entry: WorkerEntry) => string): Workers {
  return {
    start(entry) {
      // "advanced" is the structured clone that Electron's ports use too.
      const child = fork(scriptOf(entry), { serialization: 'advanced', execArgv: [] })
      const exited = new Promise<number | null>((resolve) => {
        child.once('close', resolve)
        child.on('error', () => resolve(null))
      })
      // A worker inside a native call would not notice for minutes that its parent has gone.
      const kill = () => child.kill('SIGKILL')
      process.once('exit', kill)
      void exited.then(() => process.off('exit', kill))

      return {
        // A message to a process that has just died is lost; its exit reports that.
        post: (message) => child.send(message as Serializable, () => {}),
        onMessage: (listener) => child.on('message', listener),
        onExit: (listener) => void exited.then(listener),
        kill,
      }
    },
  }
}
