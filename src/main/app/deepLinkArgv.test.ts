/*
 * Checks how a command line is read, both for what it asks to open and for the folder that a
 * development launch registers with the link scheme. Both paths share the rule that drops the
 * executable and the switches.
 */
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { requestOfLaunch } from './deepLinkArgv.ts'
import { registerLinkHandler } from './linkHandler.ts'

const link = { kind: 'link' }
/**
 * Resolved here as well, because on Windows a path such as /a.mp3 gains a drive letter.
 */
const file = (filePath: string) => ({ kind: 'file', filePath: path.resolve(filePath) })

// With `true` the first plain argument is the application's folder and is skipped, so '/checkout'
// alone asks for nothing.
test.each([
  [['kelo://open'], false, link],
  [['--allow-file-access', '/a.mp3', 'KELO:open'], false, link],
  [['--flag=/a.mp3', '/b.mp3', '/c.mp3'], false, file('/b.mp3')],
  [['calls/a.mp3'], false, file('/home/user/calls/a.mp3')],
  [['https://example.com/a.mp3', 'kelox://open'], false, undefined],
  [['--no-sandbox', '/checkout'], true, undefined],
  [['-r', './hook.cjs', '--no-sandbox', '/checkout'], true, undefined],
  [['--no-sandbox', '/checkout', '--lang=ru', '/a.mp3'], true, file('/a.mp3')],
  [['/checkout', 'kelo://open'], true, link],
])('%j (development launch: %s)', (args, isDefaultApp, request) => {
  const launch = { argv: ['kelo', ...args], workingDirectory: '/home/user' }

  expect(requestOfLaunch(launch, isDefaultApp)).toEqual(request)
})

test.each([[['/checkout']], [['--no-sandbox', '/checkout', '/a.mp3']]])(
  'a development launch with %j has links start Electron with its folder',
  (args) => {
    // The scheme comes first and the command second, hence index 1 below.
    const claimLinks = vi.fn()
    const launch = { argv: ['electron', ...args], workingDirectory: '/home/user' }

    registerLinkHandler(
      {
        program: { launch, claimLinks, isDevelopmentLaunch: true },
        machine: { platform: 'win32' },
      },
      false,
    )

    expect(claimLinks.mock.lastCall?.[1].args).toEqual([path.resolve('/checkout')])
  },
)
