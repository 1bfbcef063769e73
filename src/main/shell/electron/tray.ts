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
  let menu: Menu | null = null

  return {
    setImage: (next) => tray.setImage(toNativeImage(next)),
    setTooltip: (text) => tray.setToolTip(text),
    setMenu(items) {
      menu = Menu.buildFromTemplate(items.map(toNativeItem))
      tray.setContextMenu(menu)
    },
    relabelFirstItem(label) {
      const first = menu?.items[0]
      if (!first) return
      first.label = literal(label)
      // The native menu shows the new text only once it has been installed again.
      tray.setContextMenu(menu)
    },
    onClick(listener) {
      tray.on('click', () => listener())
      tray.on('right-click', () => listener())
    },
  }
}
