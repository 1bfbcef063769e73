// The bridge of the browser host. The host serves it as the page's first script.

import { HOST_PATHS, type HostInfo } from '../../src/shared/browserHost/protocol.ts'
import { createBridgeObjects } from '../objects.ts'
import { createPrompts } from './prompts.ts'
import { connectToHost } from './socket.ts'

declare const keloHost: HostInfo

const host = connectToHost(createPrompts(pathForFile))

/** Gives the path at once; a request that names it is sent after the file has arrived there. */
function pathForFile(file: File): string {
  const id = crypto.randomUUID()
  const address = `${HOST_PATHS.upload}${id}/${encodeURIComponent(file.name)}`
  host.holdUntil(fetch(address, { method: 'PUT', body: file }))
  return [keloHost.uploads.folder, id, file.name].join(keloHost.uploads.separator)
}

Object.assign(
  window,
  createBridgeObjects({
    platform: keloHost.platform,
    launchArguments: keloHost.launchArguments,
    request: host.request,
    send: (channel, payload) => host.post({ kind: 'send', channel, payload }),
    onPush: (wanted, listener) =>
      host.onPush((channel, payload) => channel === wanted && listener(payload)),
    pathForFile,
  }),
)

window.addEventListener('load', () => host.post({ kind: 'loaded' }))
