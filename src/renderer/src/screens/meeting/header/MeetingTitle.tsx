import type { ListedMeeting } from '@kelo/shared-types'
import { Icon } from '@kelo/ui'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { FixedMenu } from '../../../components/menus/FixedMenu.tsx'
import { MenuItem } from '../../../components/menus/MenuItem.tsx'
import { DeleteMeetingDialog } from './DeleteMeetingDialog.tsx'
import { TitleField } from './TitleField.tsx'

type Mode = { name: 'rest' | 'renaming' | 'deleting' } | { name: 'menu'; anchor: DOMRect }

/** The heading, with the menu that renames or deletes the meeting. */
export function MeetingTitle({ meeting }: { meeting: ListedMeeting }) {
  const { t } = useTranslation('meetingDetail')
  const [mode, setMode] = useState<Mode>({ name: 'rest' })
  const trigger = useRef<HTMLButtonElement>(null)
  const returnFocus = useRef(false)

  function close({ restoreFocus }: { restoreFocus: boolean }) {
    returnFocus.current = restoreFocus
    setMode({ name: 'rest' })
  }

  // The button is not there during a rename, so it can only be focused once it is drawn again.
  useEffect(() => {
    if (mode.name === 'rest' && returnFocus.current) trigger.current?.focus()
  }, [mode])

  if (mode.name === 'renaming') return <TitleField meeting={meeting} onClose={close} />

  return (
    <div className="meeting-title">
      <h1>{meeting.title}</h1>
      <button
        ref={trigger}
        type="button"
        className="icon-btn"
        aria-label={t('meetingActionsLabel')}
        aria-haspopup="menu"
        aria-expanded={mode.name === 'menu'}
        onClick={({ currentTarget }) => {
          if (mode.name === 'menu') close({ restoreFocus: true })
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
          onClose={close}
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
      {mode.name === 'deleting' && (
        <DeleteMeetingDialog meeting={meeting} onClose={() => close({ restoreFocus: true })} />
      )}
    </div>
  )
}
