import { Toggle } from '@kelo/ui'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { useAppActions } from '../../state/useApp.ts'
import { SetupRow } from './SetupRow.tsx'

export function AutostartRow() {
  const { t } = useTranslation('onboarding')
  const { setOpenAtLogin } = useAppActions()
  const [on, setOn] = useState(false)
  const inForce = useRef(false)

  async function flip() {
    const wanted = !on
    setOn(wanted)
    try {
      await setOpenAtLogin(wanted)
      inForce.current = wanted
    } catch (error) {
      logFailure('setOpenAtLogin')(error)
    }
    setOn(inForce.current)
  }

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
