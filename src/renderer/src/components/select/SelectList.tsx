import { classNames, Icon } from '@kelo/ui'
import { type RefObject, type SyntheticEvent, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useAnchorScroll, useDialogOver, useEscape, useResize } from '../overlay/dismissal.ts'
import { windowSize } from '../overlay/placement.ts'
import { type ListPlacement, placeList } from './placeList.ts'

export interface SelectOption {
  value: string
  label: string
  /** A short note at the end of the row; the trigger never shows it. */
  hint?: string
}

interface SelectListProps {
  id: string
  rowId: (row: number) => string
  label: string
  options: readonly SelectOption[]
  selected: number
  active: number
  align: 'start' | 'end'
  triggerRef: RefObject<HTMLElement | null>
  onHover: (row: number) => void
  onPick: (row: number) => void
  onClose: () => void
}

// React carries a portal's events up to the Select's ancestors, such as a clickable card.
const contained = {
  onClick: (event: SyntheticEvent) => event.stopPropagation(),
  onMouseDown(event: SyntheticEvent) {
    event.stopPropagation()
    // The focus stays on the trigger.
    event.preventDefault()
  },
}

/** The open list, at the page root. The keys are the trigger's, which keeps the focus. */
export function SelectList(props: SelectListProps) {
  const { id, rowId, label, options, selected, active, align, triggerRef, onClose } = props
  const list = useRef<HTMLDivElement>(null)
  const [placement, setPlacement] = useState<ListPlacement>()

  useLayoutEffect(() => {
    if (!list.current || !triggerRef.current) return
    const trigger = triggerRef.current.getBoundingClientRect()
    setPlacement(placeList(trigger, list.current.getBoundingClientRect(), align, windowSize()))
  }, [triggerRef, align])

  useLayoutEffect(() => {
    if (placement) list.current?.children[active]?.scrollIntoView?.({ block: 'nearest' })
  }, [placement, active])

  useEscape(onClose)
  useDialogOver(onClose)
  useAnchorScroll(() => triggerRef.current, onClose)
  useResize(onClose)

  return createPortal(
    <div {...contained}>
      {/* It closes on the click, not the press, so that the release cannot land on what is beneath. */}
      <div className="sel-backdrop" aria-hidden="true" onClick={onClose} />
      <div
        ref={list}
        id={id}
        className="sel-pop"
        role="listbox"
        aria-label={label}
        style={placement}
      >
        {options.map((option, row) => (
          // biome-ignore lint/a11y/useFocusableInteractive lint/a11y/useKeyWithClickEvents: the trigger has the focus and the keys
          <div
            key={option.value}
            id={rowId(row)}
            role="option"
            className={classNames('sel-item', row === active && 'hl', row === selected && 'on')}
            aria-selected={row === selected}
            onMouseMove={() => props.onHover(row)}
            onClick={() => props.onPick(row)}
          >
            <span className="sel-check">
              {row === selected && <Icon name="check" size={13} stroke={2.25} />}
            </span>
            <span className="ellipsis">{option.label}</span>
            {option.hint && <span className="sel-item-hint">{option.hint}</span>}
          </div>
        ))}
      </div>
    </div>,
    document.body,
  )
}
