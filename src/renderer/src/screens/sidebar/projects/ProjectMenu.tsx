/*
 * Shows the rename and delete menu of one project in a portal, placed by the measured rectangle of
 * the button that opened it. It holds only that rectangle; choosing an item or dismissing the menu
 * calls back to the owner, which has to stop rendering it.
 */
import { useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { MenuItem } from '../../../components/menus/MenuItem.tsx'
import { moveMenuFocus } from '../../../components/menus/menuFocus.ts'
import { useViewportFit } from '../../../components/menus/useViewportFit.ts'
import { useAnchorScroll, useDialogOver, useEscape } from '../../../components/overlay/dismissal.ts'
import { useFocusScope } from '../../../components/overlay/focus.ts'

/**
 * Used for the position and the style alike, so the right edges stay aligned: a button ending at
 * 500 puts the menu's left edge at 360, before any fitting to the viewport.
 */
const MENU_WIDTH = 140

interface ProjectMenuProps {
  button: HTMLElement
  onRename: () => void
  onDelete: () => void
  onClose: () => void
}

/** Hangs under its button, right edge to right edge, and follows it when the list scrolls. */
export function ProjectMenu({ button, onRename, onDelete, onClose }: ProjectMenuProps) {
  const { t } = useTranslation(['sidebar', 'common'])
  const menu = useRef<HTMLDivElement>(null)
  const [anchor, setAnchor] = useState(() => button.getBoundingClientRect())
  const position = useViewportFit(menu, anchor, anchor.right - MENU_WIDTH)

  useAnchorScroll(
    () => button,
    () => setAnchor(button.getBoundingClientRect()),
  )
  useEscape(onClose)
  useDialogOver(onClose)
  useFocusScope(menu)

  // Outside the sidebar's DOM, the data-sidebar-popup mark is how the project list knows a press
  // in here as its own. Without it the press would close the menu before the click could choose an
  // item.
  return createPortal(
    <div
      ref={menu}
      role="menu"
      className="menu-pop project-menu"
      style={{ ...position, width: MENU_WIDTH }}
      tabIndex={-1}
      data-sidebar-popup
      aria-label={t('projectMenuAriaLabel')}
      onKeyDown={(event) => (event.key === 'Tab' ? onClose() : moveMenuFocus(event))}
    >
      <MenuItem label={t('common:rename')} onSelect={onRename} />
      <MenuItem danger label={t('common:delete')} onSelect={onDelete} />
    </div>,
    document.body,
  )
}
