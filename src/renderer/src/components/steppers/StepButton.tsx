interface StepButtonProps {
  sign: '−' | '+'
  label: string
  disabled: boolean
  onStep: () => void
}

export function StepButton({ sign, label, disabled, onStep }: StepButtonProps) {
  return (
    <button type="button" aria-label={label} disabled={disabled} onClick={onStep}>
      {sign}
    </button>
  )
}
