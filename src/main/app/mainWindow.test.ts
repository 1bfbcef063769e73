/*
 * Drives the main window with a fake clock and a native window that has just the members this path
 * uses. It captures the 'pageGone' listener and calls it to play a crash, then counts the loads.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { createScriptedDesktop } from '../../../test/support/shell/scriptedDesktop.ts'
import { tempDir } from '../../../test/support/tempDir.ts'
import { createSettings } from '../settings/settings.ts'
import type { AppWindow, WindowEvent } from '../shell/shell.ts'
import { createMainWindow } from './mainWindow.ts'

test('a page that crashes again and again is loaded each time, though not without a pause', async () => {
  // The pause is measured with `performance.now()`, which has to move with the fake timers.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const load = vi.fn(async () => {})
  let crash = () => {}
  const native: Partial<AppWindow> = {
    load,
    onCloseRequested() {},
    on(event: WindowEvent, listener) {
      if (event === 'pageGone') crash = listener
    },
  }
  createMainWindow({
    shell: {
      ...createScriptedDesktop().desktop,
      windows: { create: () => native as AppWindow },
    },
    settings: createSettings(tempDir()),
    t: (key) => key,
    displayName: 'Kelo',
    pageUrl: 'app://kelo/index.html',
    pageArguments: [],
    isQuitting: () => false,
  }).open()

  // Opening made the first load. Each crash comes right after a load, so nothing happens at 1000
  // ms and the next load comes at 5000 ms.
  for (const loads of [2, 3, 4]) {
    crash()
    await vi.advanceTimersByTimeAsync(1000)
    expect(load).toHaveBeenCalledTimes(loads - 1)
    await vi.advanceTimersByTimeAsync(4000)
    expect(load).toHaveBeenCalledTimes(loads)
  }
  // A page that has lived longer than the pause is loaded again without waiting.
  await vi.advanceTimersByTimeAsync(60_000)
  crash()
  await vi.advanceTimersByTimeAsync(0)
  expect(load).toHaveBeenCalledTimes(5)
})
