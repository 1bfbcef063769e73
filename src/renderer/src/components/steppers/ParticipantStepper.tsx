/*
 * Edits a number of speakers that the owner holds, where going below 1 means null, shown as the
 * automatic label. Buttons and typing share the same bounds, but only the buttons speak the
 * result.
 */
import { classNames } from '@kelo/ui'
import { MAX_PARTICIPANTS } from '@kelo/validation'
import { say } from '../../lib/speech.ts'
import { StepButton } from './StepButton.tsx'

interface ParticipantStepperProps {
  /** Null leaves the number of speakers to the speaker separation. */
  value: number | null
  onChange: (count: number | null) => void
  autoLabel: string
  decrementAriaLabel: string
  incrementAriaLabel: string
  countAriaLabel: string
  max?: number
}

export function ParticipantStepper(props: ParticipantStepperProps) {
  const { value, onChange, autoLabel, max = MAX_PARTICIPANTS } = props
  // Null counts as 0, so plus leads from automatic to 1.
  const count = value ?? 0
  const textOf = (number: number | null) => (number === null ? autoLabel : String(number))
  const text = textOf(value)
  // An emptied field arrives as 0 and so becomes null; with a maximum of 8, a typed 9 becomes 8.
  const bounded = (next: number) => (next < 1 ? null : Math.min(max, next))

  function step(by: number) {
    const next = bounded(count + by)
    onChange(next)
    // Must use `next`: `text` still holds the value from before the step.
    say(textOf(next))
  }

  return (
    <fieldset className="stepper sm" aria-label={props.countAriaLabel}>
      <StepButton
        sign="−"
        label={props.decrementAriaLabel}
        disabled={value === null}
        onStep={() => step(-1)}
      />
      <input
        className={classNames('stepper-input', value === null && 'auto')}
        role="spinbutton"
        inputMode="numeric"
        value={text}
        aria-label={props.countAriaLabel}
        aria-valuenow={count}
        aria-valuemin={0}
        aria-valuemax={max}
        aria-valuetext={text}
        onFocus={(event) => event.target.select()}
        onChange={(event) => onChange(bounded(Number(event.target.value.replace(/\D/g, ''))))}
      />
      <StepButton
        sign="+"
        label={props.incrementAriaLabel}
        disabled={count >= max}
        onStep={() => step(1)}
      />
    </fieldset>
  )
}
