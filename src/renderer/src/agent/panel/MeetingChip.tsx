/*
 * Draws one meeting as a chip, with an icon that tells the open meeting from an attached one and,
 * if asked for, a button to remove it.
 */
import { classNames, Icon } from '@kelo/ui'
import { tipIfClipped } from '../../components/tooltip/tip.ts'

interface MeetingChipProps {
  name: string
  /** The open meeting, as opposed to an attached one. */
  isContext?: boolean
  /**
   * Left out, the chip has no button. The label is the button's accessible name, since it shows
   * just an icon.
   */
  remove?: { label: string; onClick: () => void }
}

export function MeetingChip({ name, isContext, remove }: MeetingChipProps) {
  return (
    <span className={classNames('agent-chip', isContext && 'context')}>
      <Icon name={isContext ? 'message' : 'clip'} size={13} />
      <span className="ellipsis" {...tipIfClipped(name)}>
        {name}
      </span>
      {remove && (
        <button type="button" aria-label={remove.label} onClick={remove.onClick}>
          <Icon name="x" size={13} />
        </button>
      )}
    </span>
  )
}
