// Kelo under plain Node, with its window in the user's browser.

import path from 'node:path'
import { startKelo } from './app/startKelo.ts'
import { BUILD_SETTINGS } from './buildSettings.ts'
import { createBrowserShell } from './shell/browser/browserShell.ts'
import { createPersonalDesktop, openWithSystem } from './shell/browser/personalDesktop.ts'
import { systemKeyring } from './shell/browser/secretsKey.ts'

const { shell, quit } = createBrowserShell({
  outDir: path.dirname(import.meta.dirname),
  launch: { argv: process.argv.slice(1), workingDirectory: process.cwd() },
  desktop: createPersonalDesktop,
  keyring: systemKeyring,
  openPage(url) {
    console.log(`Kelo: open ${url}`)
    if (process.argv.includes('--no-window')) return
    openWithSystem(url).catch(() => console.warn('Kelo: no browser could be started'))
  },
  exit: (exitCode) => process.exit(exitCode),
})

// A signal cannot wait for an answer. If the quit would discard a recording, the process ends
// without its clean-up, and the audio stays in the profile's temporary folder.
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => quit() || process.exit(0))

await startKelo(shell, process.env, BUILD_SETTINGS)
