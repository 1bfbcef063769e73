// Judges a binary by its first bytes, so that no build machine needs a tool for it.

import fs from 'node:fs'

export type Arch = 'arm64' | 'x64'

const HEAD_BYTES = 4096

const MACHO_MAGIC_64 = 0xfeedfacf
const MACHO_MAGIC_32 = 0xfeedface
const MACHO_MAGICS = [MACHO_MAGIC_64, MACHO_MAGIC_32]
const CPU_TYPE_ARM64 = 0x0100000c
const CPU_TYPE_X86_64 = 0x01000007
const MACHO_CPU_TYPES: Record<number, Arch> = {
  [CPU_TYPE_ARM64]: 'arm64',
  [CPU_TYPE_X86_64]: 'x64',
}

const PE_OFFSET_FIELD = 0x3c
const PE_SIGNATURE = 0x00004550
const IMAGE_FILE_MACHINE_ARM64 = 0xaa64
const IMAGE_FILE_MACHINE_AMD64 = 0x8664
const PE_MACHINES: Record<number, Arch> = {
  [IMAGE_FILE_MACHINE_ARM64]: 'arm64',
  [IMAGE_FILE_MACHINE_AMD64]: 'x64',
}

const ELF_MAGIC = 0x7f454c46
const ELF_MACHINE_FIELD = 18
const EM_AARCH64 = 183
const EM_X86_64 = 62
const ELF_MACHINES: Record<number, Arch> = { [EM_AARCH64]: 'arm64', [EM_X86_64]: 'x64' }

export const isArch = (text: string | undefined): text is Arch => text === 'arm64' || text === 'x64'

export function readHead(file: string): Buffer {
  const head = Buffer.alloc(HEAD_BYTES)
  const descriptor = fs.openSync(file, 'r')
  try {
    return head.subarray(0, fs.readSync(descriptor, head))
  } finally {
    fs.closeSync(descriptor)
  }
}

export const isPe = (head: Buffer): boolean => head.toString('latin1', 0, 2) === 'MZ'

/** The magic reads right only in the file's own byte order. A universal binary has another. */
function machOArch(head: Buffer): Arch | undefined {
  if (head.length < 8) return undefined
  if (MACHO_MAGICS.includes(head.readUInt32LE(0))) return MACHO_CPU_TYPES[head.readUInt32LE(4)]
  if (MACHO_MAGICS.includes(head.readUInt32BE(0))) return MACHO_CPU_TYPES[head.readUInt32BE(4)]
  return undefined
}

function peArch(head: Buffer): Arch | undefined {
  if (!isPe(head) || head.length < PE_OFFSET_FIELD + 4) return undefined
  const offset = head.readUInt32LE(PE_OFFSET_FIELD)
  if (offset + 6 > head.length || head.readUInt32LE(offset) !== PE_SIGNATURE) return undefined
  return PE_MACHINES[head.readUInt16LE(offset + 4)]
}

function elfArch(head: Buffer): Arch | undefined {
  if (head.length < ELF_MACHINE_FIELD + 2 || head.readUInt32BE(0) !== ELF_MAGIC) return undefined
  return ELF_MACHINES[head.readUInt16LE(ELF_MACHINE_FIELD)]
}

/** Of a Mach-O or PE file. Undefined for anything that is not plainly one of the two. */
export function detectBinaryArch(head: Buffer): Arch | undefined {
  return machOArch(head) ?? peArch(head)
}

/** Where a binary runs, as in "darwin/arm64". */
export function detectBinaryTarget(head: Buffer): string | undefined {
  const readings = { darwin: machOArch(head), win32: peArch(head), linux: elfArch(head) }
  return Object.entries(readings)
    .find(([, arch]) => arch)
    ?.join('/')
}
