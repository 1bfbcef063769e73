/*
 * Opens the share dialog for a meeting and shows the mark of its last share. A press first records
 * the state of the button, then gets pending corrections stored, and only then opens the dialog or
 * leads to the tab whose text is not stored yet. The dialog reports back through callbacks: a
 * finished share is marked on the meeting, and a guest is passed on to sign-in.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { Icon, type TranscriptEditorHandle } from '@kelo/ui'
import { type RefObject, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useScreenBeneath } from '../../../components/overlay/dismissal.ts'
import { tipReason } from '../../../components/tooltip/tip.ts'
import { logFailure } from '../../../lib/errors/logFailure.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { lastShareOf, shareButtonState } from '../../share/rules.ts'
import { ShareDraftModal } from '../../share/ShareDraftModal.tsx'
import { summaryDrafts } from '../summary/summaryDrafts.ts'
import { isTranscriptStored } from '../transcript/useTranscriptEditing.ts'

/**
 * The states as the tracking event spells them.
 */
const SHARE_STATE_PARAM = {
  ready: 'ready',
  guest: 'guest',
  noText: 'no_text',
  noEvent: 'no_event',
} as const

/**
 * Null lets the press go through. That includes guests, who get the same dialog with a way to sign
 * in.
 */
const WHY_UNAVAILABLE = {
  ready: null,
  guest: null,
  noText: 'disabledNoText',
  noEvent: 'disabledNoEvent',
} as const

interface ShareButtonProps {
  meeting: ListedMeeting
  transcriptEditor: RefObject<TranscriptEditorHandle | null>
}

/** An unavailable button stays pressable, so that it can be reached and tell its reason. */
export function ShareButton({ meeting, transcriptEditor }: ShareButtonProps) {
  const { t } = useTranslation('share')
  const { track, markShared, requestSignIn, setMeetingTab } = useAppActions()
  const isGuest = useAppState((s) => !s.signedIn)
  const [open, setOpen] = useState(false)
  useScreenBeneath(() => setOpen(false))
  const state = shareButtonState(meeting, isGuest)
  const reason = WHY_UNAVAILABLE[state]

  // Tracking comes before the check for a reason, so presses on an unavailable button are counted
  // as well. If no transcript editor is mounted, the optional chain skips both the flush and its
  // catch, and the checks below still run.
  async function press() {
    track('share_opened', { state: SHARE_STATE_PARAM[state] })
    if (reason) return
    // The letter is made from what is stored, so every correction has to get there first. One that
    // cannot be saved is shown in place of the dialog, beside the reason.
    await transcriptEditor.current?.flush().catch(logFailure('transcript flush before share'))
    // These checks, not the outcome of the flush, decide whether the dialog may open. The
    // transcript is asked first: with both texts unsaved, its tab is the one shown.
    if (!(await isTranscriptStored(meeting))) setMeetingTab('transcript')
    else if (!(await summaryDrafts.isStored(meeting.id))) setMeetingTab('summary')
    else setOpen(true)
  }

  // Closes the dialog before sign-in is requested, so the two are not open together.
  function signIn() {
    track('share_guest_signin')
    setOpen(false)
    requestSignIn()
  }

  return (
    <>
      <button
        type="button"
        className="btn sm meeting-share"
        aria-label={t('buttonAria')}
        aria-disabled={reason !== null}
        {...tipReason(reason && t(reason))}
        onClick={press}
      >
        <Icon name="mail" size={14} />
        {t('button')}
      </button>
      {open && (
        <ShareDraftModal
          meeting={meeting}
          isGuest={isGuest}
          onClose={() => setOpen(false)}
          onSignIn={signIn}
          onShared={(count) => markShared(meeting.id, count)}
        />
      )}
    </>
  )
}

/**
 * Draws nothing when there is no last share to tell of; otherwise that value fills in the
 * translated sentence.
 */
export function ShareMark({ meeting }: { meeting: ListedMeeting }) {
  const { t, i18n } = useTranslation('share')
  const lastShare = lastShareOf(meeting, i18n.language)
  if (!lastShare) return null
  return (
    <p className="meeting-share-mark">
      <Icon name="check" size={14} />
      {t('mark', lastShare)}
    </p>
  )
}
