import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createUpdateQuitTimers } from './updateQuitTimers.ts'

type Timers = ReturnType<typeof createUpdateQuitTimers>

const ROLLBACK = ['2000: clean up', '2000: roll back']
const WATCHDOG = ['8000: clean up', '8000: exit']
const nothing = () => {}

beforeEach(() => void vi.useFakeTimers({ now: 0 }))
afterEach(() => void vi.useRealTimers())

test.each<[string, NodeJS.Platform, boolean, (timers: Timers) => void, string[]]>([
  ['came to nothing', 'darwin', false, nothing, ROLLBACK],
  ['came to nothing', 'win32', false, nothing, WATCHDOG],
  ['may still land', 'darwin', true, nothing, WATCHDOG],
  ['closed a window', 'darwin', false, (timers) => timers.markWindowClosed(), WATCHDOG],
  ['ran the quit to its end', 'darwin', false, (timers) => timers.onQuitEventObserved(), WATCHDOG],
  [
    'closed a window, and was armed anew',
    'darwin',
    false,
    (timers) => {
      timers.markWindowClosed()
      vi.advanceTimersByTime(1000)
      timers.arm()
    },
    ['3000: clean up', '3000: roll back'],
  ],
])('an install that %s, on %s', (_, platform, isPending, happen, expected) => {
  const steps: string[] = []
  const step = (name: string) => () => steps.push(`${Date.now()}: ${name}`)
  const timers = createUpdateQuitTimers({
    platform,
    cleanupTempRecordings: step('clean up'),
    onRollback: step('roll back'),
    exitProcess: step('exit'),
    isNativeInstallPending: () => isPending,
  })

  timers.arm()
  happen(timers)
  vi.runAllTimers()

  expect(steps).toEqual(expected)
})
