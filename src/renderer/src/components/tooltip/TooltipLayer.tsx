/*
 * Keeps the current hint as React state and draws it in a portal on the body, while the event
 * watcher decides when that state changes.
 */
import { classNames } from '@kelo/ui'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { positionPlate } from './position.ts'
import type { ShownTip } from './presenter.ts'
import { watchHints } from './watchHints.ts'

/** Shows the hints of the whole page on one plate. Mounted once, after the application. */
export function TooltipLayer() {
  const plate = useRef<HTMLDivElement>(null)
  const [shown, setShown] = useState<ShownTip | null>(null)

  useEffect(() => watchHints({ render: setShown, plate: () => plate.current }), [])
  // A layout effect runs before the browser paints, so a new plate is not seen at an unplaced spot
  // first.
  useLayoutEffect(() => {
    if (shown && plate.current) positionPlate(plate.current, shown.owner)
  }, [shown])

  if (!shown) return null
  return createPortal(
    <div ref={plate} className={classNames('tip', shown.anim && 'anim')} aria-hidden="true">
      {shown.text}
      {shown.kbd && <kbd className="tip-kbd">{shown.kbd}</kbd>}
    </div>,
    document.body,
  )
}
