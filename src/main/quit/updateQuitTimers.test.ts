/*
 * Arms the timers on a fake clock starting at 0, lets one event happen, then runs the clock out.
 * Each dependency logs its time and name, so one comparison covers which steps ran, when and in
 * what order.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createUpdateQuitTimers } from './updateQuitTimers.ts'

type Timers = ReturnType<typeof createUpdateQuitTimers>

const nothing = () => {}
const after = (ms: number, happen: (timers: Timers) => void) => (timers: Timers) => {
  vi.advanceTimersByTime(ms)
  happen(timers)
}

beforeEach(() => void vi.useFakeTimers({ now: 0 }))
afterEach(() => void vi.useRealTimers())

// Arming again at 1000 drops the tick due at 2000, so the next comes at 3000. A native quit at
// 60000 starts the 8000 ms watchdog, due at 68000.
test.each<[string, NodeJS.Platform, number, (timers: Timers) => void, string[]]>([
  ['came to nothing', 'darwin', 0, nothing, ['2000: clean up', '2000: roll back']],
  ['came to nothing', 'win32', 0, nothing, ['8000: clean up', '8000: exit']],
  ['failed late', 'darwin', 60_000, nothing, ['60000: clean up', '60000: roll back']],
  [
    'never ended',
    'darwin',
    Number.POSITIVE_INFINITY,
    nothing,
    ['600000: give up', '600000: clean up', '600000: roll back'],
  ],
  [
    'was unpacked, and stalled in its quit',
    'darwin',
    Number.POSITIVE_INFINITY,
    after(60_000, (timers) => timers.onNativeQuit()),
    ['68000: clean up', '68000: exit'],
  ],
  [
    'was armed anew',
    'darwin',
    0,
    after(1000, (timers) => timers.arm()),
    ['3000: clean up', '3000: roll back'],
  ],
])('an install that %s, on %s', (_, platform, pendingUntil, happen, expected) => {
  const steps: string[] = []
  const step = (name: string) => () => steps.push(`${Date.now()}: ${name}`)
  const timers = createUpdateQuitTimers({
    platform,
    cleanupTempRecordings: step('clean up'),
    onRollback: step('roll back'),
    exitProcess: step('exit'),
    // The bound is exclusive: the tick at 60000 no longer finds an install pending when
    // `pendingUntil` is 60000.
    isNativeInstallPending: () => Date.now() < pendingUntil,
    giveUpNativeInstall: step('give up'),
  })

  timers.arm()
  happen(timers)
  // This ends only because rolling back clears the repeating unwind timer.
  vi.runAllTimers()

  expect(steps).toEqual(expected)
})
