/*
 * Draws the two permission rows of the setup screen from the state and handlers that Onboarding
 * passes down. Neither row asks for a permission by itself: a press of its button calls the
 * handler it was given, and the new state comes back through the props. The outcome text goes to
 * SetupRow to be spoken, and stays false until there is something to say.
 */
import { Button } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { Done } from '../../components/setup/Done.tsx'
import type { useMeetingSound, useMicrophone } from '../../components/setup/usePermissions.ts'
import { isWindows } from '../../lib/browser/platform.ts'
import { SetupRow } from './SetupRow.tsx'

/** Two rows have a button that reads "Allow", so its name says what for. */
const allowing = (allow: string, row: string) => `${allow}: ${row}`

/**
 * The same request handler serves both platforms, and only the button's text differs. The text for
 * Windows names its purpose already, so the longer accessible name is set just for the plain
 * "Allow".
 */
export function MicrophoneRow({ granted, request }: ReturnType<typeof useMicrophone>) {
  const { t } = useTranslation('onboarding')
  return (
    <SetupRow
      icon="mic"
      title={t('mic.title')}
      description={t('mic.desc')}
      settled={granted}
      outcome={granted && t('mic.granted')}
    >
      {granted ? (
        <Done>{t('mic.granted')}</Done>
      ) : (
        <Button
          size="small"
          aria-label={isWindows() ? undefined : allowing(t('mic.allow'), t('mic.title'))}
          onClick={request}
        >
          {t(isWindows() ? 'mic.openSettings' : 'mic.allow')}
        </Button>
      )}
    </SetupRow>
  )
}

/**
 * A verdict of null offers the check, and 'denied' offers the system settings. 'unknown' shows its
 * text without a button and leaves the row unsettled, though the outcome is still spoken. The
 * settings label comes from the recording texts, so both namespaces are loaded.
 */
export function MeetingSoundRow(props: ReturnType<typeof useMeetingSound>) {
  const { verdict, check, openSettings } = props
  const { t } = useTranslation(['onboarding', 'recording'])
  return (
    <SetupRow
      icon="screen"
      title={t('sysAudio.title')}
      description={t('sysAudio.desc')}
      settled={verdict === 'granted'}
      outcome={
        (verdict === 'granted' && t('sysAudio.granted')) ||
        (verdict === 'unknown' && t('sysAudio.unknown'))
      }
    >
      {verdict === 'granted' && <Done>{t('sysAudio.granted')}</Done>}
      {verdict === 'unknown' && <span className="muted">{t('sysAudio.unknown')}</span>}
      {(verdict === null || verdict === 'denied') && (
        // After a refusal the system never asks again, so only its settings can help.
        <Button
          size="small"
          aria-label={verdict ? undefined : allowing(t('sysAudio.allow'), t('sysAudio.title'))}
          onClick={verdict ? openSettings : check}
        >
          {t(verdict ? 'recording:micAccess.openSystem' : 'sysAudio.allow')}
        </Button>
      )}
    </SetupRow>
  )
}
