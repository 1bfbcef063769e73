import { type Log, Refusal } from '../../lib/pipelineStep.ts'
import type { Arch } from '../binaryHeader.ts'

/** What the check of a package saw. It has passed when there is no error. */
export interface Findings {
  checked: { path: string; arch: Arch | undefined }[]
  errors: string[]
}

export const showArch = (arch: Arch | undefined): string => arch ?? 'unrecognized'

/** Lists the binaries, and refuses with every problem if there is any. */
export function reportFindings({ checked, errors }: Findings, { say }: Log, where = ''): void {
  for (const { path, arch } of checked) say(`${path} — ${showArch(arch)}`)
  if (errors.length > 0) throw new Refusal(...errors, `FAILED: ${errors.length} problem(s)${where}`)
}
