import { classNames, Icon, type IconName } from '@kelo/ui'
import type { MouseEvent } from 'react'
import { once } from '../../lib/browser/doubleClick.ts'
import { tip, tipIfClipped, tipLabel } from '../tooltip/tip.ts'

/** An icon without text, which would push a long label out of the card's one line. */
export interface ProgressCardAction {
  icon: 'x' | 'refresh' | 'upload'
  label: string
  onClick: () => void
  /** The tooltip, when it should differ from the label. */
  title?: string
}

interface ProgressCardProps {
  icon?: IconName
  label: string
  /** Percent done. */
  progress?: number
  error?: boolean
  action?: ProgressCardAction
  className?: string
  role?: string
  'aria-label'?: string
  queuedCount?: number
  /** Names what is waiting, for screen readers and the badge's tooltip. */
  queuedLabel?: string
}

/** A sliver shows even before the work has got anywhere. */
const MIN_FILL_PERCENT = 3

/** The one look of background work. It has no position of its own. */
export function ProgressCard({
  icon,
  label,
  progress,
  error = false,
  action,
  className,
  queuedCount = 0,
  queuedLabel,
  ...semantics
}: ProgressCardProps) {
  const fill = error ? 100 : progress

  function act(click: MouseEvent) {
    // The card around the button may lead to its meeting.
    click.stopPropagation()
    // The next card's action, such as a cancel, takes the place of this one.
    if (action) once(action.onClick)(click)
  }

  return (
    <div className={classNames('prog-card', className)} {...semantics}>
      <div className="prog-card-head">
        {icon && (
          <span className="prog-card-icon">
            <Icon name={icon} size={13} />
          </span>
        )}
        <span className="prog-card-label ellipsis" {...tipIfClipped(label)}>
          {label}
        </span>
        <div className="prog-card-actions">
          {!error && progress !== undefined && (
            <span className="prog-card-pct">{Math.round(progress)}%</span>
          )}
          {!error && queuedCount !== 0 && (
            <span
              className="prog-card-queued badge brass"
              role={queuedLabel ? 'img' : undefined}
              {...tipLabel(queuedLabel)}
            >
              +{queuedCount}
            </span>
          )}
          {action && (
            <button
              type="button"
              className="prog-card-action icon-btn"
              aria-label={action.label}
              {...tip(action.title ?? action.label)}
              onClick={act}
            >
              <Icon name={action.icon} size={14} />
            </button>
          )}
        </div>
      </div>
      {fill !== undefined && (
        <div className={classNames('prog-card-track', error && 'error')}>
          <div style={{ transform: `scaleX(${Math.max(MIN_FILL_PERCENT, fill) / 100})` }} />
        </div>
      )}
    </div>
  )
}
