/*
 * A single-choice dropdown in which the trigger button keeps the focus and handles the keys. One
 * piece of state, the highlighted row, also says whether the list is open, so opening, moving and
 * closing are all changes to it. The list reports hover, pick and close through callbacks. The
 * value belongs to the owner: a pick is only reported, and the trigger shows it once the new
 * `value` arrives.
 */
import { classNames, Icon } from '@kelo/ui'
import { type KeyboardEvent, type ReactNode, useId, useRef, useState } from 'react'
import { clamp } from '../../lib/clamp.ts'
import { SelectList, type SelectOption } from './SelectList.tsx'

interface SelectProps {
  options: readonly SelectOption[]
  value: string
  /** Called only with a value that differs from the current one. */
  onChange: (value: string) => void
  ariaLabel: string
  icon?: ReactNode
  /** The trigger's look, such as "input", "chip" or "search-proj"; bare text without one. */
  className?: string
  align?: 'start' | 'end'
  disabled?: boolean
}

export function Select(props: SelectProps) {
  const { options, value, onChange, ariaLabel, icon, className, align = 'start', disabled } = props
  const id = useId()
  const trigger = useRef<HTMLButtonElement>(null)
  // The highlighted row; null while the list is closed.
  const [highlight, setHighlight] = useState<number | null>(null)
  // Cleared during render, so an open list is gone at once and does not return when the select is
  // enabled again. The null check keeps this from rendering in a loop.
  if (disabled && highlight !== null) setHighlight(null)

  const open = highlight !== null
  const last = options.length - 1
  const selected = options.findIndex((option) => option.value === value)
  // The options may shrink while the list is open: row 4 of a list cut to three becomes 2. With
  // none left it is -1, and no row is announced as active.
  const active = open ? Math.min(highlight, last) : -1
  const listId = `${id}-list`
  const rowId = (row: number) => `${id}-opt-${row}`

  // The clamp stops the arrows at either end instead of wrapping, and turns the -1 of an unlisted
  // value into the first row.
  const openAt = (row: number) => setHighlight(clamp(row, 0, last))
  const close = () => setHighlight(null)

  function pick(row: number) {
    close()
    const option = options[row]
    if (option && option.value !== value) onChange(option.value)
  }

  function handleKey(event: KeyboardEvent) {
    switch (event.key) {
      case 'Home':
        openAt(0)
        break
      case 'End':
        openAt(last)
        break
      case 'ArrowDown':
        openAt(open ? active + 1 : selected)
        break
      case 'ArrowUp':
        openAt(open ? active - 1 : selected)
        break
      case 'Enter':
      case ' ':
        if (open) pick(active)
        else openAt(selected)
        break
      default:
        return
    }
    // Without this, Enter would also click the button, whose handler would toggle the list
    // straight back.
    event.preventDefault()
  }

  return (
    <span className="sel">
      <button
        ref={trigger}
        type="button"
        role="combobox"
        className={classNames('sel-btn', className)}
        disabled={disabled}
        aria-label={ariaLabel}
        aria-haspopup="listbox"
        aria-expanded={open}
        aria-controls={open ? listId : undefined}
        aria-activedescendant={active >= 0 ? rowId(active) : undefined}
        onClick={() => (open ? close() : openAt(selected))}
        onKeyDown={(event) => (event.key === 'Tab' ? close() : handleKey(event))}
      >
        {icon}
        <span className="ellipsis">{options[selected]?.label ?? value}</span>
        <span className="sel-chev">
          <Icon name="chevronDown" size={14} />
        </span>
      </button>
      {open && (
        <SelectList
          id={listId}
          rowId={rowId}
          label={ariaLabel}
          options={options}
          selected={selected}
          active={active}
          align={align}
          triggerRef={trigger}
          onHover={openAt}
          onPick={pick}
          onClose={close}
        />
      )}
    </span>
  )
}
