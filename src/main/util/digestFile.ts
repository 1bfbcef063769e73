import { createHash } from 'node:crypto'
import fs from 'node:fs'

/** Streams the file, so that its size does not count against memory. */
export async function digestFile(
  file: string,
  algorithm: 'sha256' | 'sha512',
  encoding: 'hex' | 'base64',
): Promise<string> {
  const hash = createHash(algorithm)
  for await (const chunk of fs.createReadStream(file)) hash.update(chunk)
  return hash.digest(encoding)
}
