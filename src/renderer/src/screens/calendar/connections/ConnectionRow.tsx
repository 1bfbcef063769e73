/*
 * Renders one connected calendar as a list item: its name and host, its sync state, and buttons to
 * refresh, rename and delete it. Renaming swaps the title for an inline field, and the outcome of
 * the request decides whether an error line appears. The row keeps only the state of the edit. The
 * connection itself comes from the parent, which hears of a rename or refresh through `onChanged`
 * and takes over the deletion through `onDelete`.
 */
import { Icon } from '@kelo/ui'
import {
  CALENDAR_NAME_MAX,
  type CalendarConnectionSummary,
  type CalendarRenameRequest,
} from '@kelo/validation'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { ErrorLine } from '../../../components/ErrorLine.tsx'
import { InlineField } from '../../../components/inlineField/InlineField.tsx'
import { tip, tipIfClipped } from '../../../components/tooltip/tip.ts'
import { formatLocale } from '../../../i18n/i18n.ts'
import { passToNextRow } from '../../../lib/browser/focusKeeper.ts'
import { logFailure } from '../../../lib/errors/logFailure.ts'
import { calendarBridge } from '../data/calendarBridge.ts'
import { displayDomain } from './displayDomain.ts'
import { RefreshButton } from './RefreshButton.tsx'

/**
 * Looked up by status and then by transport, as the advice differs for a link and an account: an
 * `error` on `caldav` shows `status.error` with the text of `reauth.error`.
 */
const TROUBLES = {
  'needs-reauth': { label: 'status.needsReauth', ics: 'reauth.ics', caldav: 'reauth.caldav' },
  error: { label: 'status.error', ics: 'reauth.icsError', caldav: 'reauth.error' },
} as const

const SYNC_TIME: Intl.DateTimeFormatOptions = {
  day: 'numeric',
  month: 'short',
  hour: '2-digit',
  minute: '2-digit',
}

function ConnectionState({ connection }: { connection: CalendarConnectionSummary }) {
  const { t, i18n } = useTranslation('calendar', { keyPrefix: 'connections' })
  const { status, transport, lastSyncedAt, syncNote } = connection
  // False for a connected calendar, so that neither the badge nor the advice is rendered.
  const trouble = status !== 'connected' && TROUBLES[status]
  // Without a sync time this stays empty, and the "updated" line is left out.
  const time =
    lastSyncedAt && new Date(lastSyncedAt).toLocaleString(formatLocale(i18n.language), SYNC_TIME)

  return (
    <p className="cal-conn-state">
      {trouble && (
        <>
          <span className="badge danger">
            <Icon name="alert" size={12} />
            {t(trouble.label)}
          </span>
          <span>{t(trouble[transport])}</span>
        </>
      )}
      {time && <span>{t('updatedAt', { time })}</span>}
      {syncNote === 'truncated' && <span>{t('truncatedNote')}</span>}
    </p>
  )
}

/**
 * Turns both kinds of failure into false: an answer other than `ok`, such as `not_found`, and a
 * rejection, which alone is logged. The bridge is fetched inside the `try` because it throws when
 * it is missing.
 */
async function requestRename(request: CalendarRenameRequest): Promise<boolean> {
  try {
    return (await calendarBridge().rename(request)).status === 'ok'
  } catch (error) {
    logFailure('rename')(error)
    return false
  }
}

interface ConnectionRowProps {
  connection: CalendarConnectionSummary
  onChanged: () => void
  onDelete: () => void
}

export function ConnectionRow({ connection, onChanged, onDelete }: ConnectionRowProps) {
  const { t } = useTranslation('calendar', { keyPrefix: 'connections' })
  const { connectionId, name, host } = connection
  const [editing, setEditing] = useState(false)
  // It outlasts an edit that is given up, since the name is then still the old one.
  const [failed, setFailed] = useState(false)

  // The new name is not kept here. The row shows `name` from its props, so the title changes only
  // when the parent passes an updated connection, which is why `onChanged` has to be called. The
  // returned outcome tells the field whether its commit went through; after a refusal the text can
  // be sent again.
  async function rename(newName: string): Promise<boolean> {
    const isRenamed = await requestRename({ connectionId, name: newName })
    setFailed(!isRenamed)
    if (isRenamed) onChanged()
    return isRenamed
  }

  // Takes away the message of an earlier attempt, which would otherwise stand beside the new edit.
  function startRename() {
    setFailed(false)
    setEditing(true)
  }

  return (
    <li ref={passToNextRow} className="cal-conn">
      <div className="cal-conn-text">
        <div className="cal-conn-title">
          {!editing ? (
            <>
              <b className="ellipsis" {...tipIfClipped(name)}>
                {name}
              </b>
              <span className="ellipsis" {...tipIfClipped(host)}>
                {displayDomain(host)}
              </span>
            </>
          ) : (
            <InlineField
              label={t('rename.label')}
              initial={name}
              maxLength={CALENDAR_NAME_MAX}
              onCommit={rename}
              onClose={() => setEditing(false)}
            />
          )}
        </div>
        <ErrorLine text={failed && t('rename.failed')} />
        <ConnectionState connection={connection} />
      </div>

      <RefreshButton connection={connection} onSettled={onChanged} />
      <button
        type="button"
        className="icon-btn"
        aria-label={t('renameAria', { name })}
        {...tip(t('rename.action'))}
        onClick={startRename}
      >
        <Icon name="edit" size={14} />
      </button>
      <button
        type="button"
        className="icon-btn cal-conn-delete"
        aria-label={t('deleteAria', { name })}
        {...tip(t('delete.action'))}
        onClick={onDelete}
      >
        <Icon name="trash" size={14} />
      </button>
    </li>
  )
}
