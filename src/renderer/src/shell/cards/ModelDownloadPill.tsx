/*
 * Turns the model status in the store into at most one floating card: progress with a cancel
 * button, or an error with a retry. The status picks a set of text keys and a retry action, from
 * which the label is made, both shown and passed to speech. Successful ends are watched
 * separately, since a finished model has no card.
 */
import type { ModelPhaseStatus, ModelState, ModelStatus } from '@kelo/shared-types'
import { useEffect, useEffectEvent, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { FloatingCard } from '../../components/progress/FloatingCard.tsx'
import { ProgressCard } from '../../components/progress/ProgressCard.tsx'
import { fixedFailureText } from '../../lib/errors/fixedFailure.ts'
import { say, useSaid } from '../../lib/speech.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'

/**
 * The first three values are translation keys, and running also forms the key of the progress
 * label by adding AriaLabel. The last one is the name of an app action. The const assertion keeps
 * them as literal types, so that a wrong key or name can be caught by the type check.
 */
const FIRST_DOWNLOAD = {
  running: 'downloading',
  failure: 'defaultError',
  failureName: 'errorAriaLabel',
  retry: 'startModelDownload',
} as const

/**
 * An update differs in its progress text alone; failure and retry are those of a first download.
 */
const UPDATE = { ...FIRST_DOWNLOAD, running: 'updating' } as const

const SEARCH = {
  running: 'embedding',
  failure: 'embeddingDefaultError',
  failureName: 'embeddingErrorAriaLabel',
  // Only this action also gives the background indexer its own attempts back.
  retry: 'retryEmbeddingDownload',
} as const

const needsCard = ({ state }: ModelPhaseStatus) => state === 'downloading' || state === 'error'

/**
 * The speech models win: while they download or have failed, a failure of the search model stays
 * hidden. It gets its card once they need none.
 */
function cardFor(status: ModelStatus) {
  if (needsCard(status)) return { phase: status, ...(status.updating ? UPDATE : FIRST_DOWNLOAD) }
  const { embedding } = status
  return embedding && needsCard(embedding) ? { phase: embedding, ...SEARCH } : null
}

/**
 * Takes a null card because hooks must run in every render, so the caller cannot skip it when
 * there is nothing to show.
 */
function useLabel(card: ReturnType<typeof cardFor>): string | null {
  const { t } = useTranslation('importAndModels', { keyPrefix: 'modelDownloadPill' })
  if (!card) return null
  const { phase, running, failure } = card
  if (phase.state !== 'error') return t(running)
  return phase.message ? fixedFailureText(phase.message) : t(failure)
}

/** Calls `react` as a download ends in success. */
function useDownloaded(state: ModelState | undefined, react: () => void): void {
  // The ref holds the state of the last effect run. Mounting with a ready model, or going from
  // absent to ready, therefore does not count as a download.
  const previous = useRef(state)
  // The effect event reads the newest callback without being a dependency, so the effect runs on a
  // change of state and not on each new closure.
  const latest = useEffectEvent(react)
  useEffect(() => {
    if (previous.current === 'downloading' && state === 'ready') latest()
    previous.current = state
  }, [state])
}

/** The download of the speech models, and after it that of the search model. */
export function ModelDownloadPill() {
  const { t } = useTranslation(['importAndModels', 'common'])
  const actions = useAppActions()
  const status = useAppState((state) => state.modelStatus)

  // Only the speech models are tracked as an event; the end of the search model is just spoken.
  useDownloaded(status.state, () => {
    actions.track('model_downloaded')
    say(t('modelDownloadPill.downloaded'))
  })
  useDownloaded(status.embedding?.state, () => say(t('modelDownloadPill.embeddingDownloaded')))

  const card = cardFor(status)
  const label = useLabel(card)
  useSaid(label)
  // This return has to stay below the hooks above, whose number and order must not change between
  // renders.
  if (!card || !label) return null
  const { phase, running, failureName, retry } = card

  if (phase.state === 'error') {
    return (
      <FloatingCard role="group" aria-label={t(`modelDownloadPill.${failureName}`)}>
        <ProgressCard
          error
          label={label}
          action={{ icon: 'refresh', label: t('modelDownloadPill.retry'), onClick: actions[retry] }}
        />
      </FloatingCard>
    )
  }

  // Model progress already runs from 0 to 100, unlike the fractions of import jobs. 37.6 is spoken
  // as 38, while the card receives the unrounded value.
  const pct = Math.round(phase.progress)
  return (
    <FloatingCard role="group" aria-label={t(`modelDownloadPill.${running}AriaLabel`, { pct })}>
      <ProgressCard
        label={label}
        progress={phase.progress}
        action={{ icon: 'x', label: t('common:cancel'), onClick: actions.cancelModelDownload }}
      />
    </FloatingCard>
  )
}
