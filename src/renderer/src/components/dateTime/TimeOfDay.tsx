/*
 * Edits the hours and minutes of a date in two number inputs. Each input reports its own part,
 * which is joined with the other part and the same day into a new instant for the owner.
 */
import { useTranslation } from 'react-i18next'
import { twoDigits } from '../../../../shared/time.ts'
import { clampWhole } from '../../lib/clamp.ts'
import { instantOn } from './monthGrid.ts'

interface TimePartProps {
  label: string
  value: number
  max: number
  onChange: (value: number) => void
}

function TimePart({ label, value, max, onChange }: TimePartProps) {
  return (
    <input
      type="number"
      className="input mono"
      min={0}
      max={max}
      value={twoDigits(value)}
      aria-label={label}
      onFocus={(event) => event.target.select()}
      onChange={({ target: { valueAsNumber } }) => {
        // min and max do not stop typed values, so they are forced into range here: 25 hours
        // become 23. An emptied input gives NaN and is ignored, leaving the value as it was.
        if (!Number.isNaN(valueAsNumber)) onChange(clampWhole(Math.trunc(valueAsNumber), 0, max))
      }}
    />
  )
}

export function TimeOfDay({ value, onChange }: { value: Date; onChange: (ms: number) => void }) {
  const { t } = useTranslation('common', { keyPrefix: 'dateTime' })
  const [hours, minutes] = [value.getHours(), value.getMinutes()]

  return (
    <div className="date-time">
      <span className="muted">{t('time')}</span>
      <TimePart
        label={t('hours')}
        value={hours}
        max={23}
        onChange={(next) => onChange(instantOn(value, next, minutes))}
      />
      :
      <TimePart
        label={t('minutes')}
        value={minutes}
        max={59}
        onChange={(next) => onChange(instantOn(value, hours, next))}
      />
    </div>
  )
}
