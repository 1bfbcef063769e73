import { useEffect, useState } from 'react'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { useAppActions } from '../../state/useApp.ts'

/** The main process's settings as they were when the component appeared; null until they are read. */
export function useSettingsSnapshot() {
  const { getSettings } = useAppActions()
  const [snapshot, setSnapshot] = useState<Awaited<ReturnType<typeof getSettings>> | null>(null)

  useEffect(() => {
    getSettings().then(setSnapshot, logFailure('getSettings'))
  }, [getSettings])

  return snapshot
}
