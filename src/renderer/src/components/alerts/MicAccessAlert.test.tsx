/*
 * Renders the alert for several platforms and missing permissions, then checks which buttons
 * appear, how the steps are numbered and what a click or Escape does.
 */
import { fireEvent, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { pageObjects } from '../../../../../test/support/page/fakePage.ts'
import { renderWithApp } from '../../../../../test/support/page/startApp.tsx'
import { MicAccessAlert } from './MicAccessAlert.tsx'

const MIC = 'Открыть настройки микрофона'
const SOUND = 'Открыть настройки звука встречи'

// The numbers are where each list starts. Two remedies of two steps begin at 1 and 3, which leaves
// 5 for the closing step. On Windows the missing sound adds no button and no steps.
test.each([
  ['darwin', true, true, [MIC, SOUND], [1, 3, 5], 'Перезапустите Кело'],
  ['darwin', false, true, [SOUND], [1, 3], 'Перезапустите Кело'],
  ['win32', true, true, [MIC], [1, 3], 'Вернитесь в Кело'],
])(
  'on %s, lacking microphone: %s and sound: %s',
  async (platform, mic, system, buttons, starts, last) => {
    vi.stubGlobal('keloCapture', { ...pageObjects.keloCapture, platform })
    await renderWithApp(<MicAccessAlert />, { state: { micAccessAlert: { mic, system } } })

    expect(screen.getAllByRole('button').map((button) => button.textContent)).toEqual(buttons)
    expect([...document.querySelectorAll('ol')].map((list) => list.start)).toEqual(starts)
    expect(screen.getAllByRole('listitem').at(-1)?.textContent).toContain(last)
  },
)

test('a button opens its own settings page, and the alert stays until Escape', async () => {
  const state = { micAccessAlert: { mic: true, system: true } }
  const { kelo, events } = await renderWithApp(<MicAccessAlert />, { state })

  fireEvent.click(screen.getByRole('button', { name: SOUND }))
  expect(kelo.openSystemAudioPrivacySettings).toHaveBeenCalledOnce()
  // The click is tracked under the permission's own name, and the dialog must still be there for
  // Escape to close.
  expect(events().at(-1)).toEqual(['access_settings_opened', { perm: 'system_audio' }])

  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
  expect(screen.queryByRole('dialog')).toBeNull()
})
