import type { KeyboardEvent } from 'react'

function enabledItems(menu: Element): HTMLElement[] {
  const selector =
    'button:is([role^="menuitem"], [role="option"]):not(:disabled, [aria-disabled="true"])'
  return [...menu.querySelectorAll<HTMLElement>(selector)]
}

/** Focuses the checked item, else the first one, else the menu itself. */
export function focusMenu(menu: HTMLElement): void {
  const items = enabledItems(menu)
  const checked = items.find((item) => item.matches('[aria-checked="true"]'))
  const first = checked ?? items[0] ?? menu
  first.focus({ preventScroll: true })
}

/** The key handler of a menu or a list box: the arrows go round its enabled items, Home and End jump. */
export function moveMenuFocus(event: KeyboardEvent): void {
  const items = enabledItems(event.currentTarget)
  const at = items.findIndex((item) => item.matches(':focus'))
  const next = {
    ArrowDown: items[at + 1] ?? items[0],
    ArrowUp: items[at - 1] ?? items.at(-1),
    Home: items[0],
    End: items.at(-1),
  }[event.key]
  if (!next) return
  event.preventDefault()
  next.focus({ preventScroll: true })
  // A menu taller than its frame scrolls inside it.
  next.scrollIntoView?.({ block: 'nearest' })
}
