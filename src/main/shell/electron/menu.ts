import { app, Menu, type MenuItemConstructorOptions } from 'electron'

type Role = MenuItemConstructorOptions['role']

const items = (...roles: (Role | false)[]) => roles.flatMap((role) => (role ? [{ role }] : []))

/** Electron's own menu reloads the page at a keystroke, and a running recording lives only there. */
export function installMenuWithoutReload(): void {
  const developerTools = !app.isPackaged && 'toggleDevTools'
  const view = items('resetZoom', 'zoomIn', 'zoomOut', 'togglefullscreen', developerTools)
  const menu = Menu.buildFromTemplate([
    ...items(process.platform === 'darwin' && 'appMenu', 'fileMenu', 'editMenu'),
    { label: 'View', submenu: view },
    { role: 'windowMenu' },
  ])
  Menu.setApplicationMenu(menu)
}
