/*
 * Runs the boot script and the app under a posed system scheme, and compares what is painted,
 * reported to the window and stored. `poseSystem` has to come before `startApp`, because the app
 * takes its media query when it starts.
 */
import { expect, test, vi } from 'vitest'
import { pageObjects } from '../../../../../test/support/page/fakePage.ts'
import { startApp } from '../../../../../test/support/page/startApp.tsx'
import bootScript from '../../../public/theme-boot.js?raw'
import { readStoredTheme } from '../preferences.ts'

const painted = () => document.documentElement.dataset.theme

function poseSystem(prefersDark: boolean) {
  const query = Object.assign(new EventTarget(), { matches: prefersDark })
  vi.stubGlobal('matchMedia', () => query)
  // `matches` changes before the event goes out, because the listener reads the query and not the
  // event.
  return (matches: boolean) => Object.assign(query, { matches }).dispatchEvent(new Event('change'))
}

// An unknown or missing mode gives dark, even under a light system.
test.each([
  ['light', true, 'light'],
  ['dark', false, 'dark'],
  ['system', true, 'dark'],
  ['system', false, 'light'],
  ['chartreuse', false, 'dark'],
  [null, false, 'dark'],
])('stored %s under a dark system: %s, boot and state agree on %s', async (stored, dark, theme) => {
  poseSystem(dark)
  if (stored) localStorage.setItem('kelo.theme', stored)
  // The attribute outlives a test, and a leftover could pass for the boot script's work.
  delete document.documentElement.dataset.theme

  new Function(bootScript)()
  expect(painted()).toBe(theme)
  await startApp()
  expect(painted()).toBe(theme)
})

test('only the mode "system" follows the system, and the window hears of every change', async () => {
  const report = vi.spyOn(pageObjects.keloWindow, 'setTitleBarTheme')
  const setSystemDark = poseSystem(false)
  const { actions } = await startApp()

  setSystemDark(true)
  actions.setTheme('system')
  setSystemDark(false)
  actions.toggleTheme()
  setSystemDark(true)

  // The start gives the first report. Under the mode "dark" a change of the system adds none, at
  // the beginning or at the end. Toggling while "system" shows light moves to the fixed mode
  // "dark".
  expect(report.mock.calls.map(([{ mode, theme }]) => `${mode} ${theme}`)).toEqual([
    'dark dark',
    'system dark',
    'system light',
    'dark dark',
  ])
  expect(readStoredTheme()).toBe('dark')
})

test('without storage the defaults hold, and a choice lasts for the run', async () => {
  // `setTheme` stores before it sets the state, so an error that escaped from storage would keep
  // the theme from changing.
  for (const method of ['getItem', 'setItem'] as const) {
    vi.spyOn(Storage.prototype, method).mockImplementation(() => {
      throw new Error('storage is switched off')
    })
  }
  const { actions, state } = await startApp()
  actions.toggleTheme()
  expect(state()).toMatchObject({
    theme: 'light',
    defaultProject: 'Без проекта',
    showMyRecordings: true,
  })
})
