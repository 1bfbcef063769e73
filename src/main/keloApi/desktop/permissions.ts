import { PERMISSION_STATUSES, type PermissionStatus } from '@kelo/shared-types'
import type { Machine, Microphone, Opener } from '../../shell/desktop.ts'
import type { Members } from '../members.ts'

type PrivacyPages = Partial<Record<NodeJS.Platform, string>>

/** Only these two systems put a gate before the microphone. */
const MIC_SETTINGS: PrivacyPages = {
  darwin: 'x-apple.systempreferences:com.apple.preference.security?Privacy_Microphone',
  win32: 'ms-settings:privacy-microphone',
}

/** macOS keeps the computer's own sound on the screen-recording page; Windows asks no consent. */
const SYSTEM_AUDIO_SETTINGS: PrivacyPages = {
  darwin: 'x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture',
}

interface PermissionDeps {
  machine: Pick<Machine, 'platform'>
  microphone: Microphone
  opener: Pick<Opener, 'openUrl'>
}

export function permissionMembers({ machine: { platform }, microphone, opener }: PermissionDeps) {
  function microphoneStatus(): PermissionStatus {
    if (!MIC_SETTINGS[platform]) return 'granted'
    const status = microphone.status()
    return PERMISSION_STATUSES.find((known) => known === status) ?? 'unknown'
  }

  /** A shortcut only: the user can reach the page by hand, so a failure is just logged. */
  async function openSettings(pages: PrivacyPages, failure: string): Promise<void> {
    const url = pages[platform]
    if (url) await opener.openUrl(url).catch((error) => console.error(failure, error))
  }

  return {
    getMediaPermissions: async () => ({ microphone: microphoneStatus() }),

    async requestMicPermission() {
      if (platform === 'darwin') return microphone.requestAccess()
      if (microphoneStatus() === 'granted') return true
      // Windows has no prompt. The page asks for the status again when its window gets the focus.
      await openSettings(MIC_SETTINGS, 'Kelo: failed to open Windows microphone settings')
      return false
    },

    openMicPrivacySettings: () =>
      openSettings(MIC_SETTINGS, 'Kelo: failed to open privacy settings'),
    openSystemAudioPrivacySettings: () =>
      openSettings(SYSTEM_AUDIO_SETTINGS, 'Kelo: failed to open system audio privacy settings'),
  } satisfies Members
}
