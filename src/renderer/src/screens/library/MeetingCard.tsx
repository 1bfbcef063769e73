/*
 * Draws one meeting as a card and wires its controls to the store's actions. An empty button with
 * an accessible name opens the meeting, and the title, badges, facts and tags sit beside it, not
 * inside it, so that their own buttons are not nested in another. Deleting goes through a dialog
 * that the title's delete button calls up.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { classNames, Icon } from '@kelo/ui'
import { memo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'
import { DeletionDialog } from '../../components/modal/DeletionDialog.tsx'
import { TagEditor } from '../../components/tags/TagEditor.tsx'
import { passToNextRow } from '../../lib/browser/focusKeeper.ts'
import { isDocument } from '../../lib/meetings/meetingFacts.ts'
import { useAppActions } from '../../state/useApp.ts'
import { CardMeta, StatusBadges } from './CardFacts.tsx'
import { CardTitle } from './CardTitle.tsx'

/**
 * `memo` compares `meeting` by reference. A change must therefore arrive as a new object; one made
 * in place would not redraw the card.
 */
export const MeetingCard = memo(function MeetingCard({ meeting }: { meeting: ListedMeeting }) {
  const { t } = useTranslation('library')
  const { openMeeting, deleteMeeting, setMeetingTags, searchTag } = useAppActions()
  // The dialog is mounted only while this is true, and beside the article rather than in it. Here
  // only `onCancel` sets it back.
  const [confirming, setConfirming] = useState(false)
  const { id, title } = meeting
  // Decides the icon, its colour and the wording of the deletion dialog.
  const isNote = isDocument(meeting)

  return (
    <>
      <article ref={passToNextRow} className="card meeting-card" aria-label={title}>
        <button
          type="button"
          className="meeting-card-open"
          aria-label={t('card.openAria', { title })}
          data-coach={id === DEMO_MEETING_ID ? 'demo' : undefined}
          onClick={() => openMeeting(id)}
        />
        <span className={classNames('ic', isNote && 'sage')}>
          <Icon name={isNote ? 'doc' : 'mic'} size={18} />
        </span>
        <div className="meeting-card-head">
          <CardTitle meeting={meeting} onDelete={() => setConfirming(true)} />
          <StatusBadges meeting={meeting} />
        </div>
        <CardMeta meeting={meeting} />
        <TagEditor
          tags={meeting.tags}
          onChange={(change) => setMeetingTags(id, change)}
          onTagClick={searchTag}
        />
      </article>
      {confirming && (
        <DeletionDialog
          title={t('deleteConfirm.title')}
          sub={t(isNote ? 'deleteConfirm.bodyNote' : 'deleteConfirm.body', { title })}
          onDelete={() => deleteMeeting(id)}
          onCancel={() => setConfirming(false)}
        />
      )}
    </>
  )
})
