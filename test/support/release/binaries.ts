// The first bytes of executables, which is all that the release checks read.

import fs from 'node:fs'
import path from 'node:path'

export function machO(arch: string): Buffer {
  return Buffer.from(`cffaedfe${arch === 'arm64' ? '0c' : '07'}000001`, 'hex')
}

export function pe(arch: string): Buffer {
  const head = Buffer.alloc(512)
  head.write('MZ')
  head.writeUInt32LE(64, 0x3c)
  head.write('PE', 64)
  head.writeUInt16LE(arch === 'arm64' ? 0xaa64 : 0x8664, 68)
  return head
}

export type Files = Record<string, Buffer | string | undefined>

/** Writes each file under `root`, with its folders, and leaves out those without a content. */
export function writeFiles(root: string, files: Files): string {
  for (const [name, content] of Object.entries(files)) {
    if (content === undefined) continue
    fs.mkdirSync(path.dirname(path.join(root, name)), { recursive: true })
    fs.writeFileSync(path.join(root, name), content)
  }
  return root
}
