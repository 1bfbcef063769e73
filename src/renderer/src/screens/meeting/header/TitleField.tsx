import type { Meeting } from '@kelo/shared-types'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useAppActions } from '../../../state/useApp.ts'

interface TitleFieldProps {
  meeting: Meeting
  onClose: (reason: { restoreFocus: boolean }) => void
}

export function TitleField({ meeting, onClose }: TitleFieldProps) {
  const { t } = useTranslation('meetingDetail')
  const { renameMeeting } = useAppActions()
  const field = useRef<HTMLInputElement>(null)
  const [text, setText] = useState(meeting.title)
  const [saving, setSaving] = useState(false)
  useEffect(() => {
    field.current?.focus()
    field.current?.select()
  }, [])

  async function commit(reason: { restoreFocus: boolean }) {
    if (saving) return
    const title = text.trim()
    if (title !== '' && title !== meeting.title) {
      setSaving(true)
      // A refusal is logged where it happens, and shows as the old title coming back.
      await renameMeeting(meeting.id, title).catch(() => {})
    }
    onClose(reason)
  }

  function handleKey(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Escape') onClose({ restoreFocus: true })
    if (event.key !== 'Enter') return
    // Or the same key would go on to press the button that takes the focus.
    event.preventDefault()
    void commit({ restoreFocus: true })
  }

  return (
    <input
      ref={field}
      className="input meeting-title-field"
      aria-label={t('meetingTitleLabel')}
      value={text}
      disabled={saving}
      onChange={(event) => setText(event.target.value)}
      onKeyDown={handleKey}
      onBlur={() => commit({ restoreFocus: false })}
    />
  )
}
