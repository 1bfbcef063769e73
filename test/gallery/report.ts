declare global {
  interface Window {
    galleryReports?: { name: string; value: unknown }[]
  }
}

/** Records what a control told its owner, for `gallery.reported(name)` in a test. */
export function report(name: string, value: unknown = null): void {
  window.galleryReports ??= []
  window.galleryReports.push({ name, value })
}
