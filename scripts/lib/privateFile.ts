import fs from 'node:fs'
import { PRIVATE_FILE_MODE } from '../../src/main/util/atomicFile.ts'

/** Always makes a new file, since one that is overwritten keeps its old permissions. */
export function writePrivateFile(file: string, text: string): void {
  fs.rmSync(file, { force: true })
  fs.writeFileSync(file, text, { mode: PRIVATE_FILE_MODE, flag: 'wx' })
}
