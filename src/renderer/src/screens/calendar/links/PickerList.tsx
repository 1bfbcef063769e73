/*
 * Renders a listbox and the rows to put in it. The rows are real buttons, so they take focus, and
 * key presses that bubble up from them reach `moveMenuFocus` on the list. Neither component holds
 * state: the caller says which row is selected or disabled, and learns of a choice through
 * `onSelect`.
 */
import { classNames } from '@kelo/ui'
import type { ReactNode } from 'react'
import { moveMenuFocus } from '../../../components/menus/menuFocus.ts'
import { tipIfClipped } from '../../../components/tooltip/tip.ts'

export function PickerList({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div role="listbox" className="cal-picker" aria-label={label} onKeyDown={moveMenuFocus}>
      {children}
    </div>
  )
}

interface PickerOptionProps {
  lead: ReactNode
  title: string
  detail?: string
  badge?: string
  selected: boolean
  disabled: boolean
  onSelect: () => void
}

export function PickerOption(props: PickerOptionProps) {
  const { lead, title, detail, badge, selected, disabled, onSelect } = props

  // The native `disabled` keeps a row visible but stops its clicks. A click on the selected row
  // still calls `onSelect`.
  return (
    <button
      type="button"
      role="option"
      className={classNames('list-row', selected && 'on')}
      aria-selected={selected}
      disabled={disabled}
      onClick={onSelect}
    >
      {lead}
      <span className="cal-picker-text">
        <span className="ellipsis" {...tipIfClipped(title)}>
          {title}
        </span>
        {detail && <small className="ellipsis">{detail}</small>}
      </span>
      {badge && <span className="badge sage">{badge}</span>}
    </button>
  )
}
