interface StepButtonProps {
  sign: '−' | '+'
  label: string
  disabled: boolean
  onStep: () => void
}

export function StepButton({ sign, label, disabled, onStep }: StepButtonProps) {
  return (
    <button
      type="button"
      aria-label={label}
      // Disabled at the end of the range, it would lose the focus.
      aria-disabled={disabled}
      onClick={disabled ? undefined : onStep}
    >
      {sign}
    </button>
  )
}
