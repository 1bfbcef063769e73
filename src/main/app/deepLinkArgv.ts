import path from 'node:path'
import type { Launch } from '../shell/shell.ts'

export const LINK_SCHEME = 'kelo'

/** Tells an address from a Windows path, whose drive letter is followed by a backslash. */
const URL_LIKE = /^[a-z][a-z0-9+.-]*:\/\//i

function isDeepLink(arg: string): boolean {
  return URL.parse(arg)?.protocol === `${LINK_SCHEME}:`
}

/** Electron's one switch whose value is an argument of its own. */
const isPreload = (arg: string | undefined) => arg === '-r' || arg === '--require'

/**
 * Without the executable and any switch. The first of a development launch is the application's
 * folder. Switches may stand before it, and a second launch always comes with them in front.
 */
export const plainArgs = ([_executable, ...args]: string[]): string[] =>
  args.filter((arg, index) => !arg.startsWith('-') && !isPreload(args[index - 1]))

export type LaunchRequest = { kind: 'link' } | { kind: 'file'; filePath: string }

/** What a command line asks for. A link wins over a file. */
export function requestOfLaunch(
  { argv, workingDirectory }: Launch,
  isDefaultApp: boolean,
): LaunchRequest | undefined {
  const args = plainArgs(argv).slice(isDefaultApp ? 1 : 0)
  if (args.some(isDeepLink)) return { kind: 'link' }

  const file = args.find((arg) => arg !== '' && !URL_LIKE.test(arg))
  // A second launch may have been typed in another folder than the one we run in.
  return file ? { kind: 'file', filePath: path.resolve(workingDirectory, file) } : undefined
}
