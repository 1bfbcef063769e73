import { Toggle } from '@kelo/ui'
import { type ReactNode, useId } from 'react'
import { useTranslation } from 'react-i18next'
import { ErrorLine } from '../../components/ErrorLine.tsx'
import './row.css'

interface RowProps {
  title: string
  sub?: ReactNode
  /** The control at the right. */
  children?: ReactNode
  /** Takes the whole width under the line, as a form does. */
  below?: ReactNode
  error?: string | false | null
}

/** One labelled setting. */
export function Row({ title, sub, children, below, error }: RowProps) {
  return (
    <div className="set-row">
      <div className="set-row-line">
        <div className="set-row-text">
          <b>{title}</b>
          {sub && <p>{sub}</p>}
        </div>
        <div className="set-row-control">{children}</div>
      </div>
      {below}
      <ErrorLine text={error} />
    </div>
  )
}

interface SwitchRowProps {
  title: string
  sub: string
  on: boolean
  flip: () => void
  /** The last press could not be saved. */
  failed?: boolean
}

export function SwitchRow({ title, sub, on, flip, failed }: SwitchRowProps) {
  const { t } = useTranslation('settings')
  return (
    <Row title={title} sub={sub} error={failed && t('chrome.saveFailed')}>
      <Toggle on={on} set={flip} label={title} />
    </Row>
  )
}

/** Rows that belong together, in one frame. */
export function RowGroup({ title, children }: { title?: string; children: ReactNode }) {
  const titleId = useId()
  if (!title) return <div className="set-rows">{children}</div>
  return (
    <fieldset className="set-group" aria-labelledby={titleId}>
      <h4 id={titleId} className="eyebrow">
        {title}
      </h4>
      <div className="set-rows">{children}</div>
    </fieldset>
  )
}
