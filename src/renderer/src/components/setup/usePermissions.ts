import { useEffect, useState } from 'react'
import type { AccessState } from '../../audio/systemAudio.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { useAppActions } from '../../state/useApp.ts'

/** The screen that asks. Only the onboarding reports what the user answered. */
type Source = 'onboarding' | 'settings'

export function useMicrophone(source: Source) {
  const { getMediaPermissions, requestMicPermission, track } = useAppActions()
  const [granted, setGranted] = useState(false)
  const [lastPressRefused, setLastPressRefused] = useState(false)

  // A grant in the system's settings tells nobody, so look again whenever the user comes back.
  useEffect(() => {
    function read() {
      getMediaPermissions().then(
        ({ microphone }) => setGranted(microphone === 'granted'),
        logFailure('getMediaPermissions'),
      )
    }
    read()
    window.addEventListener('focus', read)
    document.addEventListener('visibilitychange', read)
    return () => {
      window.removeEventListener('focus', read)
      document.removeEventListener('visibilitychange', read)
    }
  }, [getMediaPermissions])

  async function request() {
    try {
      const answer = await requestMicPermission()
      setGranted(answer)
      setLastPressRefused(!answer)
      const result = answer ? 'granted' : 'denied'
      if (source === 'onboarding') track('onboarding_permission_result', { perm: 'mic', result })
    } catch (error) {
      logFailure('requestMicPermission')(error)
    }
  }

  return { granted, refused: lastPressRefused && !granted, request }
}

/** This access cannot be read, only tried, and a try may prompt: it takes a press of the user. */
export function useMeetingSound(source: Source) {
  const { requestSystemAudioPermission, openSystemAudioPrivacySettings, track } = useAppActions()
  const [verdict, setVerdict] = useState<AccessState | null>(null)

  /** Gives nothing when the check itself fails. */
  async function check(): Promise<AccessState | undefined> {
    try {
      const answer = await requestSystemAudioPermission()
      setVerdict(answer.access)
      if (answer.access === 'unknown') {
        track('system_audio_access_unknown', { source, reason: answer.reason })
      } else if (source === 'onboarding') {
        track('onboarding_permission_result', { perm: 'system_audio', result: answer.access })
      }
      return answer.access
    } catch (error) {
      logFailure('requestSystemAudioPermission')(error)
    }
  }

  function openSettings() {
    track('access_settings_opened', { perm: 'system_audio' })
    openSystemAudioPrivacySettings().catch(logFailure('openSystemAudioPrivacySettings'))
  }

  return { verdict, check, openSettings }
}
