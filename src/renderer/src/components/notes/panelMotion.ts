import { flushSync } from 'react-dom'
import { REDUCED_MOTION } from '../../lib/browser/reducedMotion.ts'

export type NotesMode = 'ordinary' | 'collapsed' | 'expanded'

/** The panel is taking over the screen's transport, which stood at `bounds` if it was a strip. */
export interface TransitionControls {
  bounds?: { left: number; top: number; width: number }
}

export interface PanelParts {
  /** The screen's layout, of which the panel is a direct child. */
  layout: HTMLElement
  panel: HTMLElement
  body: HTMLElement
}

export interface MotionListeners {
  onMovingChange(moving: boolean): void
  onTransitionControlsChange(entry: TransitionControls | null): void
  /** The motion has run to its end, and the panel has its final size. */
  onArrived(): void
}

interface Departure {
  rect: DOMRect
  transport: DOMRect | undefined
  from: NotesMode
}

const NOTES_FOCUS_DURATION_MS = 240
const NOTES_COLLAPSE_DURATION_MS = 180
const GEOMETRY_EASING = 'cubic-bezier(0.16, 1, 0.3, 1)'
const CONTROLS_FADE = { duration: 120, easing: 'ease-out' }

const sizeOf = ({ width, height }: DOMRect) => ({ width: `${width}px`, height: `${height}px` })

/** From where the panel was seen to where it has been laid out since. */
function geometryFrames({ panel, body }: PanelParts, start: DOMRect, to: NotesMode): Keyframe[] {
  // A collapsing body stays in sight while the panel moves, but is no part of its final size.
  body.hidden = to === 'collapsed'
  const end = panel.getBoundingClientRect()
  body.hidden = false

  // The new layout may hold the panel by another edge, which shifts it even at its old size.
  const { width, height } = panel.style
  Object.assign(panel.style, sizeOf(start))
  const shifted = panel.getBoundingClientRect()
  Object.assign(panel.style, { width, height })

  const translate = `${start.left - shifted.left}px ${start.top - shifted.top}px`
  return [
    { translate, ...sizeOf(start) },
    { translate: '0 0', ...sizeOf(end) },
  ]
}

function transitionControls(layout: HTMLElement, transport?: DOMRect): TransitionControls {
  if (!transport) return {}
  const origin = layout.getBoundingClientRect()
  const left = transport.left - origin.left + layout.scrollLeft
  const top = transport.top - origin.top + layout.scrollTop
  return { bounds: { left, top, width: transport.width } }
}

/** Moves the notes panel between its modes. At most one animation runs at a time. */
export function createPanelMotion(listeners: MotionListeners) {
  let departure: Departure | null = null
  let geometry: Animation | null = null
  let fade: Animation | null = null

  function cancel(): void {
    geometry?.cancel()
    fade?.cancel()
    departure = geometry = fade = null
    listeners.onTransitionControlsChange(null)
    listeners.onMovingChange(false)
  }

  /** Notes where the panel is seen, which is mid-way if an earlier motion still runs. */
  function prepareMotion({ layout, panel }: PanelParts, from: NotesMode): void {
    const rect = panel.getBoundingClientRect()
    const strip = layout.querySelector('.rec-compact-controls:not([hidden])')
    cancel()
    departure = { rect, transport: strip?.getBoundingClientRect(), from }
    listeners.onMovingChange(true)
  }

  /** To be called once the new mode is laid out, before it is painted. */
  function play(parts: PanelParts, to: NotesMode): void {
    if (!departure) return
    const { rect, transport, from } = departure
    departure = null

    const reveals = to === 'expanded'
    if (reveals) listeners.onTransitionControlsChange(transitionControls(parts.layout, transport))
    const motion = parts.panel.animate(geometryFrames(parts, rect, to), {
      duration:
        reveals || from === 'expanded' ? NOTES_FOCUS_DURATION_MS : NOTES_COLLAPSE_DURATION_MS,
      easing: GEOMETRY_EASING,
      fill: 'both',
    })
    geometry = motion

    motion.onfinish = () => {
      if (geometry !== motion) return
      // In one frame with the animation's removal, or a collapsed body would flash open.
      flushSync(cancel)
      const controls = reveals ? parts.panel.querySelector('.rec-focus-controls') : null
      fade = controls?.animate({ opacity: [0, 1] }, CONTROLS_FADE) ?? null
      listeners.onArrived()
    }
  }

  return { prepareMotion, play, cancel, isRunning: () => geometry !== null }
}

/** Calls `interrupt` whenever the rectangle that a motion aims at may no longer be the right one. */
export function watchInterruptions(layout: HTMLElement, interrupt: () => void): () => void {
  let known = layout.getBoundingClientRect()
  const observer = new ResizeObserver(() => {
    const now = layout.getBoundingClientRect()
    if (now.width !== known.width || now.height !== known.height) interrupt()
    known = now
  })
  observer.observe(layout, { box: 'border-box' })

  function onPress({ target }: Event) {
    if (target instanceof Element && target.closest('.rec-notes-resizer')) interrupt()
  }
  const watching = new AbortController()
  const { signal } = watching
  layout.addEventListener('pointerdown', onPress, { signal })
  layout.addEventListener('keydown', onPress, { signal })
  matchMedia(REDUCED_MOTION).addEventListener('change', interrupt, { signal })

  return () => {
    observer.disconnect()
    watching.abort()
  }
}
