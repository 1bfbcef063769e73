import path from 'node:path'
import type { Shell } from '../shell/shell.ts'
import { LINK_SCHEME } from './deepLinkArgv.ts'

/** In development the executable is the host's own, so the command has to name our folder too. */
export function registerLinkHandler(
  { program, machine }: Pick<Shell, 'program' | 'machine'>,
  usesDevServer: boolean,
): void {
  const { argv, workingDirectory } = program.launch
  const namesFolder = machine.platform === 'win32' ? program.isDevelopmentLaunch : usesDevServer
  const args = [path.resolve(workingDirectory, argv[1] ?? '.')]
  program.claimLinks(LINK_SCHEME, namesFolder ? { executable: process.execPath, args } : undefined)
}
