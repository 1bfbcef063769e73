/** The model hub and a web-font service. An installed copy must never turn to either. */
const FOREIGN_HOSTS = ['huggingface.co', 'fonts.googleapis.com', 'fonts.gstatic.com']

const CODE_FILE = /\.(c?js|css|html)$/

/** A folder or a file, as the archive's header describes it. */
interface ArchiveEntry {
  files?: Record<string, ArchiveEntry>
  size?: number
  /** From the end of the header. */
  offset?: string
  unpacked?: boolean
}

/** The text of our own scripts, style sheets and pages in an `app.asar`. */
export function readArchiveAppCode(archive: Buffer): string {
  const dataStart = 8 + archive.readUInt32LE(4)
  const header: ArchiveEntry = JSON.parse(
    archive.toString('utf8', 16, 16 + archive.readUInt32LE(12)),
  )
  const out = header.files?.out
  if (!out?.files?.main)
    throw new Error('the archive has no out/main: it is no build of the bundler')

  function codeOf([name, { files, offset, size = 0, unpacked }]: [string, ArchiveEntry]): string {
    if (files) return Object.entries(files).map(codeOf).join('')
    if (unpacked || offset === undefined || !CODE_FILE.test(name)) return ''
    const start = dataStart + Number(offset)
    return `${archive.toString('utf8', start, start + size)}\n`
  }
  return codeOf(['out', out])
}

/** Why this code must not be published, if there is a reason. */
export function checkBakedModelsBase(appCode: string, expectedBase: string): string | undefined {
  if (!appCode.includes(JSON.stringify(expectedBase))) {
    return `the model base ${expectedBase} is not baked into the main bundle`
  }
  const host = FOREIGN_HOSTS.find((name) => appCode.includes(name))
  return host && `the app bundle references a foreign host: ${host}`
}
