/*
 * Edits a whole number of minutes by typing, arrow keys or two buttons, while the owner holds the
 * value. Typed digits stay in a local draft: an edit within the limits is reported at once, and
 * any other waits for Enter or for the focus to leave, when it is pulled to the nearest limit.
 */
import { classNames } from '@kelo/ui'
import { MAX_NOTE_DURATION_MIN, MIN_NOTE_SCHEDULE_MIN } from '@kelo/validation'
import { type KeyboardEvent, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { clockTime, MINUTE_MS } from '../../../../shared/time.ts'
import { clamp } from '../../lib/clamp.ts'
import { say } from '../../lib/speech.ts'
import { isLeft } from '../inlineField/leaving.ts'
import { StepButton } from './StepButton.tsx'

interface DurationStepperProps {
  /** Whole minutes. */
  value: number
  /** Called only with a different duration that lies within the limits of a timed note. */
  onChange: (minutes: number) => void
  /** The item's start; with it the stepper shows when the item ends. */
  startMs?: number
  disabled?: boolean
  id?: string
  'aria-label'?: string
}

/**
 * Added to the value without snapping to multiples: 62 steps up to 67.
 */
const STEP = 5
const MAX_DIGITS = 4

function bounded(minutes: number): number {
  return clamp(Math.round(minutes), MIN_NOTE_SCHEDULE_MIN, MAX_NOTE_DURATION_MIN)
}

export function DurationStepper(props: DurationStepperProps) {
  const { value, onChange, startMs, disabled = false, id } = props
  const { t } = useTranslation('importAndModels')
  // What is being typed; null while the field simply shows the value.
  const [typed, setTyped] = useState<string | null>(null)

  function report(minutes: number) {
    // A step at a limit, or a commit of what typing already reported, ends here without a call.
    if (minutes !== value) onChange(minutes)
  }

  function step(by: number) {
    // A draft that was not reported is dropped, not counted from: typing 2 over 60 and pressing
    // the up arrow gives 65.
    setTyped(null)
    report(bounded(value + by))
  }

  /** Steps from outside the field, whose new value a screen reader would not read. */
  function press(by: number) {
    step(by)
    // `value` is still that of this render, so the sum spoken is the one just reported.
    say(`${bounded(value + by)} ${t('durationStepper.unit')}`)
  }

  function type(text: string) {
    const digits = text.replace(/\D/g, '').slice(0, MAX_DIGITS)
    setTyped(digits)
    const minutes = Number(digits)
    // Holds only within the limits. With a minimum of 5, the 2 on the way to 25 is shown but not
    // reported. An emptied field counts as 0 and is not reported either.
    if (minutes === bounded(minutes)) report(minutes)
  }

  function commit() {
    setTyped(null)
    // Skips an empty draft as well as null, so a cleared field goes back to the value. Otherwise 2
    // becomes 5 and 2000 becomes 1440 under limits of 5 and 1440.
    if (typed) report(bounded(Number(typed)))
  }

  function handleKey(event: KeyboardEvent) {
    if (event.key === 'ArrowUp') step(STEP)
    else if (event.key === 'ArrowDown') step(-STEP)
    else if (event.key === 'Enter') commit()
    else return
    // Other keys have returned by now, so digits and Tab keep their usual effect.
    event.preventDefault()
  }

  return (
    <div className="stepper sm duration-stepper">
      <StepButton
        sign="−"
        label={t('durationStepper.decrementAriaLabel')}
        disabled={disabled || value <= MIN_NOTE_SCHEDULE_MIN}
        onStep={() => press(-STEP)}
      />
      <label className={classNames('duration-stepper-box', disabled && 'disabled')}>
        <input
          id={id}
          className="duration-stepper-value"
          role="spinbutton"
          inputMode="numeric"
          size={MAX_DIGITS}
          value={typed ?? String(value)}
          disabled={disabled}
          aria-label={props['aria-label'] ?? t('durationStepper.valueAriaLabel')}
          aria-valuenow={value}
          aria-valuemin={MIN_NOTE_SCHEDULE_MIN}
          aria-valuemax={MAX_NOTE_DURATION_MIN}
          onChange={(event) => type(event.target.value)}
          onKeyDown={handleKey}
          onBlur={(event) => isLeft(event) && commit()}
        />
        <span className="duration-stepper-unit" aria-hidden>
          {t('durationStepper.unit')}
        </span>
      </label>
      <StepButton
        sign="+"
        label={t('durationStepper.incrementAriaLabel')}
        disabled={disabled || value >= MAX_NOTE_DURATION_MIN}
        onStep={() => press(STEP)}
      />
      {startMs !== undefined && (
        <span className="muted duration-stepper-until">
          {t('durationStepper.untilLabel', {
            time: clockTime(new Date(startMs + value * MINUTE_MS)),
          })}
        </span>
      )}
    </div>
  )
}
