import {
  app,
  BrowserWindow,
  Menu,
  type MenuItemConstructorOptions,
  type WebContents,
} from 'electron'
import type { AppMenu, MenuRole, MenuTexts, SubmenuTitle } from '../appMenu.ts'

const isMac = process.platform === 'darwin'
const SEPARATOR: MenuItemConstructorOptions = { type: 'separator' }

/**
 * Our editors keep a history of their own, of which Chromium's redo knows nothing. They take a step
 * from this event; any other field leaves it to Chromium.
 */
async function takeStep(webContents: WebContents, step: 'undo' | 'redo'): Promise<void> {
  const inputType = step === 'undo' ? 'historyUndo' : 'historyRedo'
  const event = `new InputEvent('beforeinput', ${JSON.stringify({ inputType, bubbles: true, cancelable: true })})`
  const isLeft = await webContents.executeJavaScript(
    `document.activeElement.dispatchEvent(${event})`,
  )
  if (isLeft) webContents[step]()
}

function menuItems(texts: MenuTexts) {
  const items = (...roles: MenuRole[]): MenuItemConstructorOptions[] =>
    roles.map((role) => ({ role, label: texts[role] }))

  const submenu = (title: SubmenuTitle, ...submenu: MenuItemConstructorOptions[]) => ({
    label: texts[title],
    submenu,
  })

  const historyStep = (step: 'undo' | 'redo', accelerator: string): MenuItemConstructorOptions => ({
    label: texts[step],
    accelerator,
    click(_, window) {
      if (window instanceof BrowserWindow) void takeStep(window.webContents, step)
    },
  })

  return { items, submenu, historyStep }
}

/** Electron's own menu reloads the page at a keystroke, and a running recording lives only there. */
function applicationMenu(texts: MenuTexts): MenuItemConstructorOptions[] {
  const { items, submenu, historyStep } = menuItems(texts)
  const appMenu = [
    ...items('about'),
    SEPARATOR,
    ...items('services'),
    SEPARATOR,
    ...items('hide', 'hideOthers', 'unhide'),
    SEPARATOR,
    ...items('quit'),
  ]
  return [
    ...(isMac ? [{ label: app.name, submenu: appMenu }] : []),
    submenu('file', ...items(isMac ? 'close' : 'quit')),
    submenu(
      'edit',
      historyStep('undo', 'CommandOrControl+Z'),
      historyStep('redo', process.platform === 'win32' ? 'Control+Y' : 'Shift+CommandOrControl+Z'),
      SEPARATOR,
      ...items('cut', 'copy', 'paste', 'pasteAndMatchStyle', 'delete', 'selectAll'),
      ...(isMac ? [SEPARATOR, submenu('speech', ...items('startSpeaking', 'stopSpeaking'))] : []),
    ),
    submenu(
      'view',
      ...items('resetZoom', 'zoomIn'),
      // The key with the plus, pressed without Shift.
      { role: 'zoomIn', accelerator: 'CommandOrControl+=', visible: false },
      ...items('zoomOut', 'togglefullscreen'),
      ...(app.isPackaged ? [] : [{ role: 'toggleDevTools' as const }]),
    ),
    {
      role: 'windowMenu',
      ...submenu('window', ...items('minimize', 'zoom', isMac ? 'front' : 'close')),
    },
  ]
}

export function createElectronMenu() {
  let texts: MenuTexts | undefined

  const menu: AppMenu = {
    show(next) {
      texts = next
      Menu.setApplicationMenu(Menu.buildFromTemplate(applicationMenu(next)))
    },
  }

  /** Electron shows nothing of its own at a right click. */
  function offerEditing(window: BrowserWindow): void {
    const { webContents } = window
    webContents.on('context-menu', async (_, params) => {
      const { editFlags, selectionText } = params
      // An editor may have moved from under the mouse as this very click gave it the focus. A button
      // that takes the focus from an editor leaves the caret there.
      const isEditable =
        params.isEditable ||
        (editFlags.canEditRichly &&
          (await webContents.executeJavaScript('document.activeElement.isContentEditable')))
      if (!texts || !(isEditable || selectionText.trim())) return
      const enabled = { cut: editFlags.canCut, copy: editFlags.canCopy, paste: editFlags.canPaste }
      const roles = isEditable ? (['cut', 'copy', 'paste'] as const) : (['copy'] as const)
      const { items } = menuItems(texts)
      const template = roles.map((role) => ({ ...items(role)[0], enabled: enabled[role] }))
      Menu.buildFromTemplate([...template, SEPARATOR, ...items('selectAll')]).popup({ window })
    })
  }

  return { menu, offerEditing }
}
