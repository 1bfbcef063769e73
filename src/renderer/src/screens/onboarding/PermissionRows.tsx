import { Button } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { Done } from '../../components/setup/Done.tsx'
import type { useMeetingSound, useMicrophone } from '../../components/setup/usePermissions.ts'
import { isWindows } from '../../lib/browser/platform.ts'
import { SetupRow } from './SetupRow.tsx'

export function MicrophoneRow({ granted, request }: ReturnType<typeof useMicrophone>) {
  const { t } = useTranslation('onboarding')
  return (
    <SetupRow icon="mic" title={t('mic.title')} description={t('mic.desc')} settled={granted}>
      {granted ? (
        <Done>{t('mic.granted')}</Done>
      ) : (
        <Button size="small" onClick={request}>
          {t(isWindows() ? 'mic.openSettings' : 'mic.allow')}
        </Button>
      )}
    </SetupRow>
  )
}

export function MeetingSoundRow(props: ReturnType<typeof useMeetingSound>) {
  const { verdict, check, openSettings } = props
  const { t } = useTranslation(['onboarding', 'recording'])
  return (
    <SetupRow
      icon="screen"
      title={t('sysAudio.title')}
      description={t('sysAudio.desc')}
      settled={verdict === 'granted'}
    >
      {verdict === 'granted' && <Done>{t('sysAudio.granted')}</Done>}
      {verdict === 'unknown' && <span className="muted">{t('sysAudio.unknown')}</span>}
      {(verdict === null || verdict === 'denied') && (
        // After a refusal the system never asks again, so only its settings can help.
        <Button size="small" onClick={verdict ? openSettings : check}>
          {t(verdict ? 'recording:micAccess.openSystem' : 'sysAudio.allow')}
        </Button>
      )}
    </SetupRow>
  )
}
