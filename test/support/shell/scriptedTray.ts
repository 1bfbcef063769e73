import type { SystemTray, TrayImage, TrayMenuItem } from '../../../src/main/shell/systemTray.ts'
import { TRAY_IMAGES } from '../../../src/main/tray/trayImage.ts'
import { createListeners } from '../../../src/shared/listeners.ts'

/** The tray as the user sees it. */
export interface TrayView {
  /** Such as "white arch" or "black cassette". */
  image: string | undefined
  tooltip: string
  /** The labels from the top: a separator is "-", and an item that is greyed out is in brackets. */
  menu: string[]
  /** By their label. The selected choice begins with "• ". */
  submenus: Record<string, string[]>
  menusBuilt: number
}

const IMAGE_NAMES = new Map<TrayImage, string>(
  Object.entries(TRAY_IMAGES).flatMap(([colour, glyphs]) =>
    Object.entries(glyphs).map(([glyph, image]) => [image, `${colour} ${glyph}`] as const),
  ),
)

function lineOf(item: TrayMenuItem): string {
  if (item.kind === 'separator') return '-'
  if (item.kind === 'text') return `[${item.label}]`
  return item.kind === 'choice' && item.selected ? `• ${item.label}` : item.label
}

/** A menu bar whose user is the test. */
export function createScriptedTray() {
  const menuWanted = createListeners()
  const activated = createListeners()
  let shown: { image: TrayImage; tooltip: string; items: TrayMenuItem[] } | undefined
  let menusBuilt = 0

  const systemTray: SystemTray = {
    create(image) {
      const icon = { image, tooltip: '', items: [] as TrayMenuItem[] }
      shown = icon
      return {
        setImage: (next) => Object.assign(icon, { image: next }),
        setTooltip: (tooltip) => Object.assign(icon, { tooltip }),
        setMenu(items) {
          icon.items = items
          menusBuilt += 1
        },
        relabelFirstItem: (label) => Object.assign(icon.items[0] ?? {}, { label }),
        onMenuWanted: menuWanted.add,
        onActivated: activated.add,
      }
    },
  }

  const user = {
    /** Null when Kelo has no tray icon. */
    tray(): TrayView | null {
      if (!shown) return null
      const submenus = shown.items.filter((item) => item.kind === 'submenu')
      return {
        image: IMAGE_NAMES.get(shown.image),
        tooltip: shown.tooltip,
        menu: shown.items.map(lineOf),
        submenus: Object.fromEntries(
          submenus.map(({ label, items }) => [label, items.map(lineOf)]),
        ),
        menusBuilt,
      }
    },

    openTrayMenu: menuWanted.emit,
    /** The left click on Windows. */
    activateTray: activated.emit,

    /** Follows the labels down the menu. The beginning of a label is enough. */
    clickTrayItem(...labels: string[]): void {
      let items = shown?.items ?? []
      for (const label of labels) {
        const item = items.find((entry) => 'label' in entry && entry.label.startsWith(label))
        if (item?.kind === 'submenu') items = item.items
        else if (item && 'run' in item) return void item.run()
        else break
      }
      throw new Error(`the tray menu has no item ${labels.join(' > ')}`)
    },
  }

  return { systemTray, user }
}
