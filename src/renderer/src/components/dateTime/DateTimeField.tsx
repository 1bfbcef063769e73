/*
 * Shows a date, with or without its time, as a button that opens a popover for editing. The value
 * belongs to the parent: picking a day or typing a time calls onChange, and the new value comes
 * back as a prop. Local state holds whether the popover is open and which month it shows, so
 * paging through months leaves the value alone.
 */
import { Icon } from '@kelo/ui'
import { useId, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { clockTime } from '../../../../shared/time.ts'
import { DatePopover } from './DatePopover.tsx'
import { MonthPicker } from './MonthPicker.tsx'
import { dottedDate, instantOn, monthOf } from './monthGrid.ts'
import { TimeOfDay } from './TimeOfDay.tsx'
import './dateTimeField.css'

interface DateTimeFieldProps {
  valueMs: number
  /** Gets a whole minute of local time. */
  onChange: (valueMs: number) => void
  /** The time of day is carried along, but neither shown nor edited. */
  dateOnly?: boolean
}

export function DateTimeField({ valueMs, onChange, dateOnly = false }: DateTimeFieldProps) {
  const { t } = useTranslation('common', { keyPrefix: 'dateTime' })
  const valueId = useId()
  const trigger = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)

  const value = new Date(valueMs)
  const [view, setView] = useState({ month: monthOf(value), valueMs })
  // Setting state while rendering makes React render again before anything is painted, so the old
  // month never flashes. Paging stores the current valueMs and thus survives, until a new value
  // brings its own month back.
  if (view.valueMs !== valueMs) setView({ month: monthOf(value), valueMs })

  // The popover is rendered inside the same parent as the trigger, so contains() covers both.
  // Focus moves before the popover is removed, or it would be lost with it; focus that is already
  // elsewhere is left there.
  function close() {
    const field = trigger.current?.parentElement
    if (field?.contains(document.activeElement)) trigger.current?.focus()
    setOpen(false)
  }

  return (
    <div className="date-field">
      <button
        ref={trigger}
        type="button"
        className="chip"
        aria-label={t(dateOnly ? 'pickDate' : 'pickDateTime')}
        aria-describedby={valueId}
        aria-haspopup="dialog"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        <span id={valueId}>
          {dateOnly ? dottedDate(value) : `${dottedDate(value)}, ${clockTime(value)}`}
        </span>
        <Icon name="calendar" size={14} />
      </button>
      {open && (
        <DatePopover label={t('dialog')} triggerRef={trigger} onClose={close}>
          <MonthPicker
            month={view.month}
            selected={value}
            onView={(month) => setView({ month, valueMs })}
            onPick={(day) => onChange(instantOn(day, value.getHours(), value.getMinutes()))}
          />
          <div className="date-foot">
            {!dateOnly && <TimeOfDay value={value} onChange={onChange} />}
            <button type="button" className="btn sm" onClick={close}>
              {t('done')}
            </button>
          </div>
        </DatePopover>
      )}
    </div>
  )
}
