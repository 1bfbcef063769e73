import type { Unsubscribe } from '../../../../shared/listeners.ts'
import { type Box, windowSize } from '../../components/overlay/placement.ts'
import { everyFrame } from '../../lib/browser/everyFrame.ts'
import { isSame } from '../../lib/store.ts'
import { ringBox, ringRadius } from '../spotlight/geometry.ts'
import { coveredByModal, isShown } from './control.ts'
import { reveal, scrollersOf, visiblePart } from './visibleArea.ts'

/** Where a ring goes. The window's size is part of it, since the bubble's place depends on that. */
export interface Spot extends Box {
  radius: string
  viewWidth: number
  viewHeight: number
}

/** Null while there is nothing to point at. */
export type Draw = (spot: Spot | null) => void

/** A long list lays its cards out only as they come into sight, which pushes the control away again. */
const FRAMES_AFTER_SCROLL = 3

function measure(control: Element): number[] {
  const { left, top, width, height } = control.getBoundingClientRect()
  return [left, top, width, height]
}

function spotOf(control: Element, scrollers: Element[]): Spot | null {
  const visible = visiblePart(control, scrollers)
  if (!visible) return null
  const view = windowSize()
  const radius = ringRadius(getComputedStyle(control))
  return { ...ringBox(visible, view), radius, viewWidth: view.width, viewHeight: view.height }
}

/**
 * Measures a control at every frame. It is first drawn, and scrolled into view, once it stands
 * still: right after a change of screen its layout is not final, and the ring would jump.
 */
export function follow(control: Element, draw: Draw): Unsubscribe {
  const scrollers = scrollersOf(control)
  let lastSeen: number[] = []
  let framesToWait = 0
  let settled = false

  function settle(): void {
    const seen = measure(control)
    const standsStill = isSame(seen, lastSeen)
    lastSeen = seen
    framesToWait -= 1
    if (!standsStill || framesToWait > 0) return
    reveal(control, scrollers)
    settled = isSame(measure(control), seen)
    framesToWait = FRAMES_AFTER_SCROLL
  }

  return everyFrame(() => {
    if (!isShown(control) || coveredByModal(control)) return draw(null)
    if (!settled) settle()
    if (settled) draw(spotOf(control, scrollers))
  })
}
