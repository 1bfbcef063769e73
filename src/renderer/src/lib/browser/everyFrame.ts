import type { Unsubscribe } from '../../../../shared/listeners.ts'

/** Runs `step` at once, and then at every display frame until it is stopped. */
export function everyFrame(step: () => void): Unsubscribe {
  let frame = 0
  function run(): void {
    frame = requestAnimationFrame(run)
    step()
  }
  run()
  return () => cancelAnimationFrame(frame)
}
