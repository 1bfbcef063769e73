/*
 * Draws the setup row for opening the app at login, in which the toggle and the row's settled look
 * both follow the one `on` value that useSavedSwitch returns for the setOpenAtLogin action.
 */
import { Toggle } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { useSavedSwitch } from '../../components/setup/useSavedSwitch.ts'
import { useAppActions } from '../../state/useApp.ts'
import { SetupRow } from './SetupRow.tsx'

export function AutostartRow() {
  const { t } = useTranslation('onboarding')
  const { setOpenAtLogin } = useAppActions()
  const { on, flip } = useSavedSwitch(false, setOpenAtLogin, 'setOpenAtLogin')

  return (
    <SetupRow
      icon="clock"
      title={t('autostart.title')}
      description={t('autostart.desc')}
      settled={on}
    >
      <Toggle on={on} set={flip} label={t('autostart.title')} />
    </SetupRow>
  )
}
