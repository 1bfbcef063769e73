import path from 'node:path'
import { utilityProcess } from 'electron'
import type { Workers } from '../shell.ts'

export function createElectronWorkers(mainCode: string): Workers {
  // The workers lie outside the archive, beside the native modules that they load.
  const folder = mainCode.replace(/\bapp\.asar(?=[\\/])/, 'app.asar.unpacked')

  return {
    start(entry) {
      const child = utilityProcess.fork(path.join(folder, `${entry}.js`), [], {
        serviceName: entry,
        stdio: 'inherit',
      })
      return {
        post: (message) => child.postMessage(message),
        onMessage: (listener) => child.on('message', listener),
        onExit: (listener) => child.once('exit', listener),
        kill() {
          // A process that has not spawned yet ignores the kill.
          if (!child.kill()) child.once('spawn', () => child.kill())
        },
      }
    },
  }
}
