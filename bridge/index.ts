// The bridge under Electron. It runs sandboxed, before the page and in a context of its own.

import { contextBridge, ipcRenderer, webUtils } from 'electron'
import { createBridgeObjects } from './objects.ts'

const objects = createBridgeObjects({
  platform: process.platform,
  launchArguments: process.argv,
  request: (channel, payload) => ipcRenderer.invoke(channel, payload),
  send: (channel, payload) => ipcRenderer.send(channel, payload),
  onPush: (channel, listener) => ipcRenderer.on(channel, (_, payload) => listener(payload)),
  pathForFile: (file) => webUtils.getPathForFile(file),
})

for (const [name, members] of Object.entries(objects))
  contextBridge.exposeInMainWorld(name, members)
