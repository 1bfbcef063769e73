import type { PagePrompts } from '../../src/shared/browserHost/protocol.ts'

/** The browser's own file chooser, download, confirmation and clipboard. */
export function createPrompts(pathForFile: (file: File) => string): PagePrompts {
  return {
    pickFile(extensions) {
      const input = document.createElement('input')
      input.type = 'file'
      input.accept = extensions.map((extension) => `.${extension}`).join()
      return new Promise((resolve) => {
        input.addEventListener('cancel', () => resolve(null))
        input.addEventListener('change', () => {
          const file = input.files?.[0]
          resolve(file ? pathForFile(file) : null)
        })
        input.showPicker()
      })
    },

    async download(url) {
      Object.assign(document.createElement('a'), { href: url, download: '' }).click()
    },

    confirm: async (text) => window.confirm(text),

    copy: async ({ text, html }) =>
      navigator.clipboard.write([
        new ClipboardItem({ 'text/plain': text, ...(html !== undefined && { 'text/html': html }) }),
      ]),

    call: async ({ name, argument }) => Reflect.get(window, name)?.(argument),

    async unload() {
      for (const type of ['beforeunload', 'pagehide']) window.dispatchEvent(new Event(type))
      await new Promise((resolve) => setTimeout(resolve))
    },
  }
}
