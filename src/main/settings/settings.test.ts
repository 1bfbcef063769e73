/*
 * Exercises the settings against a real file in a temporary folder, comparing what `read` returns
 * with what `patch` leaves on disk. The cases separate a missing file, a damaged one, one with
 * some bad values and one that cannot be read at the moment.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tempDir } from '../../../test/support/tempDir.ts'
import { createSettings, untilReadable } from './settings.ts'

/**
 * Without `text` no file is created, whereas an empty string creates an empty file, which counts
 * as damaged.
 */
function settingsHolding(text?: string) {
  const folder = tempDir()
  const file = path.join(folder, 'settings.json')
  if (text !== undefined) fs.writeFileSync(file, text)
  const stored = (name = 'settings.json') => fs.readFileSync(path.join(folder, name), 'utf8')
  return { settings: createSettings(folder), stored }
}

test('a missing file means the defaults', () => {
  const { settings, stored } = settingsHolding()

  expect(settings.read()).toStrictEqual({})
  settings.patch({ demoDecided: true })
  expect(stored()).toBe('{\n  "demoDecided": true\n}')
})

test.each(['', '\0\0', '{"storageDir":"/arch', 'null', '[true]'])(
  'a damaged file, %j, allows no usage events and is put aside',
  (text) => {
    const { settings, stored } = settingsHolding(text)
    const kept = { analyticsEnabled: false, demoDecided: true }

    expect(settings.read()).toStrictEqual(kept)
    settings.patch({ onboardingDone: true })
    // The first patch has replaced the damaged file with valid JSON, so this one makes no further
    // copy. Otherwise the copy checked below would no longer hold the original text.
    settings.patch({ authSkipped: true })
    expect(JSON.parse(stored())).toStrictEqual({
      ...kept,
      onboardingDone: true,
      authSkipped: true,
    })
    expect(stored('settings.json.damaged')).toBe(text)
  },
)

test('unknown keys and wrong values are dropped without costing the rest', () => {
  const { settings, stored } = settingsHolding(
    JSON.stringify({
      onboardingDone: true,
      telemetryOptIn: false,
      demoOpened: 'true',
      installId: 'not-a-uuid',
      uiTheme: 'chartreuse',
      shareMailClient: 'copy',
      cloudConsentByAccount: { 'a@example.com': '2026-09-15T10:00:00.000Z', 'b@example.com': 1 },
    }),
  )
  // The consent with the number 1 is dropped alone, and its neighbour survives.
  const kept = {
    onboardingDone: true,
    cloudConsentByAccount: { 'a@example.com': '2026-09-15T10:00:00.000Z' },
  }

  expect(settings.read()).toStrictEqual(kept)
  settings.patch({ analyticsEnabled: false })
  expect(JSON.parse(stored())).toStrictEqual({ ...kept, analyticsEnabled: false })
})

test('a file that cannot be read is neither taken for an empty one nor overwritten', async () => {
  const { settings, stored } = settingsHolding('{"storageDir":"/archive"}')
  const lock = () =>
    vi.spyOn(fs, 'readFileSync').mockImplementation(() => {
      // Any code but ENOENT means unreadable rather than missing.
      throw Object.assign(new Error('locked'), { code: 'EBUSY' })
    })

  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const read = lock()
  // The first attempt runs synchronously, so it meets the lock before `mockRestore` lifts it, and
  // a retry succeeds.
  const waiting = untilReadable(settings)
  expect(settings.read).toThrow('locked')
  expect(() => settings.patch({ demoOpened: true })).toThrow('locked')
  read.mockRestore()
  await vi.runAllTimersAsync()
  await waiting
  // The refused patch threw while loading, before it could write anything.
  expect(stored()).toBe('{"storageDir":"/archive"}')

  settings.patch({ analyticsEnabled: false })
  lock()
  // Once a read or patch has succeeded, `read` falls back on the remembered values, including the
  // latest patch.
  expect(settings.read()).toEqual({ storageDir: '/archive', analyticsEnabled: false })
})
