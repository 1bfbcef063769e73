/** The web demo counts as a Mac, whose paths never ask for a screen source. */
export function hostPlatform(): string {
  return window.keloCapture?.platform ?? 'darwin'
}

export function isWindows(): boolean {
  return hostPlatform() === 'win32'
}

/** Only the caption differs: both modifiers work everywhere. */
export function searchHotkeyLabel(): string {
  return isWindows() ? 'Ctrl+K' : '⌘K'
}
