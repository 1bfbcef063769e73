// Loaded into the main process ahead of Kelo, which has no tray on Linux. Until it is ready, Kelo
// takes the machine for a Mac, and the menu that its tray shows stays within a test's reach.

const { app, systemPreferences, Tray } = require('electron')

// Else Kelo would take this file for the application's folder, and that folder for a file to import.
process.argv = process.argv.filter((arg) => arg !== __filename)

const linux = Object.getOwnPropertyDescriptor(process, 'platform') ?? {}
Object.defineProperty(process, 'platform', {
  configurable: true,
  get() {
    const caller = new Error().stack?.split('\n')[2]
    return caller?.includes('/out/main/') ? 'darwin' : linux.value
  },
})
app.once('ready', () => Object.defineProperty(process, 'platform', linux))

Object.assign(systemPreferences, {
  getMediaAccessStatus: () => 'granted',
  askForMediaAccess: async () => true,
})

const { setContextMenu } = Tray.prototype
Tray.prototype.setContextMenu = function (menu) {
  Object.assign(globalThis, { trayMenu: menu })
  setContextMenu.call(this, menu)
}
