import { useRef, useState } from 'react'
import { logFailure } from '../../lib/errors/logFailure.ts'

/**
 * A switch whose value the main process keeps. It moves at once, and goes back to what is in force
 * when the save fails. `stored` shows until a press has been saved.
 */
export function useSavedSwitch(
  stored: boolean,
  save: (on: boolean) => Promise<unknown>,
  operation: string,
) {
  const [saved, setSaved] = useState<boolean | null>(null)
  const [pending, setPending] = useState<boolean | null>(null)
  const [failed, setFailed] = useState(false)
  const savesInFlight = useRef(0)
  const on = pending ?? saved ?? stored

  async function flip() {
    setPending(!on)
    setFailed(false)
    savesInFlight.current += 1
    try {
      await save(!on)
      setSaved(!on)
    } catch (error) {
      logFailure(operation)(error)
      setFailed(true)
    }
    savesInFlight.current -= 1
    if (savesInFlight.current === 0) setPending(null)
  }

  return { on, failed, flip }
}
