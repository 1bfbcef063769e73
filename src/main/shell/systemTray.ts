/** Two PNG data URLs. macOS takes only their shape, and tints it to suit the menu bar. */
export interface TrayImage {
  normal: string
  /** For displays with a scale factor of 2. */
  double: string
}

/** A label is shown exactly as it is given. */
export type TrayMenuItem =
  | { kind: 'separator' }
  /** Greyed out; it can only be read. */
  | { kind: 'text'; label: string }
  | { kind: 'command'; label: string; run(): void }
  | { kind: 'choice'; label: string; selected: boolean; run(): void }
  | { kind: 'submenu'; label: string; items: TrayMenuItem[] }

export interface TrayIcon {
  setImage(image: TrayImage): void
  setTooltip(text: string): void
  setMenu(items: TrayMenuItem[]): void
  /** Keeps the menu itself, so that nothing is taken from under a user who has it open. */
  relabelFirstItem(label: string): void
  /**
   * The user asks for the menu. Windows shows it once `refresh` has resolved; a Mac opens the menu
   * that it has at once, and shows the refreshed one the next time.
   */
  onMenuWanted(refresh: () => Promise<void>): void
  /** A click that asks for the application itself, which only Windows tells from the above. */
  onActivated(listener: () => void): void
}

/** The menu bar on macOS, the notification area on Windows. */
export interface SystemTray {
  create(image: TrayImage): TrayIcon
}
