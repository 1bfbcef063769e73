import { useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { onWindow } from '../../lib/teardown.ts'
import { useAppState } from '../../state/useApp.ts'
import { openModals, subscribeModals } from './modalStack.ts'

/** Listens to the whole page, ahead of every element, for as long as the component is mounted. */
export function usePageEvent<Type extends keyof DocumentEventMap>(
  type: Type,
  listener: (event: DocumentEventMap[Type]) => void,
): void {
  const latest = useEffectEvent(listener)
  useEffect(() => {
    const listen = (event: DocumentEventMap[Type]) => latest(event)
    document.addEventListener(type, listen, true)
    return () => document.removeEventListener(type, listen, true)
  }, [type])
}

export function happenedIn(event: Event, element: Element | null | undefined): boolean {
  return event.target instanceof Node && Boolean(element?.contains(event.target))
}

/** A press anywhere but in the elements that `inside` gives at that moment. */
export function useOutsidePress(
  inside: () => (Element | null | undefined)[],
  onPress: () => void,
  type: 'mousedown' | 'pointerdown' = 'mousedown',
): void {
  usePageEvent(type, (event) => {
    if (!inside().some((element) => happenedIn(event, element))) onPress()
  })
}

/**
 * A pop-up stays where it was placed, so its owner has to act when a scroll carries the anchor away.
 * One elsewhere does not count, nor does one by which the layout keeps things where they are.
 */
export function useAnchorScroll(
  anchor: () => Element | null | undefined,
  onScroll: () => void,
): void {
  const place = () => {
    const { top, left } = anchor()?.getBoundingClientRect() ?? { top: 0, left: 0 }
    return `${top} ${left}`
  }
  const lastPlace = useRef('')
  const remember = useEffectEvent(() => {
    lastPlace.current = place()
  })
  useEffect(() => remember(), [])

  usePageEvent('scroll', ({ target }) => {
    const isAround = target instanceof Node && target.contains(anchor() ?? null)
    if (!isAround || place() === lastPlace.current) return
    lastPlace.current = place()
    onScroll()
  })
}

/** A pop-up's owner may be drawn anew by the very resize that it has to act on. */
export function useResize(onResize: () => void): void {
  const resized = useEffectEvent(onResize)
  useEffect(() => onWindow('resize', () => resized()), [])
}

/** A list or menu lies above every dialog, so its owner has to act when one opens after it. */
export function useDialogOver(onOpen: () => void): void {
  const opened = useEffectEvent(onOpen)
  // Gone by the time that a dialog registers which has taken the pop-up's place.
  useLayoutEffect(() => {
    const beneath = openModals()
    return subscribeModals(() => {
      if (openModals().some((modal) => !beneath.includes(modal))) opened()
    })
  }, [])
}

/** A dialog leaves the page to no click, but a notification or the tray can open a screen beneath it. */
export function useScreenBeneath(onOpen: () => void): void {
  const visits = useAppState((state) => state.visits)
  const visitsAtFirst = useRef(visits)
  const opened = useEffectEvent(onOpen)
  useEffect(() => {
    if (visits !== visitsAtFirst.current) opened()
  }, [visits])
}

// The mounted pop-ups, oldest first.
const popups: object[] = []

/**
 * Gives Escape to a list, menu or popover while it is the newest one and no dialog has opened over
 * it. The key goes no further, so the dialog around the pop-up closes only on the next press.
 */
export function useEscape(onEscape: () => void): void {
  const escaped = useEffectEvent(onEscape)
  useEffect(() => {
    const popup = {}
    const beneath = openModals()
    const isTopmost = () =>
      popups.at(-1) === popup && openModals().every((modal) => beneath.includes(modal))

    function handleKey(event: KeyboardEvent) {
      if (event.key !== 'Escape' || event.isComposing || !isTopmost()) return
      event.preventDefault()
      event.stopPropagation()
      escaped()
    }

    popups.push(popup)
    document.addEventListener('keydown', handleKey, true)
    return () => {
      popups.splice(popups.indexOf(popup), 1)
      document.removeEventListener('keydown', handleKey, true)
    }
  }, [])
}
