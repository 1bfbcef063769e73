/*
 * Lists the connections from useCalendarConnections and runs their deletion, which needs a
 * confirmation first. A row's delete button only marks the connection; confirming calls the
 * bridge, then drops the event titles kept for it and reads the list again. Changes made by a row
 * lead to the same new read.
 */
import type { CalendarConnectionSummary } from '@kelo/validation'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { ConfirmDeleteModal } from '../../../components/modal/ConfirmDeleteModal.tsx'
import { logFailure } from '../../../lib/errors/logFailure.ts'
import { useAppActions } from '../../../state/useApp.ts'
import { calendarBridge } from '../data/calendarBridge.ts'
import { useCalendarConnections } from '../data/useCalendarConnections.ts'
import { AddCalendarButton } from './AddCalendarButton.tsx'
import { ConnectionRow } from './ConnectionRow.tsx'

/** The connected calendars as the settings show them: to refresh, rename, delete and add. */
export function CalendarConnectionsList({ onAddClick }: { onAddClick?: () => void }) {
  const { t } = useTranslation('calendar', { keyPrefix: 'connections' })
  const { forgetEventTitles } = useAppActions()
  const { items: connections, loading, failed, refetch } = useCalendarConnections()
  // Doubles as the modal's open state: the confirmation is shown while a connection is held here.
  const [pendingDelete, setPendingDelete] = useState<CalendarConnectionSummary | null>(null)
  // Kept apart from the pending connection, so that "failed" outlasts the modal and its notice can
  // appear above the list.
  const [deletion, setDeletion] = useState<'idle' | 'running' | 'failed'>('idle')

  async function disconnect({ connectionId }: CalendarConnectionSummary) {
    // Also takes away the notice of an earlier failed deletion.
    setDeletion('running')
    try {
      // The steps below run only if the bridge succeeds. After a failure the titles stay, as the
      // calendar may still be connected.
      await calendarBridge().disconnect({ connectionId })
      forgetEventTitles(connectionId)
      setDeletion('idle')
      refetch()
    } catch (error) {
      logFailure('disconnect')(error)
      setDeletion('failed')
    }
    // Reached after success and failure alike, so the modal closes either way and a failure is
    // told in the list.
    setPendingDelete(null)
  }

  // Rows depend on the items alone, so a failed read adds a notice without hiding the rows still
  // held. The empty text needs a finished, successful read.
  return (
    <div className="cal-connections">
      {failed && (
        <p className="notice danger" role="alert">
          {t('errors.loadFailed')}
        </p>
      )}
      {deletion === 'failed' && (
        <p className="notice danger" role="alert">
          {t('errors.deleteFailed')}
        </p>
      )}
      {connections.length === 0 && !loading && !failed && <p className="set-hint">{t('empty')}</p>}
      {connections.length > 0 && (
        <>
          <h4 className="eyebrow">{t('groupTitle')}</h4>
          <ul className="cal-conn-list">
            {connections.map((connection) => (
              <ConnectionRow
                key={connection.connectionId}
                connection={connection}
                onChanged={refetch}
                onDelete={() => setPendingDelete(connection)}
              />
            ))}
          </ul>
        </>
      )}
      <AddCalendarButton
        className="link-btn"
        label={t('addPrimary')}
        connectionCount={connections.length}
        onAdd={() => onAddClick?.()}
      />

      {pendingDelete && (
        <ConfirmDeleteModal
          title={t('delete.confirmTitle')}
          sub={t('delete.confirmSub', { name: pendingDelete.name })}
          cancelLabel={t('delete.cancel')}
          confirmLabel={t('delete.confirm')}
          deletingLabel={t('delete.deleting')}
          busy={deletion === 'running'}
          onCancel={() => setPendingDelete(null)}
          onConfirm={() => disconnect(pendingDelete)}
        />
      )}
    </div>
  )
}
