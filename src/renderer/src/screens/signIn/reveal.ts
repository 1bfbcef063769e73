/** In a small window an error may appear above or below the part of the form that shows. */
export function reveal(error: HTMLElement | null): void {
  error?.scrollIntoView({ block: 'nearest' })
}

/** For an error inside the block of its field, which is what has to be seen. */
export function revealField(error: HTMLElement | null): void {
  reveal(error?.parentElement ?? null)
}
