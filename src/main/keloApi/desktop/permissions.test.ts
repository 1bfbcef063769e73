import { expect, test } from 'vitest'
import { createScriptedDesktop } from '../../../../test/support/shell/scriptedDesktop.ts'
import { permissionMembers } from './permissions.ts'

const WINDOWS_PAGE = 'ms-settings:privacy-microphone'

test.each([
  [
    'darwin',
    'not-determined',
    { microphone: 'not-determined', allowed: true, prompts: 1, pages: [] },
  ],
  ['win32', 'granted', { microphone: 'granted', allowed: true, prompts: 0, pages: [] }],
  ['win32', 'novel', { microphone: 'unknown', allowed: false, prompts: 0, pages: [WINDOWS_PAGE] }],
  ['linux', 'denied', { microphone: 'granted', allowed: true, prompts: 0, pages: [] }],
] as const)('on %s, where the microphone is %s', async (platform, microphoneStatus, expected) => {
  const { desktop, user } = createScriptedDesktop({ platform, microphoneStatus })
  const api = permissionMembers(desktop)

  expect({
    ...(await api.getMediaPermissions()),
    allowed: await api.requestMicPermission(),
    prompts: user.seen().microphonePrompts,
    pages: user.seen().openedUrls,
  }).toEqual(expected)
})

test.each([
  ['darwin', ['Privacy_Microphone', 'Privacy_ScreenCapture']],
  ['win32', [WINDOWS_PAGE]],
  ['linux', []],
] as const)('%s has the privacy pages %j, and may refuse them', async (platform, pages) => {
  const { desktop, user } = createScriptedDesktop({ platform })
  const api = permissionMembers(desktop)
  const openBoth = () =>
    Promise.all([api.openMicPrivacySettings(), api.openSystemAudioPrivacySettings()])

  await openBoth()
  user.change({ failing: ['openUrl'] })
  await openBoth()

  expect(user.seen().openedUrls).toEqual(pages.map((page) => expect.stringContaining(page)))
})
