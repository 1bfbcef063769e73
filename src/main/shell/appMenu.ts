/** What the application's menu says, by the roles that its items have in Electron. */
export type MenuTexts = Record<SubmenuTitle | MenuRole, string>

export type SubmenuTitle = 'file' | 'edit' | 'view' | 'window' | 'speech'

export type MenuRole =
  | ('about' | 'services' | 'hide' | 'hideOthers' | 'unhide' | 'quit' | 'close')
  | ('undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'pasteAndMatchStyle' | 'delete' | 'selectAll')
  | ('startSpeaking' | 'stopSpeaking')
  | ('resetZoom' | 'zoomIn' | 'zoomOut' | 'togglefullscreen')
  | ('minimize' | 'zoom' | 'front')

/** The menu of the application, and the one of a text under the mouse. */
export interface AppMenu {
  /** Must be called before the first window opens, and again with every change of language. */
  show(texts: MenuTexts): void
}
