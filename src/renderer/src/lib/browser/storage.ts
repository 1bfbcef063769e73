// Local storage can be switched off or full. Then a read finds nothing, and a choice that was
// not written lasts until the page closes.

type StorageKey = `kelo.${string}`

export function readStored(key: StorageKey): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

export function writeStored(key: StorageKey, value: string): void {
  try {
    localStorage.setItem(key, value)
  } catch {}
}

export function removeStored(key: StorageKey): void {
  try {
    localStorage.removeItem(key)
  } catch {}
}
