/*
 * Shows one meeting's text, or whatever takes its place until there is some. The tab goes through
 * the states in which there is nothing to edit and passes on only a whole meeting, whose segments
 * the sheet's hooks need. Inside the sheet a single draft from useTranscriptEditing feeds the
 * plain editor, the speaker view and the export, so all three work on the same text. The cast, the
 * editor handle, the view choice and the split count come from the parent and are passed down.
 */
import { isWhole, type ListedMeeting, type Meeting } from '@kelo/shared-types'
import { TranscriptEditor, type TranscriptEditorHandle } from '@kelo/ui'
import type { RefObject } from 'react'
import { useTranslation } from 'react-i18next'
import {
  documentText,
  formatTranscriptWithSpeakers,
} from '../../../../../shared/meetings/transcriptText.ts'
import { LoadFailed } from '../../../components/cloud/LoadFailed.tsx'
import {
  isDocument,
  isSpeechless,
  isSplit,
  isTranscribed,
} from '../../../lib/meetings/meetingFacts.ts'
import { hasFailed } from '../../../state/loaded.ts'
import { useAppState } from '../../../state/useApp.ts'
import { ExportButtons } from '../export/ExportButtons.tsx'
import { isSplitAutomatic, isSplitUnderWay, isSplitWaiting } from '../meetingJobs.ts'
import { NoSpeechCard, Sheet, SheetAlert } from '../Sheet.tsx'
import { QueuedSplit, SplitOffer } from './SplitControls.tsx'
import { SpeakerView } from './speakers/SpeakerView.tsx'
import type { Cast } from './speakers/useCast.ts'
import { UntranscribedCard } from './UntranscribedCard.tsx'
import { useReveal } from './useReveal.ts'
import { useTranscriptEditing } from './useTranscriptEditing.ts'
import type { TranscriptLoad } from './useTranscriptLoad.ts'
import './transcript.css'

const textName = (meeting: ListedMeeting) => (isDocument(meeting) ? 'tabNote' : 'tabTranscript')

interface SheetProps {
  meeting: Meeting
  cast: Cast
  /** Holds the editor of whichever view is on screen. */
  editor: RefObject<TranscriptEditorHandle | null>
  audioGone: boolean
  /**
   * Counts only once the meeting is split. Before that the plain editor is used, whichever value
   * this has.
   */
  plainText: boolean
  onPlainText: (on: boolean) => void
  splitCount: number | null
  onSplitCount: (count: number | null) => void
}

/**
 * The tab's meeting may still lack its text while the sheet's may not, so that one prop is left
 * out and declared anew.
 */
interface TranscriptTabProps extends Omit<SheetProps, 'meeting'> {
  meeting: ListedMeeting
  transcriptLoad: TranscriptLoad
}

export function TranscriptTab({ meeting, transcriptLoad, ...props }: TranscriptTabProps) {
  // The order matters: a meeting with no transcript, or with no speech in it, gets its card before
  // anyone waits for a text to load.
  if (!isTranscribed(meeting)) return <UntranscribedCard meeting={meeting} />
  if (isSpeechless(meeting)) return <NoSpeechCard />
  // Also narrows the type: below this line the meeting is a Meeting, as TranscriptSheet requires.
  if (!isWhole(meeting)) return <AwaitedSheet meeting={meeting} {...transcriptLoad} />
  return <TranscriptSheet meeting={meeting} {...props} />
}

/**
 * Loading has no success value. When the text arrives the meeting itself becomes whole, and the
 * tab stops rendering this sheet.
 */
function AwaitedSheet({ meeting, load, retry }: TranscriptLoad & { meeting: ListedMeeting }) {
  const { t } = useTranslation('meetingDetail')
  return (
    <Sheet caption={t(textName(meeting))}>
      {hasFailed(load) ? (
        <LoadFailed what="transcript" load={load} retry={retry} />
      ) : (
        <p className="transcript-splitting transcript-awaited">
          <span className="spinner" />
        </p>
      )}
    </Sheet>
  )
}

function TranscriptSheet(props: SheetProps) {
  const { meeting, cast, editor, audioGone, plainText, onPlainText, splitCount, onSplitCount } =
    props
  const { t } = useTranslation('meetingDetail')
  // Locks the plain editor and withdraws the split offer for as long as it holds.
  const splitting = useAppState((s) => isSplitUnderWay(meeting, s))
  const splittingByItself = useAppState((s) => isSplitAutomatic(meeting, s))
  const splitWaiting = useAppState((s) => isSplitWaiting(meeting, s))
  const editing = useTranscriptEditing(meeting)
  const reveal = useReveal(meeting)

  const name = t(textName(meeting))
  const split = isSplit(meeting)
  // A split meeting can still be read as plain text, so this, and not split alone, picks both the
  // view and the export format.
  const bySpeakers = split && !plainText
  // Documents have no speakers to tell apart, and a split cannot be offered once the audio is
  // gone.
  const canSplit = !split && !splitting && !isDocument(meeting) && !audioGone
  const count = cast.shown.length

  // Reads the draft's exported segments, not meeting.segments, and follows the view on screen:
  // turns with names by speakers, otherwise the bare texts joined by spaces, so "Good" and
  // "morning" become "Good morning".
  function exportText() {
    if (isDocument(meeting)) return documentText(editing.exported)
    return bySpeakers
      ? formatTranscriptWithSpeakers(editing.exported, cast.nameOf)
      : editing.exported.map(({ text }) => text).join(' ')
  }

  function body() {
    // Checked before the notice below, so a meeting that is already split keeps its turns on
    // screen.
    if (bySpeakers) {
      return <SpeakerView {...{ meeting, cast, editor, editing, reveal }} />
    }
    // An automatic split takes the editor's place with a notice. Under any other split the editor
    // stays visible but read-only.
    if (splittingByItself) {
      return (
        <p role="status" className="transcript-splitting muted">
          <span className="spinner" /> {t('splittingBySpeakers')}
        </p>
      )
    }
    return (
      <TranscriptEditor
        key={editing.editorKey}
        ref={editor}
        {...editing.editorProps}
        ariaLabel={name}
        speakerName={cast.nameOf}
        variant={isDocument(meeting) ? 'note' : 'plain'}
        isPlainText={meeting.isPlainText}
        // A split rebuilds the text from the recognised words, so an edit made now would vanish.
        readOnly={splitting}
      />
    )
  }

  // With three speakers shown, the caption is the name, a dot, and 3 with the plural form that
  // count selects. Export is disabled when no segment has any text, which includes an empty list.
  return (
    <Sheet
      caption={split ? `${name} · ${count} ${t('participant', { count })}` : name}
      actions={
        <>
          {split && <ViewSwitch plainText={plainText} onChange={onPlainText} />}
          <ExportButtons
            text={exportText}
            fileName={t('transcriptDownloadName', { title: meeting.title })}
            disabled={editing.exported.every(({ text }) => text === '')}
          />
        </>
      }
    >
      {canSplit && (
        <SplitOffer meetingId={meeting.id} count={splitCount} onCountChange={onSplitCount} />
      )}
      {splitWaiting && <QueuedSplit meetingId={meeting.id} />}
      {body()}
      {editing.failed && <SheetAlert>{t('saveTranscriptError')}</SheetAlert>}
    </Sheet>
  )
}

/**
 * Keeps no state of its own: the pressed button follows plainText, and a click only reports the
 * wanted view.
 */
function ViewSwitch(props: { plainText: boolean; onChange: (plainText: boolean) => void }) {
  const { plainText, onChange } = props
  const { t } = useTranslation('meetingDetail')
  return (
    <div className="segmented">
      <button type="button" aria-pressed={!plainText} onClick={() => onChange(false)}>
        {t('bySpeakers')}
      </button>
      <button type="button" aria-pressed={plainText} onClick={() => onChange(true)}>
        {t('plainText')}
      </button>
    </div>
  )
}
