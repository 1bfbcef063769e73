import { classNames, Icon, type IconName } from '@kelo/ui'
import type { ReactNode } from 'react'
import { useSaid } from '../../lib/speech.ts'

interface SetupRowProps {
  icon: IconName
  title: string
  description: string
  /** Nothing is left to do in this row. */
  settled: boolean
  /** What the press of its button has led to, and is said. */
  outcome?: string | false
  children: ReactNode
}

export function SetupRow(props: SetupRowProps) {
  const { icon, title, description, settled, outcome, children } = props
  useSaid(outcome && `${title}: ${outcome}`)

  return (
    <li className="setup-row" aria-label={title}>
      <span className={classNames('ic', settled && 'sage')}>
        <Icon name={icon} size={18} />
      </span>
      <div className="setup-row-text">
        <b>{title}</b>
        <p>{description}</p>
      </div>
      {/* With a new key it goes away as a whole, and the next row's button takes the focus. */}
      <div
        key={`${settled} ${outcome}`}
        className="setup-row-status"
        data-focus-heir=".setup-row button"
      >
        {children}
      </div>
    </li>
  )
}
