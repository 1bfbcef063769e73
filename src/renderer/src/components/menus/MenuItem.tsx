/*
 * Renders one entry of a menu, as a plain item or as one of a set of exclusive choices, with an
 * optional hint on why it is unavailable. The roles and ARIA states set here are also what
 * menuFocus.ts selects by when it moves the focus.
 */
import { classNames, Icon, type IconName } from '@kelo/ui'
import { useId } from 'react'

interface MenuItemProps {
  label: string
  onSelect: () => void
  icon?: IconName
  dotColor?: string
  /** Makes the item one of a set of exclusive choices. */
  checked?: boolean
  /** Any text, even an empty one, makes the item unavailable; it is shown under the item. */
  disabledReason?: string | null
  opensMenu?: boolean
  danger?: boolean
}

export function MenuItem(props: MenuItemProps) {
  const { label, onSelect, icon, dotColor, checked, disabledReason, opensMenu, danger } = props
  const hintId = useId()
  // An empty string disables the item without showing a hint; null and undefined leave it enabled.
  const disabled = typeof disabledReason === 'string'
  // `false` still makes a radio item, an unchecked one; leaving `checked` out makes a plain item.
  const semantics =
    checked === undefined
      ? { role: 'menuitem' }
      : { role: 'menuitemradio', 'aria-checked': checked }

  // aria-disabled does not block clicks as the native attribute does, so the handler has to be
  // dropped as well.
  return (
    <>
      <button
        type="button"
        {...semantics}
        className={classNames('menu-item', checked && 'is-current', danger && 'danger')}
        aria-disabled={disabled || undefined}
        aria-describedby={disabledReason ? hintId : undefined}
        aria-haspopup={opensMenu ? 'menu' : undefined}
        onClick={disabled ? undefined : () => onSelect()}
      >
        {dotColor && <span className="menu-dot dot" style={{ background: dotColor }} aria-hidden />}
        {icon && <Icon name={icon} size={14} />}
        <span className="menu-label ellipsis">{label}</span>
        {checked && <Icon name="check" size={14} stroke={2.25} />}
        {opensMenu && <Icon name="chevronRight" size={14} />}
      </button>
      {disabledReason && (
        <div id={hintId} className="menu-hint">
          {disabledReason}
        </div>
      )}
    </>
  )
}
