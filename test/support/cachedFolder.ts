import { createHash } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'

const CACHE = path.join(import.meta.dirname, '../../node_modules/.cache/kelo')

/**
 * A folder that `fill` writes once for all test processes, and anew when one of the `sources`
 * changes. Read it; to change it, take a copy.
 */
export function cachedFolder(
  name: string,
  sources: string[],
  fill: (folder: string) => void,
): string {
  const hash = createHash('sha256')
  for (const source of sources) hash.update(fs.readFileSync(source))
  const folder = path.join(CACHE, `${name}-${hash.digest('hex').slice(0, 16)}`)
  if (fs.existsSync(folder)) return folder

  fs.mkdirSync(CACHE, { recursive: true })
  const draft = fs.mkdtempSync(`${folder}-`)
  try {
    fill(draft)
    fs.renameSync(draft, folder)
  } catch (error) {
    fs.rmSync(draft, { recursive: true, force: true })
    // Another process was quicker, and its folder is as good.
    if (!fs.existsSync(folder)) throw error
  }
  return folder
}
