import { Menu, type MenuItemConstructorOptions, nativeImage, Tray } from 'electron'
import type { TrayIcon, TrayImage, TrayMenuItem } from '../systemTray.ts'

function toNativeImage({ normal, double }: TrayImage) {
  const image = nativeImage.createFromDataURL(normal)
  image.addRepresentation({ scaleFactor: 2, dataURL: double })
  image.setTemplateImage(true)
  return image
}

/** Electron takes a single "&" for the mark of a mnemonic. */
const literal = (label: string) => label.replaceAll('&', '&&')

function toNativeItem(item: TrayMenuItem): MenuItemConstructorOptions {
  if (item.kind === 'separator') return { type: 'separator' }
  const label = literal(item.label)
  switch (item.kind) {
    case 'text':
      return { label, enabled: false }
    case 'command':
      return { label, click: () => item.run() }
    case 'choice':
      return { label, type: 'radio', checked: item.selected, click: () => item.run() }
    case 'submenu':
      return { label, submenu: item.items.map(toNativeItem) }
  }
}

export function createElectronTray(image: TrayImage): TrayIcon {
  const tray = new Tray(toNativeImage(image))
  const isWindows = process.platform === 'win32'
  let menu: Menu | null = null
  /** Held here, because Electron would free a menu that is open but no longer the latest. */
  let open: Menu | null = null

  /** A Mac closes an open menu when any is installed. On Windows none is, or it could not be awaited. */
  function install(): void {
    if (!isWindows && !open) tray.setContextMenu(menu)
  }

  return {
    setImage: (next) => tray.setImage(toNativeImage(next)),
    setTooltip: (text) => tray.setToolTip(text),
    setMenu(items) {
      const next = Menu.buildFromTemplate(items.map(toNativeItem))
      next.on('menu-will-show', () => {
        open = next
      })
      next.on('menu-will-close', () => {
        open = null
        // The clicked item runs only after this event.
        setImmediate(install)
      })
      menu = next
      install()
    },
    relabelFirstItem(label) {
      const first = menu?.items[0]
      if (!first) return
      first.label = literal(label)
      // The native menu shows the new text only once it has been installed again.
      install()
    },
    onMenuWanted(refresh) {
      tray.on('right-click', async () => {
        await refresh()
        if (isWindows && menu) tray.popUpContextMenu(menu)
      })
      if (!isWindows) tray.on('click', () => void refresh())
    },
    onActivated(listener) {
      if (isWindows) tray.on('click', () => listener())
    },
  }
}
