/*
 * Splits the recording settings into a hook that owns their state and a section that draws it. The
 * hook's caller passes the result back in as props, so the values survive while the section itself
 * is unmounted. Two entries are switches and two describe access to the microphone and the meeting
 * sound.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useMeetingSound, useMicrophone } from '../../../components/setup/usePermissions.ts'
import { useSavedSwitch } from '../../../components/setup/useSavedSwitch.ts'
import { isWindows } from '../../../lib/browser/platform.ts'
import { readStoredTranscribeOnStop, storeTranscribeOnStop } from '../../../state/preferences.ts'
import { useAppActions } from '../../../state/useApp.ts'
import { RowGroup, SwitchRow } from '../Row.tsx'
import { MeetingSoundRow, MicrophoneRow, ModelsRow } from './readinessRows.tsx'

/** What the section shows. The dialog holds it for as long as it is open. */
export function useRecordingSettings(openAtLogin: boolean) {
  const { setOpenAtLogin } = useAppActions()
  // Passed uncalled, so React reads the stored preference on the first render only.
  const [transcribes, setTranscribes] = useState(readStoredTranscribeOnStop)

  function flipTranscription() {
    // Both lines use the value of the same render, so what is stored and what is shown agree.
    storeTranscribeOnStop(!transcribes)
    setTranscribes(!transcribes)
  }

  return {
    autostart: useSavedSwitch(openAtLogin, setOpenAtLogin, 'setOpenAtLogin'),
    transcription: { on: transcribes, flip: flipTranscription },
    microphone: useMicrophone('settings'),
    sound: useMeetingSound('settings'),
  }
}

export function RecordingSection(props: ReturnType<typeof useRecordingSettings>) {
  const { autostart, transcription, microphone, sound } = props
  const { t } = useTranslation('settings', { keyPrefix: 'recording' })

  // The sound hook runs on Windows too, as hooks may not be conditional; just its row is left out
  // there.
  return (
    <>
      <RowGroup>
        <SwitchRow title={t('autostart.label')} sub={t('autostart.sub')} {...autostart} />
        <SwitchRow
          title={t('transcribeOnStop.label')}
          sub={t('transcribeOnStop.sub')}
          {...transcription}
        />
      </RowGroup>
      <RowGroup>
        <MicrophoneRow {...microphone} />
        {!isWindows() && <MeetingSoundRow {...sound} />}
        <ModelsRow />
      </RowGroup>
    </>
  )
}
