import type { MouseEvent } from 'react'

/**
 * Spread over a button whose work is under way, after its own attributes. It takes no more clicks,
 * but unlike a disabled one it keeps the focus.
 */
export const BUSY_BUTTON = {
  'aria-disabled': true,
  'aria-busy': true,
  onClick: (event: MouseEvent) => event.preventDefault(),
}
