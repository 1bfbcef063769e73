/*
 * Shows the sidebar button for an app update, with label, icon and click action all picked by one
 * value, the offer. That value is worked out from the whole app state, so a running import or
 * recording can hide the button while the updater itself stays unchanged. Spoken news of a
 * download takes a separate path: it follows the raw updater state and goes on while no button is
 * rendered.
 */
import { classNames, Icon, type IconName } from '@kelo/ui'
import { useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { tip } from '../../../components/tooltip/tip.ts'
import { currentLocale } from '../../../i18n/i18n.ts'
import { siteLink } from '../../../lib/browser/siteLink.ts'
import { say } from '../../../lib/speech.ts'
import type { State } from '../../../state/appStore.ts'
import { isImportBusy, isRecordingBusy } from '../../../state/updater.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { openExternal } from '../../../state/window/openExternal.ts'

/**
 * The keys are also the list of states that can be offered, so a new one needs an action and a
 * translation too.
 */
const ICONS = {
  available: 'download',
  downloading: 'download',
  ready: 'check',
  blocked: 'folder',
  error: 'alert',
} satisfies Record<string, IconName>

/** What the pill has to offer now, if anything. */
function offerOf(app: State): keyof typeof ICONS | null {
  const { state, errorKind } = app.updater
  // A busy import hides even a ready update, whereas a busy recording hides the others but not
  // that one.
  if (state === 'idle' || state === 'checking' || isImportBusy(app)) return null
  if (state === 'error' && errorKind !== 'signature') return null
  // Installing asks first when a recording is at risk, so a ready update may stay in sight.
  return state === 'ready' || !isRecordingBusy(app) ? state : null
}

/** Says that the download has begun, and how it ended. */
function useDownloadNews(): void {
  const { t } = useTranslation('sidebar')
  const state = useAppState((app) => app.updater.state)
  const wasDownloading = useRef(false)
  useEffect(() => {
    const isDownloading = state === 'downloading'
    // Speaks on entering the download and on the first state after it: available, downloading,
    // ready gives two messages, idle to available none. Progress is no dependency, so a moving
    // percentage is not read out.
    if ((isDownloading || wasDownloading.current) && state !== 'idle' && state !== 'checking')
      say(t(`update.${state}`, { pct: 0 }))
    // Has to follow the check, which needs the value from the previous run.
    wasDownloading.current = isDownloading
  }, [state, t])
}

export function UpdatePill() {
  const { t } = useTranslation('sidebar')
  const { downloadUpdate, installUpdate, moveToApplications } = useAppActions()
  const offer = useAppState(offerOf)
  const { version, progressPct = 0 } = useAppState((state) => state.updater)
  // Stands before the early return, since hooks must run in the same order on each render.
  useDownloadNews()
  if (!offer) return null

  const label = t(`update.${offer}`, { pct: progressPct })
  const act = {
    available: downloadUpdate,
    downloading: undefined,
    ready: installUpdate,
    blocked: moveToApplications,
    error: () => openExternal(siteLink('/download', currentLocale())),
  }[offer]

  return (
    <button
      type="button"
      className={`update-pill sidebar-fades update-${offer}`}
      disabled={!act}
      {...tip(label)}
      onClick={act}
    >
      <Icon name={ICONS[offer]} size={16} />
      <span className="account-lines">
        <span className={classNames(offer === 'available' && 'ellipsis')}>{label}</span>
        {version && <span className="sidebar-subline">{t('update.version', { version })}</span>}
      </span>
      {act && <Icon name="chevronRight" size={14} />}
    </button>
  )
}
