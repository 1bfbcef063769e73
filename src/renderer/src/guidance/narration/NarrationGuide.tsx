/*
 * Connects the player and the application state to a narrator, which decides when to ring a
 * control, start a sequence or hold the sound. Changes of the session or the sequence are handed
 * to it for review, and the ring it chooses comes back through local state to be drawn.
 */
import { memo, useEffect, useState } from 'react'
import type { NarrationRingTarget } from '../../../../shared/demo/narration.ts'
import { playback, usePlaybackSession } from '../../playback/playback.ts'
import { firstStepsOpen } from '../../state/firstSteps/items.ts'
import { useAppActions, useAppState, useGetAppState } from '../../state/useApp.ts'
import { NarrationRing } from './NarrationRing.tsx'
import { createNarrator, narrationCoach, playsDemo } from './narrator.ts'

/** Lets the demo's narration point at what it talks about, and wait while the user tries it. */
export const NarrationGuide = memo(function NarrationGuide() {
  const actions = useAppActions()
  const getState = useGetAppState()
  const [ring, setRing] = useState<NarrationRingTarget | null>(null)
  // Created once, so what the narrator remembers survives renders and ringPressed keeps the
  // identity that the ring requires.
  const [narrator] = useState(() => createNarrator({ playback, getState, actions, setRing }))

  const session = usePlaybackSession((whole) => whole)
  const coach = useAppState(narrationCoach)
  const eligible = useAppState(firstStepsOpen) && playsDemo(session)

  // Listening is reported even when the demo is not eligible for hints. Following stops as soon as
  // eligibility ends.
  useEffect(() => narrator.reportListening(), [narrator])
  useEffect(() => (eligible ? narrator.follow() : undefined), [narrator, eligible])
  useEffect(() => narrator.review(session, coach), [narrator, session, coach])

  return <NarrationRing target={ring} onPressed={narrator.ringPressed} />
})
