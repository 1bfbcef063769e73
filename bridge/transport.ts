/** The page's end of the line to the main process, as a host provides it. */
export interface BridgeTransport {
  platform: string
  /** The launch arguments of the page's process. */
  launchArguments: readonly string[]
  request(channel: string, payload?: unknown): Promise<unknown>
  send(channel: string, payload: unknown): void
  /** Listens to a push channel for the life of the page. */
  onPush(channel: string, listener: (payload: unknown) => void): void
  pathForFile(file: File): string
}
