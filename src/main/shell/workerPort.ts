/** A worker's line to the main process. */
export interface WorkerPort {
  post(message: unknown): void
  onMessage(listener: (message: unknown) => void): void
}

interface UtilityProcessPort {
  postMessage(message: unknown): void
  on(event: 'message', listener: (event: { data: unknown }) => void): unknown
}

/** Connects the calling worker to its parent, whichever host started it. */
export function connectToParent(): WorkerPort {
  // Electron adds this to a utility process; a child of plain Node has none.
  const { parentPort } = process as { parentPort?: UtilityProcessPort }
  if (parentPort) {
    return {
      post: (message) => parentPort.postMessage(message),
      onMessage: (listener) => parentPort.on('message', ({ data }) => listener(data)),
    }
  }

  // Electron ends its utility processes with the application; Node leaves orphans running. An
  // orderly exit can wait for ever on a background thread, and nobody is left to end it then.
  process.on('disconnect', () => process.kill(process.pid, 'SIGKILL'))
  return {
    post: (message) => process.send?.(message),
    onMessage: (listener) => process.on('message', listener),
  }
}
