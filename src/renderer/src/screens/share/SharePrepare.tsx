/*
 * Collects everything a letter needs and asks for it to be prepared. Separate hooks hold the
 * recipients, the mail client and the running request, while the two content switches live here.
 * Both buttons send the same request and differ only in the target: copying, or the chosen client.
 * A success goes to `onPrepared`; a failure stays in the dialog, where it may also change which
 * button leads.
 */
import type { ListedMeeting, ShareMailClient } from '@kelo/shared-types'
import { BUSY_BUTTON, CloseButton, classNames, Icon } from '@kelo/ui'
import { SHARE_MAX_RECIPIENTS, type ShareClient } from '@kelo/validation'
import { useEffect, useId, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Modal } from '../../components/modal/Modal.tsx'
import { hasTranscript } from '../../lib/meetings/meetingFacts.ts'
import { RecipientList } from './RecipientList.tsx'
import { lastShareOf, meetingHasSummary } from './rules.ts'
import { ShareAlert } from './ShareAlert.tsx'
import { ClientRow, ContentRow } from './settingRows.tsx'
import { useMailClient } from './useMailClient.ts'
import { GENERIC_FAILURE, type PreparedShare, usePreparation } from './usePreparation.ts'
import { useRecipients } from './useRecipients.ts'

/** A content starts switched on where the meeting has it. */
function useContent(available: boolean) {
  // `available` sets only the starting value. A content that turns up later stays off until the
  // user switches it on.
  const [wanted, onChange] = useState(available)
  // Combined with `available`, so a content that the meeting has lost is never sent, whatever the
  // switch said.
  return { available, on: wanted && available, onChange }
}

interface SharePrepareProps {
  meeting: ListedMeeting
  onPickEvent: () => void
  onClose: () => void
  onPrepared: (prepared: PreparedShare) => void
}

/** Who gets the letter, what it carries and where it opens. */
export function SharePrepare(props: SharePrepareProps) {
  const { meeting, onPickEvent, onClose, onPrepared } = props
  const { t, i18n } = useTranslation('share')
  const titleId = useId()
  const recipients = useRecipients(meeting.id)
  const summary = useContent(meetingHasSummary(meeting))
  const transcript = useContent(hasTranscript(meeting))
  const [client, pickClient] = useMailClient()
  const { busy, failure, prepare, dismissFailure } = usePreparation(onPrepared)

  const lastShare = lastShareOf(meeting, i18n.language)
  const count = recipients.addresses.length
  const tooMany = count > SHARE_MAX_RECIPIENTS
  // The letter needs at least one recipient, no more than the limit, and at least one content.
  // With a limit of 1000, 1001 ticks block both buttons and 1000 do not.
  const canAct = count > 0 && !tooMany && (summary.on || transcript.on)
  // An unreadable attendee list comes first, because without it no letter can be prepared.
  const shownFailure = recipients.status === 'unavailable' ? GENERIC_FAILURE : failure
  // When the mail client did not open, copying becomes the primary action until the failure is
  // dismissed.
  const leadsWithCopy = failure?.kind === 'openFailed'

  // A failure hands the focus of the pressed action to the way on.
  const actions = useRef<HTMLDivElement>(null)
  // Runs after the render, when `.primary` already marks the new leading button. After
  // `openFailed` the focus thus moves from the open button to the copy button.
  useEffect(() => {
    // Focus that is outside the buttons is left alone, so a user who has moved on to the list is
    // not pulled back.
    if (!failure || !actions.current?.contains(document.activeElement)) return
    actions.current.querySelector<HTMLElement>('.primary')?.focus()
  }, [failure])

  // The failure belongs to the earlier choice, so picking a client drops it and the open button
  // leads again.
  function changeClient(next: ShareMailClient) {
    pickClient(next)
    dismissFailure()
  }

  // `BUSY_BUTTON` is spread last, so that its props win over those set before it while a request
  // runs.
  const action = (target: ShareClient, isPrimary: boolean) => ({
    className: classNames('btn', isPrimary && 'primary'),
    disabled: !canAct,
    onClick: () =>
      prepare({
        meetingId: meeting.id,
        recipients: recipients.addresses,
        includeSummary: summary.on,
        includeTranscript: transcript.on,
        client: target,
      }),
    ...(busy && BUSY_BUTTON),
  })

  // Both ways of closing are held back while busy, so the dialog is still there for the answer.
  // The `-repeat` id in the description matches nothing until the meeting has been shared once.
  return (
    <Modal
      className="share-dialog"
      labelledBy={titleId}
      describedBy={`${titleId}-sub ${titleId}-repeat`}
      onClose={() => busy || onClose()}
    >
      <div className="share-head">
        <h2 id={titleId}>{t('title')}</h2>
        <CloseButton
          className="set-close"
          aria-label={t('close')}
          disabled={busy}
          onClick={() => onClose()}
        />
        <p id={`${titleId}-sub`} className="muted">
          {t('sub')}
        </p>
        {lastShare && (
          <p id={`${titleId}-repeat`} className="share-repeat">
            <Icon name="clock" size={14} />
            {t('repeat', lastShare)}
          </p>
        )}
      </div>

      <RecipientList recipients={recipients} onPickEvent={onPickEvent} />

      <div className="share-settings">
        <ContentRow
          icon="sparkle"
          label={t('summary')}
          hint={summary.available ? undefined : t('summaryMissing')}
          {...summary}
        />
        <ContentRow icon="clip" label={t('transcript')} {...transcript} />
        <ClientRow client={client} onChange={changeClient} />
      </div>

      {tooMany && (
        <p className="notice" role="status">
          <Icon name="info" size={16} />
          {t('tooMany', { max: SHARE_MAX_RECIPIENTS })}
        </p>
      )}
      {shownFailure && <ShareAlert failure={shownFailure} />}

      <div ref={actions} className="dialog-actions">
        <button type="button" {...action('copy', leadsWithCopy)}>
          {t('copyButton')}
        </button>
        <button type="button" {...action(client, !leadsWithCopy)}>
          {busy && <span className="spinner" />}
          {t('openButton')}
        </button>
      </div>
    </Modal>
  )
}
