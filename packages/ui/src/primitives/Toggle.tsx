interface ToggleProps {
  on: boolean
  /** Asks the owner to flip its value. */
  set: () => void
  label?: string
}

export function Toggle({ on, set, label }: ToggleProps) {
  return (
    <button
      type="button"
      role="switch"
      className="kelo-toggle"
      aria-checked={on}
      aria-label={label}
      onClick={() => set()}
    />
  )
}
