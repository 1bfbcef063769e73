/*
 * Shows a stored summary in an editor, with export and regenerate buttons. Text committed on blur
 * goes through summaryDrafts to saveSummary, and the draft read back by useDraft gives the editor
 * its content and key and tells whether the save failed. A failed draft raises an alert and can be
 * discarded with Escape.
 */
import { BUSY_BUTTON, Icon, SummaryEditor } from '@kelo/ui'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { tipLabel } from '../../../components/tooltip/tip.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { useDraft } from '../drafts.ts'
import { ExportButtons } from '../export/ExportButtons.tsx'
import { Sheet, SheetAlert } from '../Sheet.tsx'
import { SummaryError } from './SummaryError.tsx'
import { summaryDrafts } from './summaryDrafts.ts'
import type { GenerationProps } from './useSummaryGeneration.ts'

// A summary counts as viewed once in a run of the application.
const viewed = new Set<string>()

export function SummarySheet(props: GenerationProps & { summary: string }) {
  const { meeting, generation, summary } = props
  const { t } = useTranslation('meetingDetail')
  const { saveSummary, track } = useAppActions()
  // Without an account only the regenerate button is disabled; the summary is still shown and can
  // be exported.
  const hasAccount = useAppState((s) => s.auth !== null)
  // A newly generated summary supersedes the draft, and isSuperseded() below then keeps the
  // unmounting editor from committing its old text over the new one.
  const draft = useDraft(summaryDrafts, meeting.id, summary)

  useEffect(() => {
    // The set lives outside the component, so closing the sheet and coming back sends no second
    // event for the same meeting.
    if (!viewed.has(meeting.id)) track('summary_viewed')
    viewed.add(meeting.id)
  }, [meeting.id, track])

  // Resolves to true once stored and to false on failure, so the drafts get the outcome as a value
  // instead of a rejection.
  const save = (markdown: string) =>
    summaryDrafts.save(meeting.id, markdown, () =>
      saveSummary(meeting.id, markdown).then(
        () => true,
        () => false,
      ),
    )

  const actions = (
    <>
      <ExportButtons
        text={() => draft.exported}
        fileName={t('summaryDownloadName', { title: meeting.title })}
      />
      <button
        type="button"
        className="icon-btn"
        disabled={!hasAccount}
        {...tipLabel(t('regenerateSummary'))}
        onClick={generation.askToRegenerate}
        {...(generation.phase.name === 'busy' && BUSY_BUTTON)}
      >
        <Icon name="refresh" size={15} />
      </button>
    </>
  )

  return (
    <Sheet caption={t('tabSummary')} actions={actions}>
      <SummaryEditor
        key={draft.editorKey}
        value={summary}
        draft={draft.content}
        ariaLabel={t('tabSummary')}
        onBlurCommit={save}
        shouldCommitOnUnmount={() => !draft.isSuperseded()}
        // A save still under way is not taken back, and must be able to report its failure.
        onEscape={() => draft.failed && summaryDrafts.discard(meeting.id)}
      />
      {draft.failed && <SheetAlert>{t('saveSummaryError')}</SheetAlert>}
      <SummaryError phase={generation.phase} />
    </Sheet>
  )
}
