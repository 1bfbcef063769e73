/*
 * Provides the two pop-ups of a chat row, the action menu and the delete confirmation. Both get
 * their place and their ways of closing from `useRowPopup`, which measures the anchor button and
 * watches the page for Escape, scrolling, presses and focus. The parent decides which one is
 * mounted, so a choice in the menu only calls back and does not close anything itself.
 */
import { type RefObject, useId, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { MenuItem } from '../../../components/menus/MenuItem.tsx'
import { moveMenuFocus } from '../../../components/menus/menuFocus.ts'
import { useViewportFit } from '../../../components/menus/useViewportFit.ts'
import { happenedIn, useEscape, usePageEvent } from '../../../components/overlay/dismissal.ts'
import { useFocusScope } from '../../../components/overlay/focus.ts'

/**
 * Each width serves twice, as the style and in working out the left edge, so the two cannot drift
 * apart.
 */
const MENU_WIDTH = 160
const CONFIRM_WIDTH = 236

interface RowPopupProps {
  anchor: RefObject<HTMLElement | null>
  onClose: () => void
  /**
   * From the menu this only asks for the confirmation; from the confirmation it deletes.
   */
  onDelete: () => void
}

/**
 * Places a pop-up by the window, so that the list cannot cut it. It follows a scroll and is not
 * closed by one, since bringing its button into view may scroll the list just as it opens.
 */
function useRowPopup({ anchor, onClose }: RowPopupProps, width: number) {
  const ref = useRef<HTMLDivElement>(null)
  const measure = () => anchor.current?.getBoundingClientRect()
  // `measure` is passed uncalled, so React runs it for the first render only. The anchor is
  // already on the page by then, as a click on it is what opens the menu.
  const [box, setBox] = useState(measure)
  // Lines up the right edges: with the button ending at 500, a menu 160 wide asks for a left edge
  // of 340.
  const position = useViewportFit(ref, box, (box?.right ?? 0) - width)

  // The anchor is spared as well, or pressing it would close the menu and its click would then
  // open it again.
  function closeIfElsewhere(event: Event): void {
    if (!happenedIn(event, ref.current) && !happenedIn(event, anchor.current)) onClose()
  }

  useEscape(onClose)
  usePageEvent('scroll', () => setBox(measure()))
  usePageEvent('mousedown', closeIfElsewhere)
  usePageEvent('focusin', closeIfElsewhere)

  return { ref, style: { ...position, width } }
}

export function RowMenu(props: RowPopupProps & { label: string; onRename: () => void }) {
  const { t } = useTranslation('common')
  const { ref, style } = useRowPopup(props, MENU_WIDTH)
  useFocusScope(ref)

  return (
    <div
      ref={ref}
      role="menu"
      className="popup agent-row-popup"
      style={style}
      tabIndex={-1}
      aria-label={props.label}
      onKeyDown={moveMenuFocus}
    >
      <MenuItem icon="edit" label={t('rename')} onSelect={props.onRename} />
      <MenuItem icon="trash" label={t('delete')} danger onSelect={props.onDelete} />
    </div>
  )
}

export function DeleteConfirm(props: RowPopupProps) {
  // The first namespace is the default one, so keys from `common` need their prefix here.
  const { t } = useTranslation(['agentPanel', 'common'])
  const { ref, style } = useRowPopup(props, CONFIRM_WIDTH)
  const promptId = useId()
  const cancel = useRef<HTMLButtonElement>(null)
  useFocusScope(ref, cancel)

  return (
    <div
      ref={ref}
      role="alertdialog"
      className="popup agent-row-popup agent-delete"
      style={style}
      tabIndex={-1}
      aria-labelledby={promptId}
    >
      <p id={promptId}>{t('deleteConfirmPrompt')}</p>
      <button type="button" className="btn sm danger" onClick={props.onDelete}>
        {t('common:delete')}
      </button>
      <button ref={cancel} type="button" className="btn sm" onClick={props.onClose}>
        {t('common:cancel')}
      </button>
    </div>
  )
}
