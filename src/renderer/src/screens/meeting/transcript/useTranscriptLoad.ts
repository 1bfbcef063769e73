import type { ListedMeeting } from '@kelo/shared-types'
import { useEffect, useEffectEvent, useState } from 'react'
import type { LoadState } from '../../../state/loaded.ts'
import { useAppActions } from '../../../state/useApp.ts'

export type TranscriptLoad = ReturnType<typeof useTranscriptLoad>

/** Has the transcript of an opened meeting brought. Once that is there, the state means nothing. */
export function useTranscriptLoad(meeting: ListedMeeting) {
  const { withTranscript } = useAppActions()
  const [load, setLoad] = useState<LoadState>('loading')
  const ask = useEffectEvent(() => {
    withTranscript(meeting).catch(() => setLoad('failed'))
  })
  useEffect(() => {
    if (load !== 'failed') ask()
  }, [load])

  return { load, retry: () => setLoad('retrying') }
}
