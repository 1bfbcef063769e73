import fs from 'node:fs'
import path from 'node:path'
import type { Letter } from './letter/composeDraft.ts'
import type { Parcel } from './parcel.ts'
import type { FileDelivery } from './transcript/fileDelivery.ts'

/** Hands a parcel over, and answers the step that failed, if one did. */
export type Deliver = (parcel: Parcel) => Promise<'file_write_failed' | 'open_failed' | undefined>

/** The error is dropped unread: it names the file, and so the title, or repeats the addresses. */
const fails = (step: Promise<void>) =>
  step.then(
    () => false,
    () => true,
  )

interface DesktopDeliveryDeps {
  files: FileDelivery
  copyLetter(letter: Letter): Promise<void>
  openUrl(url: string): Promise<void>
}

/** The mail client opens last, when all that goes into the letter is at hand. */
export function deliverToDesktop({ files, copyLetter, openUrl }: DesktopDeliveryDeps): Deliver {
  return async ({ letter, link, file }) => {
    if (file && (await fails(files.saveTranscript(file.name, file.content)))) {
      return 'file_write_failed'
    }
    await copyLetter(letter)
    return link && (await fails(openUrl(link.url))) ? 'open_failed' : undefined
  }
}

/** A dry run, for developers: nothing reaches Downloads, the clipboard or a mail client. */
export function deliverToFolder(folder: string, files: FileDelivery): Deliver {
  const write = (name: string, text: string) => fs.promises.writeFile(path.join(folder, name), text)

  async function writeAll({ letter, link, file }: Parcel): Promise<void> {
    await fs.promises.mkdir(folder, { recursive: true })
    await write('body.html', letter.html)
    await write('body.txt', letter.text)
    if (link) await write('url.txt', link.url)
    if (file) await files.saveTranscript('transcript.txt', file.content)
  }

  return async (parcel) => ((await fails(writeAll(parcel))) ? 'file_write_failed' : undefined)
}

/** Never in a packaged build, where it would divert the user's letters. */
export function resolveDryRunDir(value: string | undefined, isPackaged: boolean) {
  return !isPackaged && value && path.isAbsolute(value) ? value : undefined
}
