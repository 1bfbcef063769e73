/*
 * Carries a mode change through in two halves. `changeMode` saves the scroll offset, measures the
 * old layout and asks the owner for the new mode; once that mode is rendered, a layout effect
 * plays the motion from the old place and sets the offset. Refs hold the offsets, so storing one
 * causes no render.
 */
import { type MouseEvent, useLayoutEffect, useRef, useState } from 'react'
import { prefersReducedMotion } from '../../lib/browser/reducedMotion.ts'
import {
  createPanelMotion,
  type NotesMode,
  type PanelParts,
  type TransitionControls,
  watchInterruptions,
} from './panelMotion.ts'

export interface PanelModeProps {
  mode: NotesMode
  onModeChange(mode: NotesMode): void
  /** Must keep its identity, as a state setter does. */
  onTransitionControlsChange(entry: TransitionControls | null): void
}

/** A click made with the keyboard counts zero presses. */
const wantsMotion = (click: MouseEvent) => click.detail > 0 && !prefersReducedMotion()

/** Takes the panel from mode to mode with its motion, and keeps the list's scroll offset in each. */
export function usePanelModes({ mode, onModeChange, onTransitionControlsChange }: PanelModeProps) {
  const panel = useRef<HTMLElement>(null)
  const body = useRef<HTMLDivElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const offsets = useRef<Partial<Record<NotesMode, number>>>({})
  const wantedOffset = useRef<number>(undefined)
  const [moving, setMoving] = useState(false)
  // Created once, so it keeps the callbacks of the first render. `restoreScroll` can be among them
  // because it reads nothing but refs.
  const [motion] = useState(() =>
    createPanelMotion({
      onMovingChange: setMoving,
      onTransitionControlsChange,
      onArrived: restoreScroll,
    }),
  )

  function parts(): PanelParts | null {
    const layout = panel.current?.parentElement
    if (!layout || !panel.current || !body.current) return null
    return { layout, panel: panel.current, body: body.current }
  }

  function restoreScroll() {
    if (list.current && wantedOffset.current !== undefined) {
      list.current.scrollTop = wantedOffset.current
    }
  }

  function changeMode(next: NotesMode, click: MouseEvent) {
    const stored = offsets.current
    // A moving list has a passing height, which may have clamped its offset.
    if (list.current && mode !== 'collapsed' && !motion.isRunning()) {
      stored[mode] = list.current.scrollTop
    }
    // A mode not seen yet borrows an offset: with ordinary left at 120, the first expansion also
    // starts at 120.
    wantedOffset.current = stored[next] ?? stored.ordinary ?? stored.expanded

    // This has to come before `onModeChange`, while the panel still stands in its old layout.
    const moved = wantsMotion(click) ? parts() : null
    if (moved) motion.prepareMotion(moved, mode)
    else motion.cancel()
    onModeChange(next)
  }

  useLayoutEffect(() => {
    const laidOut = parts()
    if (laidOut) motion.play(laidOut, mode)
    // Set now for the first paint and again on arrival, since the list's height during the motion
    // may clamp it.
    restoreScroll()
  }, [mode])

  useLayoutEffect(() => {
    const layout = panel.current?.parentElement
    if (!layout) return
    const stopWatching = watchInterruptions(layout, () => {
      // Read first, because `cancel` clears what `isRunning` looks at.
      const wasRunning = motion.isRunning()
      motion.cancel()
      if (wasRunning) restoreScroll()
    })
    return () => {
      stopWatching()
      motion.cancel()
    }
  }, [motion])

  return { panel, body, list, moving, changeMode }
}
