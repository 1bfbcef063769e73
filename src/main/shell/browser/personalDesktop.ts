import { spawn } from 'node:child_process'
import { once } from 'node:events'
import os from 'node:os'
import path from 'node:path'
import type { PagePrompts } from '../../../shared/browserHost/protocol.ts'
import type { Desktop } from '../desktop.ts'
import { readMachineId } from '../machineId.ts'
import type { Transfers } from './transfers.ts'

const OPENERS: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
}

/** Hands an address or a folder to the system. No shell is involved, so nothing in it is run. */
export async function openWithSystem(target: string): Promise<void> {
  const [program = 'xdg-open', ...args] = OPENERS[process.platform] ?? []
  const child = spawn(program, [...args, target], { stdio: 'ignore', detached: true })
  child.unref()
  await once(child, 'spawn')
}

/** The desktop of a person who runs Kelo in their browser. */
export function createPersonalDesktop(page: {
  prompts: PagePrompts
  transfers: Transfers
}): Desktop {
  const { prompts, transfers } = page

  return {
    machine: {
      platform: process.platform,
      osVersion: os.release().replace(/[^\d.].*/, ''),
      arch: process.arch,
      preferredLanguages: () => [Intl.DateTimeFormat().resolvedOptions().locale],
      // Only a native window is painted ahead of its page.
      prefersDark: () => false,
      hasDarkTaskbar: () => false,
      onThemeChanged() {},
      id: readMachineId,
    },
    dialogs: {
      pickFile: ({ filters }) => prompts.pickFile(filters.flatMap(({ extensions }) => extensions)),
      // A browser never tells a page where a folder is.
      pickFolder: async () => null,
      async saveFile({ defaultPath }, write) {
        await prompts.download(await transfers.offer(defaultPath, write))
        return true
      },
      confirm: ({ message, detail }) => prompts.confirm(`${message}\n\n${detail}`),
      showError: (title, detail) => console.error(`${title}\n${detail}`),
    },
    notifications: { isSupported: () => false, show() {} },
    clipboard: { writeText: (text) => prompts.copy({ text }), writeRich: prompts.copy },
    opener: {
      openUrl: openWithSystem,
      openFolder: (folder) => openWithSystem(path.resolve(folder)),
      showInFolder(filePath) {
        openWithSystem(path.resolve(filePath, '..')).catch(() => {
          console.warn('Kelo: no file manager could be started')
        })
      },
    },
    loginItem: {
      isEnabled: () => false,
      setEnabled(enabled) {
        if (enabled) throw new Error('Kelo: the browser host cannot start at login')
      },
    },
    // The browser asks for the microphone itself when a recording starts.
    microphone: { status: () => 'granted', requestAccess: async () => true },
  }
}
