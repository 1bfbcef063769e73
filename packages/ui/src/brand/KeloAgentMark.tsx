/*
 * Draws one rectangle in the current text colour through a mask, in which the white figure shows
 * and the black ellipse and spark are cut out.
 */
import { type CSSProperties, useId } from 'react'

const FIGURE = 'M24 53a36 36 0 0 1 72 0v39q-9 13-18 0t-18 0-18 0-18 0z'
const SPARK = 'M73 41q2 11 13 13-11 2-13 13-2-11-13-13 11-2 13-13z'

export function KeloAgentMark({ size = 18, style }: { size?: number; style?: CSSProperties }) {
  // The mask is looked up by id across the whole document, so each instance needs its own.
  const maskId = `agent-${useId().replaceAll(':', '')}`
  return (
    <svg width={size} height={size} viewBox="20 13 80 90" style={style} aria-hidden="true">
      <mask id={maskId}>
        <path d={FIGURE} fill="white" />
        <ellipse cx="46" cy="54" rx="5.5" ry="9" fill="black" />
        <path d={SPARK} fill="black" />
      </mask>
      <rect x="20" y="13" width="80" height="90" fill="currentColor" mask={`url(#${maskId})`} />
    </svg>
  )
}
