/*
 * Shows which meetings accompany the next question and lets the user change that. Both components
 * read the same open meeting and switch the same flag, so the open meeting appears either as a
 * chip or as the button that adds it back, never as both.
 */
import { Icon } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { MeetingChip } from '../MeetingChip.tsx'
import { useAgentActions, useAgentState, useOpenMeeting } from '../useAgent.tsx'

/** The meetings that will go with the next question. */
export function ContextChips() {
  const { t } = useTranslation('agentPanel')
  const { setUsesOpenMeeting, detachMeeting } = useAgentActions()
  const { title = '', contextOn } = useOpenMeeting()
  const attached = useAgentState((state) => state.attachedMeetings)
  // Returns nothing at all, so that no empty row is left above the field.
  if (!contextOn && attached.length === 0) return null

  return (
    <div className="agent-chips">
      {contextOn && (
        <MeetingChip
          isContext
          name={title}
          remove={{
            label: t('removeMeetingContextAriaLabel'),
            onClick: () => setUsesOpenMeeting(false),
          }}
        />
      )}
      {attached.map(({ id, title: name }) => (
        <MeetingChip
          key={id}
          name={name}
          remove={{ label: t('removeFileAriaLabel'), onClick: () => detachMeeting(id) }}
        />
      ))}
    </div>
  )
}

export function AddContextButton() {
  const { t } = useTranslation('agentPanel')
  const { setUsesOpenMeeting } = useAgentActions()
  const { title, contextOn } = useOpenMeeting()
  // An undefined title means that no meeting is open. An open meeting with an empty title still
  // gets the button.
  if (title === undefined || contextOn) return null

  return (
    <button type="button" className="agent-quiet" onClick={() => setUsesOpenMeeting(true)}>
      <Icon name="plus" size={13} />
      <span className="ellipsis">{t('addContextButton', { title })}</span>
    </button>
  )
}
