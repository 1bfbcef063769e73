import { classNames, Icon, type IconName } from '@kelo/ui'
import type { ReactNode } from 'react'

interface SetupRowProps {
  icon: IconName
  title: string
  description: string
  /** Nothing is left to do in this row. */
  settled: boolean
  children: ReactNode
}

export function SetupRow({ icon, title, description, settled, children }: SetupRowProps) {
  return (
    <li className="setup-row" aria-label={title}>
      <span className={classNames('ic', settled && 'sage')}>
        <Icon name={icon} size={18} />
      </span>
      <div className="setup-row-text">
        <b>{title}</b>
        <p>{description}</p>
      </div>
      <div className="setup-row-status">{children}</div>
    </li>
  )
}
