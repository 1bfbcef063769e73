import { classNames } from '@kelo/ui'
import type { ReactNode } from 'react'
import './gate.css'

interface GateLayoutProps {
  /**
   * "centred": head and body form one block in the middle of the window. "account": the head stays
   * put over a narrow body that scrolls. "setup": a wide body between a fixed head and foot.
   */
  kind: 'centred' | 'account' | 'setup'
  emblem: ReactNode
  title: string
  lead?: ReactNode
  tabs?: ReactNode
  foot?: ReactNode
  children: ReactNode
}

const ARCHES = [0, 1, 2, 3, 4]

/** The frame of every screen that stands between the launch and the library. */
export function GateLayout({ kind, emblem, title, lead, tabs, foot, children }: GateLayoutProps) {
  return (
    <div className={classNames('gate', kind)}>
      <div className="gate-arches" aria-hidden>
        {ARCHES.map((arch) => (
          <span key={arch} />
        ))}
      </div>
      <header className="gate-head">
        <div className="gate-emblem">{emblem}</div>
        <div className="gate-title">
          <h1>{title}</h1>
          {lead && <p>{lead}</p>}
        </div>
        {tabs}
      </header>
      <div className="gate-body">
        <div className="gate-content">{children}</div>
      </div>
      {foot && <footer className="gate-foot">{foot}</footer>}
    </div>
  )
}
