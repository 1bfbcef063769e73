/*
 * Puts the speaker chips above the turn editor and opens a menu on a turn to correct its speaker.
 * The editor reports which speakers its text contains, the cast narrows its list to them, and
 * chips, menu and participant limit all follow that list. Corrections go through
 * speakerOperations, which reach the editor by the shared ref. A finished merge restarts the
 * draft, giving the editor a new key and so a fresh instance.
 */
import type { Meeting } from '@kelo/shared-types'
import { type SpeakerClickInfo, TranscriptEditor, type TranscriptEditorHandle } from '@kelo/ui'
import { MAX_PARTICIPANTS } from '@kelo/validation'
import { type RefObject, useLayoutEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { SpeakerMenu } from '../../../../components/menus/SpeakerMenu.tsx'
import { useAppActions } from '../../../../state/useApp.ts'
import type { TranscriptEditing } from '../useTranscriptEditing.ts'
import { speakerOperations } from './operations.ts'
import { SpeakerChips } from './SpeakerChips.tsx'
import type { Cast } from './useCast.ts'
import './speakers.css'

interface SpeakerViewProps {
  meeting: Meeting
  cast: Cast
  editor: RefObject<TranscriptEditorHandle | null>
  editing: TranscriptEditing
  reveal: boolean
}

/** The transcript turn by turn, with everything that corrects who said what. */
export function SpeakerView({ meeting, cast, editor, editing, reveal }: SpeakerViewProps) {
  const { t } = useTranslation('meetingDetail')
  const { createSpeaker, mergeSpeakers } = useAppActions()
  // The clicked turn, with its trigger and anchor, or null while no menu is open. Clicking the
  // same trigger again closes the menu.
  const [turn, setTurn] = useState<SpeakerClickInfo | null>(null)
  const { reportLiveIds } = cast
  // Only the cleanup matters: on leaving, the live ids are withdrawn, so the cast goes back to the
  // speakers of the stored meeting. The setter is stable, so this does not run between renders.
  useLayoutEffect(() => () => reportLiveIds(null), [reportLiveIds])

  const operations = speakerOperations({
    meetingId: meeting.id,
    editor,
    createSpeaker,
    mergeSpeakers,
    onMerged: editing.restart,
    onFailure: cast.reportFailure,
  })
  // Counts the speakers in the current text, saved or not. At the limit the menu gives a reason in
  // place of a new speaker, though existing ones can still be picked.
  const full = cast.shown.length >= MAX_PARTICIPANTS

  function closeMenuAnd(act: () => unknown) {
    // The menu goes first, since the operations then move the focus to the turn's speaker, and
    // creating one has to wait for a save.
    setTurn(null)
    act()
  }

  return (
    <>
      <SpeakerChips meeting={meeting} cast={cast} reveal={reveal} onMerge={operations.merge} />
      <TranscriptEditor
        key={editing.editorKey}
        ref={editor}
        {...editing.editorProps}
        variant="speaker"
        ariaLabel={t('tabTranscript')}
        speakerName={cast.nameOf}
        speakerColor={cast.colorOf}
        revealTurns={reveal}
        endSec={meeting.durationMin > 0 ? meeting.durationMin * 60 : undefined}
        onSpeakersInDocChange={reportLiveIds}
        speakerMenuLabel={t('speakerMenu.changeSpeaker')}
        openSpeakerMenuFor={turn?.segmentId}
        onSpeakerClick={(clicked) => setTurn(clicked.trigger === turn?.trigger ? null : clicked)}
      />
      {turn && (
        <SpeakerMenu
          key={turn.segmentId}
          anchor={turn.anchor}
          trigger={turn.trigger}
          speakers={cast.shown}
          currentId={turn.speakerId}
          canGlue={turn.canGlue}
          createDisabledReason={
            full ? t('speakerMenu.newSpeakerLimit', { max: MAX_PARTICIPANTS }) : null
          }
          onPick={(speakerId) => closeMenuAnd(() => operations.reassign(turn.segmentId, speakerId))}
          onCreate={() => closeMenuAnd(() => operations.giveToNewSpeaker(turn.segmentId))}
          onGlue={() => closeMenuAnd(() => operations.glue(turn.segmentId))}
          onClose={() => setTurn(null)}
        />
      )}
    </>
  )
}
