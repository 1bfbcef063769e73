import { classNames } from '@kelo/ui'
import { MAX_PARTICIPANTS } from '@kelo/validation'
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
  const count = value ?? 0
  const text = value === null ? autoLabel : String(value)
  const report = (next: number) => onChange(next < 1 ? null : Math.min(max, next))

  return (
    <div className="stepper sm">
      <StepButton
        sign="−"
        label={props.decrementAriaLabel}
        disabled={value === null}
        onStep={() => report(count - 1)}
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
        onChange={(event) => report(Number(event.target.value.replace(/\D/g, '')))}
      />
      <StepButton
        sign="+"
        label={props.incrementAriaLabel}
        disabled={count >= max}
        onStep={() => report(count + 1)}
      />
    </div>
  )
}
