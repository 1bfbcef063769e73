import { CAPTURE_ERROR_SYSTEM_AUDIO_DENIED } from '@kelo/shared-types'
import { errorName } from '../../../../shared/errors.ts'
import {
  type AccessState,
  checkSystemAudioAccess,
  type SystemAudioCheck,
} from '../../audio/systemAudio.ts'
import type { MissingAccess } from '../appState.ts'
import type { ModuleDeps } from '../moduleDeps.ts'

/** What a failed capture says is missing, if it failed for a refusal. */
function refusalOf(error: unknown): MissingAccess | null {
  const name = errorName(error)
  if (name === CAPTURE_ERROR_SYSTEM_AUDIO_DENIED) return { mic: false, system: true }
  return name === 'NotAllowedError' ? { mic: true, system: false } : null
}

/** Examines what a start from `source` needs. Every refusal raises the access alert. */
export function createRecordingAccess(
  { store, kelo, track }: ModuleDeps,
  source: 'window' | 'tray',
) {
  function refuse(micAccessAlert: MissingAccess, stage: 'precheck' | 'capture'): void {
    const { mic, system } = micAccessAlert
    const missing = mic && system ? 'both' : mic ? 'mic' : 'system_audio'
    store.set({ micAccessAlert })
    track('recording_access_blocked', { source, missing, stage })
  }

  function reportIfUnknown(verdict?: SystemAudioCheck): void {
    if (verdict?.access !== 'unknown') return
    track('system_audio_access_unknown', { source, reason: verdict.reason })
  }

  async function probeMeetingSound(): Promise<AccessState> {
    const verdict = await checkSystemAudioAccess()
    reportIfUnknown(verdict)
    return verdict.access
  }

  /** An unknown status lets the capture try, where a real refusal shows. */
  async function micAccessGranted(): Promise<boolean> {
    const { microphone } = await kelo.getMediaPermissions()
    if (microphone === 'not-determined') return kelo.requestMicPermission()
    return microphone === 'granted' || microphone === 'unknown'
  }

  return {
    reportIfUnknown,

    /** The capture itself will probe the meeting sound, unless one alert has to list both. */
    async precheckMicrophone(): Promise<boolean> {
      if (await micAccessGranted()) return true
      refuse({ mic: true, system: (await probeMeetingSound()) === 'denied' }, 'precheck')
      return false
    },

    /** For a start that nobody is watching: anything short of a clear yes is left to the window. */
    async precheckBoth(): Promise<boolean> {
      const mic = (await kelo.getMediaPermissions()).microphone !== 'granted'
      const meetingSound = await probeMeetingSound()
      const system = meetingSound === 'denied'
      if (mic || system) refuse({ mic, system }, 'precheck')
      return !mic && meetingSound === 'granted'
    },

    /** False when the capture failed for another reason than a refusal. */
    explainRefusal(error: unknown): boolean {
      const missing = refusalOf(error)
      if (missing) refuse(missing, 'capture')
      return missing !== null
    },
  }
}
