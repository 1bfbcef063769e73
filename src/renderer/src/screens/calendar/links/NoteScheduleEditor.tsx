/*
 * Shows a note's time on a chip and edits it in a dialog. The dialog starts from the note's own
 * start and length, or from defaults when it has no start, and keeps the draft in local state.
 * Saving and removing both go through one `updateNoteSchedule` request, where a null start means
 * removal. The dialog is mounted only while it is open, so each opening reads the note anew and an
 * abandoned draft is lost.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { Icon } from '@kelo/ui'
import { MAX_NOTE_DURATION_MIN, MIN_NOTE_SCHEDULE_MIN } from '@kelo/validation'
import { useId, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { formatTime } from '../../../../../shared/meetings/meetingDate.ts'
import { DateTimeField } from '../../../components/dateTime/DateTimeField.tsx'
import { DurationStepper } from '../../../components/steppers/DurationStepper.tsx'
import { clampWhole } from '../../../lib/clamp.ts'
import { meetingStartMs } from '../../../lib/meetings/meetingStart.ts'
import { useMeetingChange } from '../data/useMeetingChange.ts'
import { itemStartMs } from './meetingCalendarLink.ts'
import { RequestDialog } from './RequestDialog.tsx'

const DEFAULT_START_HOUR = 10
const DEFAULT_DURATION_MIN = 60

/** A note that took an event's length can be shorter or longer than a request may ask for. */
const allowedDuration = (minutes: number) =>
  clampWhole(minutes, MIN_NOTE_SCHEDULE_MIN, MAX_NOTE_DURATION_MIN)

/**
 * Proposes 10:00 local time on the day that `meetingStartMs` finds for the note, or today when it
 * finds none. `setHours` returns the new timestamp, which is the result.
 */
function defaultStartMs(note: ListedMeeting): number {
  return new Date(meetingStartMs(note) ?? Date.now()).setHours(DEFAULT_START_HOUR, 0, 0, 0)
}

function ScheduleDialog({ note, onClose }: { note: ListedMeeting; onClose: () => void }) {
  const { t } = useTranslation('meetingDetail', { keyPrefix: 'noteSchedule' })
  const durationId = useId()
  const { send, busy, failure } = useMeetingChange(onClose)
  const ownStartMs = itemStartMs(note)
  const isTimed = ownStartMs !== null
  const [startMs, setStartMs] = useState(ownStartMs ?? defaultStartMs(note))
  // An untimed note, or a timed one with a length of 0, starts at 60 minutes.
  const [minutes, setMinutes] = useState(
    isTimed && note.durationMin > 0 ? allowedDuration(note.durationMin) : DEFAULT_DURATION_MIN,
  )

  const schedule = (startedAtMs: number | null, durationMin: number) =>
    send('updateNoteSchedule', { meetingId: note.id, startedAtMs, durationMin })

  // Removal sends the note's stored length and not the draft in `minutes`. It is clamped because a
  // request carries a length even when the start is null.
  const removal = (
    <button
      type="button"
      className="link-btn"
      disabled={busy}
      onClick={() => schedule(null, allowedDuration(note.durationMin))}
    >
      {t('remove')}
    </button>
  )

  // Saving is possible as soon as the draft differs from the note. An untimed note qualifies at
  // once, since its own start is null, and so does a note whose length was clamped: one of 3
  // minutes opens as 5 and can be saved unchanged.
  return (
    <RequestDialog
      className="note-schedule"
      title={t('title')}
      confirmLabel={t('save')}
      canConfirm={startMs !== ownStartMs || minutes !== note.durationMin}
      busy={busy}
      error={failure && t('saveError')}
      footer={isTimed && removal}
      onConfirm={() => schedule(startMs, minutes)}
      onClose={onClose}
    >
      <div className="note-schedule-rows">
        <span className="field-label">{t('startLabel')}</span>
        <DateTimeField valueMs={startMs} onChange={setStartMs} />
        <label className="field-label" htmlFor={durationId}>
          {t('durationLabel')}
        </label>
        <DurationStepper
          id={durationId}
          value={minutes}
          startMs={startMs}
          disabled={busy}
          onChange={setMinutes}
        />
      </div>
    </RequestDialog>
  )
}

/** The chip that shows a note's place in the calendar, gives it one, or takes it away. */
export function NoteScheduleEditor({ note }: { note: ListedMeeting }) {
  const { t } = useTranslation('meetingDetail', { keyPrefix: 'noteSchedule' })
  const [open, setOpen] = useState(false)
  const startMs = itemStartMs(note)

  return (
    <>
      <button type="button" className="chip" aria-haspopup="dialog" onClick={() => setOpen(true)}>
        <Icon name="clock" size={14} />
        {startMs === null ? t('add') : formatTime(new Date(startMs), note.durationMin)}
      </button>
      {open && <ScheduleDialog note={note} onClose={() => setOpen(false)} />}
    </>
  )
}
