/** Puts a text on the clipboard and tells whether it got there. A failure is logged. */
export async function copyText(text: string): Promise<boolean> {
  try {
    if (!window.keloClipboard) await navigator.clipboard.writeText(text)
    else if (!(await window.keloClipboard.writeText(text))) throw new Error('the write was refused')
    return true
  } catch (error) {
    console.error('Kelo: clipboard write failed', error)
    return false
  }
}
