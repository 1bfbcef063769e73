// What the browser host and its half of the bridge say to each other.

export const HOST_PATHS = {
  bridge: '/.host/bridge.js',
  socket: '/.host/socket',
  audio: '/.host/audio/',
  parcel: '/.host/parcel/',
  upload: '/.host/upload/',
  download: '/.host/download/',
} as const

/** How a request fails once the host has ended. */
export const HOST_GONE = 'Kelo: the main process is no longer running'
/** The event that the window gets at that moment. */
export const HOST_GONE_EVENT = 'kelo-host-gone'

/** What the host tells the page before the bridge runs, as the global `keloHost`. */
export interface HostInfo {
  platform: string
  launchArguments: string[]
  /** Stands for `kelo-audio://meeting/`. */
  meetingAudioBase: string
  /** A file uploaded as `<id>/<name>` lands at that path below this folder. */
  uploads: { folder: string; separator: string }
}

/** What only a page can do for a person: each member is one kind of prompt. */
export interface PagePrompts {
  /** Gives the path of the uploaded file, or null when the user cancels. */
  pickFile(extensions: string[]): Promise<string | null>
  download(url: string): Promise<void>
  confirm(text: string): Promise<boolean>
  copy(content: { text: string; html?: string }): Promise<void>
  /** Calls one of the page's global functions, if it has one of that name. */
  call(target: { name: string; argument: object }): Promise<unknown>
  /** Raises the events of a closing window, and answers after the requests that they cause. */
  unload(): Promise<void>
}

export type Outcome = { value: unknown } | { error: string }

export type PageMessage =
  | { kind: 'request'; id: number; channel: string; payload: unknown }
  | { kind: 'send'; channel: string; payload: unknown }
  | { kind: 'answer'; id: number; outcome: Outcome }
  | { kind: 'loaded' }
  /** Stands for a large message that has been sent ahead over HTTP. */
  | { kind: 'parcel'; name: string }

export type HostMessage =
  | { kind: 'answer'; id: number; outcome: Outcome }
  | { kind: 'push'; channel: string; payload: unknown }
  | { kind: 'prompt'; id: number; name: keyof PagePrompts; argument: unknown }

/** The calls that one side has made and the other has not answered yet. */
export function createPendingCalls() {
  const pending = new Map<number, PromiseWithResolvers<unknown>>()
  let lastId = 0

  function settle(id: number, outcome: Outcome): void {
    const call = pending.get(id)
    pending.delete(id)
    if ('error' in outcome) call?.reject(new Error(outcome.error))
    else call?.resolve(outcome.value)
  }

  return {
    settle,
    async start(send: (id: number) => void): Promise<unknown> {
      lastId += 1
      const id = lastId
      send(id)
      const call = Promise.withResolvers<unknown>()
      pending.set(id, call)
      return call.promise
    },
    failAll(error: string): void {
      for (const id of [...pending.keys()]) settle(id, { error })
    },
  }
}
