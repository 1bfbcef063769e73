/*
 * Checks which messages on Electron's error output count as a reason not to start it, using a
 * scripted tool instead of Electron.
 */
import { expect, test } from 'vitest'
import { scriptedTools } from '../../test/support/release/tools.ts'
import { electronFault } from './launch.ts'

// Elsewhere `electronFault` returns undefined at once. The bus error ends with status 1 as well,
// yet is no fault: only the text decides.
test.runIf(process.platform === 'linux').each([
  ['[1:FATAL:setuid_sandbox_host.cc(163)] The SUID sandbox helper', /^FATAL.*helper$/],
  ['[1:FATAL:zygote_host_impl_linux.cc(126)] No usable sandbox!', /No usable sandbox!$/],
  ['electron: error while loading shared libraries: libnss3.so: cannot open', /libnss3/],
  ['[1:ERROR:ozone_platform_x11.cc(245)] Missing X server or $DISPLAY', /DISPLAY$/],
  ['[1:ERROR:bus.cc(407)] Failed to connect to the bus', undefined],
])('after "%s", knows whether Electron can start', (stderr, fault) => {
  const { run } = scriptedTools({ electron: { status: 1, stderr } })
  const found = electronFault('/dist/electron', run)
  expect(found).toEqual(fault && expect.stringMatching(fault))
})
