/*
 * Joins the measured sizes, the notes mode and the user's wishes into what the recording screen
 * needs to draw itself. Both refs must be attached to elements present at the first mount. The
 * notes' size is worked out anew at every render, so a resize of the area needs no extra step.
 */
import { useState } from 'react'
import type { NotesMode, TransitionControls } from '../../components/notes/panelMotion.ts'
import { type DesiredSize, EDGE_INSET, heldTo, isNarrow, notesSize } from './layout.ts'
import { useLayoutSize } from './useLayoutSize.ts'

/** Follows the screen's own area and not the window, of which the side panels take their share. */
export function useRecordingLayout() {
  const [areaRef, area] = useLayoutSize({ width: 0, height: 0 })
  const [stackedRef, stacked] = useLayoutSize({ width: 0, height: 48 })
  const [mode, setMode] = useState<NotesMode>('ordinary')
  const [transitionControls, setTransitionControls] = useState<TransitionControls | null>(null)
  const [desired, setDesired] = useState<DesiredSize>({})

  const narrow = isNarrow(area)
  const notes = notesSize(area, stacked.height, desired)

  // Only the wish for the current axis is replaced, and it is clamped to today's bounds before it
  // is stored.
  function resizeNotes(size: number) {
    setDesired({ ...desired, [narrow ? 'height' : 'width']: heldTo(notes, size) })
  }

  // The notes end at the right or bottom edge, so their size is counted back from there: with the
  // right edge at 1100, a separator dragged to 600 gives 1100 - 16 - 600 = 484 px.
  function dragSeparatorTo(coordinate: number) {
    const box = areaRef.current?.getBoundingClientRect()
    if (box) resizeNotes((narrow ? box.bottom : box.right) - EDGE_INSET - coordinate)
  }

  return {
    areaRef,
    stackedRef,
    narrow,
    mode,
    setMode,
    transitionControls,
    setTransitionControls,
    notes,
    resizeNotes,
    dragSeparatorTo,
  }
}
