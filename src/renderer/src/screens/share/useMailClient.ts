import type { ShareMailClient } from '@kelo/shared-types'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { askShare } from './nativeShare.ts'
import { defaultShareClient } from './rules.ts'

/** The client that the user picked, else the one of the last letter, else the language's usual. */
export function useMailClient() {
  const { i18n } = useTranslation()
  const [remembered, setRemembered] = useState<ShareMailClient | null>(null)
  const [picked, pick] = useState<ShareMailClient | null>(null)

  useEffect(() => {
    askShare((share) => share.state()).then(
      ({ lastClient }) => setRemembered(lastClient),
      // The language's usual client will do.
      () => {},
    )
  }, [])

  return [picked ?? defaultShareClient(remembered, i18n.language), pick] as const
}
