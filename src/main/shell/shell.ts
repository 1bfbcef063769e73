/** The operating system's encrypted store. It keeps the key; callers keep the bytes. */
export interface Secrets {
  isAvailable(): boolean
  /** Throws when the store is unavailable. */
  encrypt(text: string): Uint8Array
  /** Throws when the store is unavailable or the bytes are not its own. */
  decrypt(bytes: Uint8Array): string
}

export type WorkerEntry = 'asrWorker' | 'diarWorker'

export interface WorkerProcess {
  post(message: unknown): void
  onMessage(listener: (message: unknown) => void): void
  /** Called once, also when the process was killed or could not start. */
  onExit(listener: (code: number | null) => void): void
  kill(): void
}

export interface Workers {
  start(entry: WorkerEntry): WorkerProcess
}

export interface Sender {
  /** The origin that the sending frame was loaded from; null without a frame. */
  origin: string | null
}

/** The main process's end of the line to the page. Pushes go through the window. */
export interface Requests {
  /** Answers a request channel. Of a failure, only the message reaches the page. */
  handle(channel: string, handler: (sender: Sender, payload: unknown) => unknown): void
  /** Listens on a one-way channel. */
  listen(channel: string, listener: (sender: Sender, payload: unknown) => void): void
}

export interface Clipboard {
  writeText(text: string): Promise<void>
  /** Both forms in one write, so that the pasting program picks the one it understands. */
  writeRich(content: { html: string; text: string }): Promise<void>
}
