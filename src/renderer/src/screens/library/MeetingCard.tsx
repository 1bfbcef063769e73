import type { Meeting } from '@kelo/shared-types'
import { classNames, Icon } from '@kelo/ui'
import { type KeyboardEvent, type MouseEvent, memo, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'
import { DeletionDialog } from '../../components/modal/DeletionDialog.tsx'
import { TagEditor } from '../../components/tags/TagEditor.tsx'
import { isDocument } from '../../lib/meetings/meetingFacts.ts'
import { useAppActions } from '../../state/useApp.ts'
import { CardMeta, StatusBadges } from './CardFacts.tsx'
import { CardTitle } from './CardTitle.tsx'

const onInnerControl = ({ target }: MouseEvent) =>
  target instanceof Element && target.closest('button, input, .tags-row') !== null

/** Makes the card a button, except where the controls inside it are. */
function useCardPress(open: () => void) {
  // A press that begins on a control and ends beside it, as in selecting text, clicks the card.
  const beganOnControl = useRef(false)
  return {
    onMouseDownCapture(event: MouseEvent) {
      beganOnControl.current = onInnerControl(event)
    },
    onClick(event: MouseEvent) {
      if (!beganOnControl.current && !onInnerControl(event)) open()
      beganOnControl.current = false
    },
    onKeyDown(event: KeyboardEvent) {
      if (event.target !== event.currentTarget || !['Enter', ' '].includes(event.key)) return
      event.preventDefault()
      open()
    },
  }
}

interface MeetingCardProps {
  meeting: Meeting
  /** Offered while a tag is being added. */
  allTags: readonly string[]
}

export const MeetingCard = memo(function MeetingCard({ meeting, allTags }: MeetingCardProps) {
  const { t } = useTranslation('library')
  const { openMeeting, deleteMeeting, setMeetingTags, searchTag } = useAppActions()
  const [confirming, setConfirming] = useState(false)
  const { id, title } = meeting
  const isNote = isDocument(meeting)
  const press = useCardPress(() => openMeeting(id))

  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: a button element may not hold other controls */}
      <div
        role="button"
        className="card meeting-card"
        tabIndex={0}
        aria-label={t('card.openAria', { title })}
        data-coach={id === DEMO_MEETING_ID ? 'demo' : undefined}
        {...press}
      >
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
          allTags={allTags}
          onChange={(tags) => setMeetingTags(id, tags)}
          onTagClick={searchTag}
        />
      </div>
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
