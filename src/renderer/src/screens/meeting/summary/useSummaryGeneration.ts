import type { ListedMeeting } from '@kelo/shared-types'
import { useLayoutEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { i18n } from '../../../i18n/i18n.ts'
import { say } from '../../../lib/speech.ts'
import { findMeeting } from '../../../state/meetings/meetingList.ts'
import { useAppActions, useAppState, useGetAppState } from '../../../state/useApp.ts'
import { createSummaryGeneration } from './generation.ts'
import { summaryDrafts } from './summaryDrafts.ts'

export type SummaryGeneration = ReturnType<typeof useSummaryGeneration>

// What was asked for outlives the screen, so that a later visit of the same account finds it.
const asked = new Map<string, ReturnType<typeof createSummaryGeneration>>()

/** The generation of the meeting on screen, and the choices that go into it. */
export function useSummaryGeneration(meetingId: string | null) {
  const actions = useAppActions()
  const getState = useGetAppState()
  const templates = useAppState((s) => s.templates)
  const key = `${useAppState((s) => s.sessionEpoch)} ${meetingId}`
  const generation = useMemo(
    () =>
      asked.get(key) ??
      createSummaryGeneration({
        ...actions,
        onGenerated(id) {
          const summary = findMeeting(getState(), id)?.summaryMd
          // An edit that is still on its way takes the new summary's place in the store.
          if (summary && summaryDrafts.get(id)) actions.saveSummary(id, summary).catch(() => {})
          summaryDrafts.supersede(id)
          say(i18n.t('meetingDetail:generated'))
        },
      }),
    [key, actions, getState],
  )
  const phase = useSyncExternalStore(generation.subscribe, generation.get)
  const [chosenId, setChosenId] = useState<string>()
  const [orderedId, setOrderedId] = useState<string>()
  const [includeNotes, setIncludeNotes] = useState(true)
  const [regenerateFor, setRegenerateFor] = useState<string | null>(null)
  const template = templates.find(({ id }) => id === (orderedId ?? chosenId)) ?? templates[0]

  useLayoutEffect(() => {
    // «Попробовать снова» asks for the same again, whatever is chosen in other meetings.
    const order = generation.nextOrder()
    setOrderedId(order?.templateId)
    setIncludeNotes(order?.includeNotes ?? true)
    setRegenerateFor(null)
    generation.visit()
    return generation.leave
  }, [generation])

  return {
    phase,
    templateId: template?.id,
    chooseTemplate(templateId: string) {
      setChosenId(templateId)
      setOrderedId(undefined)
      generation.choose({ templateId })
    },
    includeNotes,
    chooseNotes(on: boolean) {
      setIncludeNotes(on)
      generation.choose({ includeNotes: on })
    },
    asksToRegenerate: regenerateFor === meetingId,
    askToRegenerate() {
      setIncludeNotes(true)
      setRegenerateFor(meetingId)
    },
    closeRegenerate: () => setRegenerateFor(null),
    start({ id, notes }: ListedMeeting, templateId: string) {
      asked.set(key, generation)
      return generation.start({
        meetingId: id,
        templateId,
        includeNotes: includeNotes && notes.length === 0 ? undefined : includeNotes,
      })
    },
    confirmConsent: generation.confirmConsent,
    cancel: generation.cancel,
    dismiss: generation.dismiss,
  }
}

export interface GenerationProps {
  meeting: ListedMeeting
  generation: SummaryGeneration
}
