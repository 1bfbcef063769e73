// Downloads one file, hashes it again as the sweep does, and prints the peak memory in megabytes.
// Arguments: the URL, the destination, and the speed of the disk in megabytes a second.

import fs from 'node:fs/promises'
import { setTimeout as delay } from 'node:timers/promises'
import { downloadFile } from '../../src/main/models/download/downloadFile.ts'
import { sha256File } from '../../src/main/models/verify.ts'

const [url = '', dest = '', diskSpeed] = process.argv.slice(2)

/** Makes every write wait until a disk of that speed would have taken it. */
function slowDownDisk(megabytesPerSecond: number): void {
  const open = fs.open
  fs.open = async (...args) => {
    const file = await open(...args)
    const write = file.writeFile.bind(file)
    let dueAt = performance.now()
    file.writeFile = async (chunk: Buffer) => {
      dueAt += chunk.length / (megabytesPerSecond * 1000)
      if (dueAt > performance.now()) await delay(dueAt - performance.now())
      await write(chunk)
    }
    return file
  }
}

slowDownDisk(Number(diskSpeed))
await downloadFile({ source: { base: new URL(url).origin }, url, dest, check() {} })
await sha256File(dest)
console.log(process.resourceUsage().maxRSS / 1000)
