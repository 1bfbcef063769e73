/*
 * Obtains the operating system's identifier for this computer from a system tool or a file, in one
 * normalised form. Nothing is cached, so each call reads it again.
 */
import { execFileSync } from 'node:child_process'
import fs from 'node:fs'
import path from 'node:path'

/**
 * Blocks the process until the program ends, and throws if it fails or takes over five seconds.
 */
const run = (program: string, ...args: string[]) =>
  execFileSync(program, args, { encoding: 'utf8', timeout: 5000, windowsHide: true })

function readRawId(): string | undefined {
  switch (process.platform) {
    case 'darwin':
      return /"IOPlatformUUID" = "([^"]+)"/.exec(
        run('/usr/sbin/ioreg', '-rd1', '-c', 'IOPlatformExpertDevice'),
      )?.[1]
    case 'win32': {
      const reg = path.join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'reg.exe')
      const key = 'HKLM\\SOFTWARE\\Microsoft\\Cryptography'
      // `/reg:64` picks the 64-bit registry view, whatever the bitness of the caller.
      return /REG_SZ\s+(\S+)/.exec(run(reg, 'query', key, '/v', 'MachineGuid', '/reg:64'))?.[1]
    }
    default:
      return fs.readFileSync('/etc/machine-id', 'utf8')
  }
}

/** The identifier that the operating system keeps for this computer. Throws when there is none. */
export function readMachineId(): string {
  // Trimming drops the file's final newline, and a blank file then fails like a missing match.
  const id = readRawId()?.trim().toLowerCase()
  if (!id) throw new Error('Kelo: this machine has no identifier')
  return id
}
