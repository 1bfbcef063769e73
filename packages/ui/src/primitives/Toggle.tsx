interface ToggleProps {
  on: boolean
  /** Asks the owner to flip its value. */
  set: () => void
  label?: string
  disabled?: boolean
}

export function Toggle({ on, set, label, disabled }: ToggleProps) {
  return (
    <button
      type="button"
      role="switch"
      className="kelo-toggle"
      aria-checked={on}
      aria-label={label}
      disabled={disabled}
      onClick={() => set()}
    />
  )
}
