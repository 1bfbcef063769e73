/*
 * Offers the save and delete buttons of a meeting's audio. Saving and deleting each keep their own
 * progress state. Deletion goes from 'none' to 'asking' to 'running' and back to 'none', and in
 * the two later steps DeleteQuestion replaces both buttons. The result of a deletion leaves this
 * component through the shared playback and through the audio object, which the rest of the
 * meeting screen reads as well.
 */
import { BUSY_BUTTON, classNames, Icon } from '@kelo/ui'
import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { tip, tipLabel } from '../../../components/tooltip/tip.ts'
import { once } from '../../../lib/browser/doubleClick.ts'
import { useSaid } from '../../../lib/speech.ts'
import { useFeedback } from '../../../lib/useFeedback.ts'
import { playback } from '../../../playback/playback.ts'
import { useAppActions } from '../../../state/useApp.ts'
import type { MeetingAudio } from './useMeetingAudio.ts'

interface AudioActionsProps {
  meetingId: string
  audio: MeetingAudio
  canDelete: boolean
}

/** Saves a copy of the audio, or deletes it after a question asked in the buttons' place. */
export function AudioActions({ meetingId, audio, canDelete }: AudioActionsProps) {
  const { t } = useTranslation(['audioPlayer', 'meetingDetail'])
  const { saveMeetingAudio, deleteMeetingAudio } = useAppActions()
  const deleteButton = useRef<HTMLButtonElement>(null)
  const [deletion, setDeletion] = useState<'none' | 'asking' | 'running'>('none')
  const [saving, setSaving] = useState(false)
  const [saveFailure, showSaveFailure] = useFeedback<'meetingDetail:downloadError'>()
  useSaid(saveFailure && t(saveFailure))
  // Both buttons are disabled in every other status, including while the file is still being
  // checked.
  const ready = audio.status === 'present'

  async function save() {
    setSaving(true)
    try {
      await saveMeetingAudio(meetingId)
    } catch (error) {
      console.error('Kelo: saveMeetingAudio failed', error)
      // The failure shows on the button itself, as its icon and its tooltip. The error is caught
      // here, so the line after the catch ends the busy state in either case.
      showSaveFailure('meetingDetail:downloadError')
    }
    setSaving(false)
  }

  async function remove() {
    setDeletion('running')
    try {
      // Only a truthy answer counts as deleted. After a falsy one or an error the status stays as
      // it was, and the buttons return.
      if (await deleteMeetingAudio(meetingId)) {
        // The sound is stopped first, so the player is not left playing audio that the screen
        // already calls gone.
        playback.stopIfMeeting(meetingId)
        audio.markDeleted()
      }
    } catch (error) {
      console.error('Kelo: deleteMeetingAudio failed', error)
    }
    setDeletion('none')
  }

  function keepAudio() {
    // The delete button is not in the page while the question is shown, so its ref is null.
    // flushSync renders it at once; with an ordinary batched update the focus call below would
    // find nothing.
    flushSync(() => setDeletion('none'))
    deleteButton.current?.focus()
  }

  if (deletion !== 'none') {
    return <DeleteQuestion busy={deletion === 'running'} onCancel={keepAudio} onConfirm={remove} />
  }

  return (
    <>
      <button
        type="button"
        className={classNames('icon-btn', saveFailure && 'failed')}
        disabled={!ready}
        {...(saving
          ? { ...tip(t('saving')), 'aria-label': t('savingAriaLabel') }
          : tipLabel(t(saveFailure ?? 'downloadTitle')))}
        onClick={save}
        {...(saving && BUSY_BUTTON)}
      >
        {saving ? (
          <span className="spinner" />
        ) : (
          <Icon name={saveFailure ? 'x' : 'download'} size={15} />
        )}
      </button>
      {canDelete && (
        <button
          ref={deleteButton}
          type="button"
          className="icon-btn audio-delete"
          disabled={!ready}
          aria-label={t('deleteAudioAriaLabel')}
          {...tip(t('deleteAudioTitle'))}
          onClick={() => setDeletion('asking')}
        >
          <Icon name="trash" size={15} />
        </button>
      )}
    </>
  )
}

interface DeleteQuestionProps {
  busy: boolean
  onCancel: () => void
  onConfirm: () => void
}

/**
 * Defined outside the component to stay the same function between renders. React calls a new ref
 * function again on each render, which would pull the focus back to Cancel when busy changes.
 */
const focusOnMount = (button: HTMLButtonElement | null) => button?.focus()

/**
 * Cancel takes the focus on opening, so pressing Enter straight away keeps the audio. Its
 * description repeats the question for a screen reader, which would otherwise land on the bare
 * word.
 */
function DeleteQuestion({ busy, onCancel, onConfirm }: DeleteQuestionProps) {
  const { t } = useTranslation(['audioPlayer', 'common'])
  const question = t('confirmDeleteQuestion')
  return (
    <div className="audio-question" data-focus-heir="[role=tab][aria-selected=true]">
      {question}
      <button
        ref={focusOnMount}
        type="button"
        className="btn sm"
        disabled={busy}
        aria-description={question}
        onClick={onCancel}
      >
        {t('common:cancel')}
      </button>
      <button
        type="button"
        className="btn sm danger"
        onClick={once(onConfirm)}
        {...(busy && BUSY_BUTTON)}
      >
        {busy && <span className="spinner" />}
        {t(busy ? 'common:deleting' : 'common:delete')}
      </button>
    </div>
  )
}
