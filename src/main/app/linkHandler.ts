import path from 'node:path'
import type { Program, Shell } from '../shell/shell.ts'
import { LINK_SCHEME, plainArgs } from './deepLinkArgv.ts'

interface LinkShell {
  program: Pick<Program, 'launch' | 'isDevelopmentLaunch' | 'claimLinks'>
  machine: Pick<Shell['machine'], 'platform'>
}

/** In development the executable is the host's own, so the command has to name our folder too. */
export function registerLinkHandler({ program, machine }: LinkShell, usesDevServer: boolean): void {
  const { argv, workingDirectory } = program.launch
  const namesFolder = machine.platform === 'win32' ? program.isDevelopmentLaunch : usesDevServer
  const [folder = '.'] = plainArgs(argv)
  const args = [path.resolve(workingDirectory, folder)]
  program.claimLinks(LINK_SCHEME, namesFolder ? { executable: process.execPath, args } : undefined)
}
