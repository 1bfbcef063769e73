/** In a small window an error may appear above or below the part of the form that shows. */
export function reveal(error: HTMLElement | null): void {
  error?.scrollIntoView({ block: 'nearest' })
}
