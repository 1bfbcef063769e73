import type { ModelPhaseStatus, ModelStatus } from '@kelo/shared-types'
import { useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { FloatingCard } from '../../components/progress/FloatingCard.tsx'
import { ProgressCard } from '../../components/progress/ProgressCard.tsx'
import { fixedFailureText } from '../../lib/errors/fixedFailure.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'

const FIRST_DOWNLOAD = {
  running: 'downloading',
  failure: 'defaultError',
  failureName: 'errorAriaLabel',
  retry: 'startModelDownload',
} as const

const UPDATE = { ...FIRST_DOWNLOAD, running: 'updating' } as const

const SEARCH = {
  running: 'embedding',
  failure: 'embeddingDefaultError',
  failureName: 'embeddingErrorAriaLabel',
  // Only this action also gives the background indexer its own attempts back.
  retry: 'retryEmbeddingDownload',
} as const

const needsCard = ({ state }: ModelPhaseStatus) => state === 'downloading' || state === 'error'

function cardFor(status: ModelStatus) {
  if (needsCard(status)) return { phase: status, ...(status.updating ? UPDATE : FIRST_DOWNLOAD) }
  const { embedding } = status
  return embedding && needsCard(embedding) ? { phase: embedding, ...SEARCH } : null
}

/** The download of the speech models, and after it that of the search model. */
export function ModelDownloadPill() {
  const { t } = useTranslation(['importAndModels', 'common'])
  const actions = useAppActions()
  const status = useAppState((state) => state.modelStatus)

  const previous = useRef(status.state)
  useEffect(() => {
    if (previous.current === 'downloading' && status.state === 'ready') {
      actions.track('model_downloaded')
    }
    previous.current = status.state
  }, [status.state, actions])

  const card = cardFor(status)
  if (!card) return null
  const { phase, running, failure, failureName, retry } = card

  if (phase.state === 'error') {
    return (
      <FloatingCard role="status" aria-label={t(`modelDownloadPill.${failureName}`)}>
        <ProgressCard
          error
          label={
            phase.message ? fixedFailureText(phase.message) : t(`modelDownloadPill.${failure}`)
          }
          action={{ icon: 'refresh', label: t('modelDownloadPill.retry'), onClick: actions[retry] }}
        />
      </FloatingCard>
    )
  }

  const pct = Math.round(phase.progress)
  return (
    <FloatingCard role="status" aria-label={t(`modelDownloadPill.${running}AriaLabel`, { pct })}>
      <ProgressCard
        label={t(`modelDownloadPill.${running}`)}
        progress={phase.progress}
        action={{ icon: 'x', label: t('common:cancel'), onClick: actions.cancelModelDownload }}
      />
    </FloatingCard>
  )
}
