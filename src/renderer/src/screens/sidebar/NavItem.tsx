import { classNames, Icon, type IconName } from '@kelo/ui'
import type { ComponentProps } from 'react'
import { tip, tipIfClipped } from '../../components/tooltip/tip.ts'

interface NavItemProps extends Omit<ComponentProps<'button'>, 'type' | 'children'> {
  icon: IconName | 'recordDot'
  label: string
  shortcut?: string
  active?: boolean
  /** The label is folded away, and a hint stands in for it. */
  inRail: boolean
  railHint?: string
}

/** One and the same control in the full sidebar and in the rail. */
export function NavItem(props: NavItemProps) {
  const { icon, label, shortcut, active, inRail, railHint = label, className, ...button } = props
  return (
    <button
      type="button"
      className={classNames('list-row sidebar-item', active && 'on', className)}
      aria-current={active ? 'page' : undefined}
      {...(inRail && tip(railHint, { kbd: shortcut, side: 'right' }))}
      {...button}
    >
      {icon === 'recordDot' ? <span className="sidebar-dot" /> : <Icon name={icon} size={16} />}
      <span className="sidebar-label sidebar-fades ellipsis" {...(!inRail && tipIfClipped(label))}>
        {label}
      </span>
      {shortcut && (
        <span className="sidebar-fades" aria-hidden="true">
          <kbd>{shortcut}</kbd>
        </span>
      )}
    </button>
  )
}
