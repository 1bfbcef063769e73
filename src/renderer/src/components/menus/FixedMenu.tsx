import { type ReactNode, useEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import {
  useAnchorScroll,
  useDialogOver,
  useEscape,
  useOutsidePress,
  useResize,
} from '../overlay/dismissal.ts'
import { useFocusScope } from '../overlay/focus.ts'
import type { Box } from '../overlay/placement.ts'
import { focusMenu, moveMenuFocus } from './menuFocus.ts'
import { useViewportFit } from './useViewportFit.ts'

export interface FixedMenuProps {
  anchor: Pick<Box, 'top' | 'bottom' | 'left'>
  label: string
  /** May be called more than once before the owner removes the menu. */
  onClose: () => void
  /** The trigger. A press on it is left to its own click, which toggles the menu. */
  ignore: Element | null | undefined
  /** Changes when the items are swapped, so that the menu is placed and focused anew. */
  focusKey?: string
  children: ReactNode
}

/** A menu at the page root, where no scrolling ancestor can cut it. */
export function FixedMenu({ anchor, label, onClose, ignore, focusKey, children }: FixedMenuProps) {
  const menu = useRef<HTMLDivElement>(null)
  const position = useViewportFit(menu, anchor, anchor.left, focusKey)

  useEffect(() => {
    if (menu.current) focusMenu(menu.current)
  }, [focusKey])
  useFocusScope(menu)

  useEscape(onClose)
  useResize(onClose)
  useAnchorScroll(() => ignore, onClose)
  useDialogOver(onClose)
  useOutsidePress(() => [menu.current, ignore], onClose)

  return createPortal(
    <div
      ref={menu}
      role="menu"
      className="menu-pop menu-pop-fixed"
      style={position}
      tabIndex={-1}
      aria-label={label}
      onKeyDown={moveMenuFocus}
    >
      {children}
    </div>,
    document.body,
  )
}
