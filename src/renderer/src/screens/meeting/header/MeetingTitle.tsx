/*
 * Shows the meeting's title and switches between reading it, its menu, the rename field and the
 * deletion dialog. One `mode` value decides which of these is on screen: the button opens the
 * menu, a menu item moves on to renaming or deleting, and closing any of them leads back to rest.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { Icon } from '@kelo/ui'
import { MEETING_TITLE_MAX } from '@kelo/validation'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { InlineField } from '../../../components/inlineField/InlineField.tsx'
import { FixedMenu } from '../../../components/menus/FixedMenu.tsx'
import { MenuItem } from '../../../components/menus/MenuItem.tsx'
import { useAppActions } from '../../../state/useApp.ts'
import { DeleteMeetingDialog } from './DeleteMeetingDialog.tsx'

/**
 * A single value instead of several flags, so the menu, the field and the dialog cannot be open at
 * once. The anchor exists just as long as the menu does.
 */
type Mode = { name: 'rest' | 'renaming' | 'deleting' } | { name: 'menu'; anchor: DOMRect }

/** The heading, with the menu that renames or deletes the meeting. */
export function MeetingTitle({ meeting }: { meeting: ListedMeeting }) {
  const { t } = useTranslation('meetingDetail')
  const { renameMeeting } = useAppActions()
  const [mode, setMode] = useState<Mode>({ name: 'rest' })
  // Given to the menu as the element to ignore, since the button closes an open menu by its own
  // click handler.
  const trigger = useRef<HTMLButtonElement>(null)
  const rest = () => setMode({ name: 'rest' })

  // While renaming, the heading row is hidden but not removed, so the button stays mounted and
  // `trigger` keeps pointing at it. The dialog can sit inside that row because deleting and
  // renaming exclude each other.
  return (
    <>
      {mode.name === 'renaming' && (
        <InlineField
          className="meeting-title-field"
          label={t('meetingTitleLabel')}
          initial={meeting.title}
          maxLength={MEETING_TITLE_MAX}
          // A refusal is logged where it happens, and shows as the old title coming back.
          onCommit={(title) => renameMeeting(meeting.id, title).catch(() => {})}
          onClose={rest}
        />
      )}
      <div className="meeting-title" hidden={mode.name === 'renaming'}>
        <h1>{meeting.title}</h1>
        <button
          ref={trigger}
          type="button"
          className="icon-btn"
          aria-label={t('meetingActionsLabel')}
          aria-haspopup="menu"
          aria-expanded={mode.name === 'menu'}
          onClick={({ currentTarget }) => {
            // The rectangle is measured at the click and is a snapshot: it does not follow the
            // button if the page moves afterwards.
            if (mode.name === 'menu') rest()
            else setMode({ name: 'menu', anchor: currentTarget.getBoundingClientRect() })
          }}
        >
          <Icon name="more" size={18} />
        </button>

        {mode.name === 'menu' && (
          <FixedMenu
            anchor={mode.anchor}
            ignore={trigger.current}
            label={t('meetingActionsLabel')}
            onClose={rest}
          >
            <MenuItem
              icon="edit"
              label={t('renameMeeting')}
              onSelect={() => setMode({ name: 'renaming' })}
            />
            <MenuItem
              danger
              icon="trash"
              label={t('deleteMeeting')}
              onSelect={() => setMode({ name: 'deleting' })}
            />
          </FixedMenu>
        )}
        {mode.name === 'deleting' && <DeleteMeetingDialog meeting={meeting} onClose={rest} />}
      </div>
    </>
  )
}
