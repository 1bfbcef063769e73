/*
 * Lays out the setup steps as a list of rows above a start button. The two permission hooks are
 * called here and not in their rows, because their results are needed three times: spread into the
 * rows, for the refusal notes and to enable the button. The models and autostart rows read the
 * store themselves and have no say in whether the user may go on.
 */
import { Icon, type IconName, KeloLogo } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { useMeetingSound, useMicrophone } from '../../components/setup/usePermissions.ts'
import { isWindows } from '../../lib/browser/platform.ts'
import { useAppActions } from '../../state/useApp.ts'
import { GateLayout } from '../gate/GateLayout.tsx'
import { useOnShown } from '../gate/useOnShown.ts'
import { AutostartRow } from './AutostartRow.tsx'
import { ModelsRow } from './ModelsRow.tsx'
import { MeetingSoundRow, MicrophoneRow } from './PermissionRows.tsx'
import './onboarding.css'

/**
 * Callers mount it only while a permission stands refused, so role="alert" lets a screen reader
 * announce the note as it appears.
 */
function Refusal({ icon, children }: { icon: IconName; children: string }) {
  return (
    <p className="setup-note refused" role="alert">
      <Icon name={icon} size={15} />
      {children}
    </p>
  )
}

/** The one setup screen of a new installation. Only the permissions hold the user here. */
export function Onboarding() {
  const { t } = useTranslation('onboarding')
  const { finishOnboarding, track } = useAppActions()
  const microphone = useMicrophone('onboarding')
  const sound = useMeetingSound('onboarding')
  useOnShown(() => track('onboarding_started'))

  // Windows lets any application hear the system's sound. A check that failed locks nobody out.
  const asksForSound = !isWindows()
  // Off Windows, a verdict of null (not checked yet) or 'denied' keeps the start button disabled,
  // while 'granted' and 'unknown' let the user pass. On Windows the verdict has no effect on the
  // button.
  const soundSettled = !asksForSound || sound.verdict === 'granted' || sound.verdict === 'unknown'

  function finish() {
    track('onboarding_completed')
    finishOnboarding()
  }

  return (
    <GateLayout
      kind="setup"
      emblem={<KeloLogo size={48} />}
      title={t('title')}
      lead={t('lead')}
      foot={
        <button
          type="button"
          className="btn primary lg setup-start"
          disabled={!microphone.granted || !soundSettled}
          onClick={finish}
        >
          {t('start')}
        </button>
      }
    >
      <ul className="card setup-rows">
        <MicrophoneRow {...microphone} />
        {asksForSound && <MeetingSoundRow {...sound} />}
        <ModelsRow />
        <AutostartRow />
      </ul>
      {microphone.refused && (
        <Refusal icon="mic">{t(isWindows() ? 'micDeniedNoteWin' : 'micDeniedNote')}</Refusal>
      )}
      {sound.verdict === 'denied' && <Refusal icon="screen">{t('sysAudioDeniedNote')}</Refusal>}
      <p className="setup-note">
        <Icon name="shield" size={15} />
        {t('privacy')}
      </p>
    </GateLayout>
  )
}
