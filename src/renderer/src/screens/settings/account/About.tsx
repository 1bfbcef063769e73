/*
 * Renders two groups of settings rows: the app's version, update status and outgoing links first,
 * then the statistics switch. Nothing is fetched here. The update row reads `app.updater` from the
 * shared state and passes a press on to an app action, so progress comes back through that state.
 * The link rows hand their target to `openExternal`, and the switch starts from the settings
 * snapshot and saves through `kelo`.
 */
import { BUSY_BUTTON, Icon } from '@kelo/ui'
import { useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { CONTACT_TARGETS, LICENSES_TARGET } from '../../../../../shared/externalTargets.ts'
import { useSavedSwitch } from '../../../components/setup/useSavedSwitch.ts'
import { formatLocale } from '../../../i18n/i18n.ts'
import { kelo } from '../../../kelo.ts'
import { siteLink } from '../../../lib/browser/siteLink.ts'
import { say } from '../../../lib/speech.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { openExternal } from '../../../state/window/openExternal.ts'
import { Row, RowGroup, SwitchRow } from '../Row.tsx'
import { useSettingsSnapshot } from '../useSettingsSnapshot.ts'

/**
 * Tells the type checker that a global of this name exists but creates nothing. Whatever builds or
 * loads the app must supply it, or rendering the version row throws a ReferenceError.
 */
declare const __APP_VERSION__: string

const useTexts = () => useTranslation('settings', { keyPrefix: 'account.about' })

export function About() {
  const { t, i18n } = useTexts()

  return (
    <>
      <RowGroup title={t('title')}>
        <Row title={t('version.label')}>
          <span className="mono muted">{__APP_VERSION__}</span>
        </Row>
        <UpdatesRow />
        <LinkRow name="support" target={CONTACT_TARGETS.support} />
        <LinkRow name="partnership" target={CONTACT_TARGETS.partnership} />
        <LinkRow name="website" target={siteLink('/', i18n.language)} />
        <LinkRow name="licenses" target={LICENSES_TARGET} />
      </RowGroup>
      <RowGroup title={t('diagnosticsTitle')}>
        <StatisticsRow />
      </RowGroup>
    </>
  )
}

function UpdatesRow() {
  const { t, i18n } = useTexts()
  const { checkForUpdates } = useAppActions()
  const { state, blockedSince, blockedKind } = useAppState((app) => app.updater)

  // Holds whether the last effect run saw 'checking', so a status met on mounting is not spoken.
  // Going from 'checking' to 'downloading' speaks the text for 'downloading'; whatever follows
  // 'downloading' stays silent, because the ref is false by then.
  const wasChecking = useRef(false)
  useEffect(() => {
    // Has to read the ref before the next line overwrites it with the present state.
    if (wasChecking.current) say(t(`update.status.${state}`))
    wasChecking.current = state === 'checking'
  }, [state, t])

  function describe(): string {
    const status = t(`update.status.${state}`)
    // Both values are needed for the longer text. The time is compared with undefined, so a
    // timestamp of 0 still counts as set.
    if (blockedSince === undefined || !blockedKind) return status
    const time = new Date(blockedSince).toLocaleTimeString(formatLocale(i18n.language), {
      hour: '2-digit',
      minute: '2-digit',
    })
    const reason = t(`update.blockedReason.${blockedKind}`)
    return `${status} — ${t('update.blockedSince', { time, reason })}`
  }

  return (
    <Row title={t('update.label')} sub={describe()}>
      <button
        type="button"
        className="btn sm"
        onClick={checkForUpdates}
        {...((state === 'checking' || state === 'downloading') && BUSY_BUTTON)}
      >
        {t('update.action')}
      </button>
    </Row>
  )
}

interface LinkRowProps {
  name: 'support' | 'partnership' | 'website' | 'licenses'
  target: string
}

function LinkRow({ name, target }: LinkRowProps) {
  const { t } = useTexts()
  // The licences row passes false as its subtitle, so no `licenses.sub` text is looked up.
  return (
    <Row title={t(`${name}.label`)} sub={name !== 'licenses' && t(`${name}.sub`)}>
      <button type="button" className="btn sm" onClick={() => openExternal(target)}>
        {t(`${name}.action`)}
        <Icon name="external" size={13} />
      </button>
    </Row>
  )
}

function StatisticsRow() {
  const { t } = useTranslation('settings', { keyPrefix: 'account.analytics' })
  // The switch shows on while there is no snapshot or no stored value. A stored false is kept,
  // since `??` replaces null and undefined alone.
  const stored = useSettingsSnapshot()?.analyticsEnabled ?? true
  const statistics = useSavedSwitch(stored, kelo.setAnalyticsEnabled, 'setAnalyticsEnabled')
  return <SwitchRow title={t('label')} sub={t('sub')} {...statistics} />
}
