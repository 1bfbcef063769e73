/*
 * Lays out a popover that hangs on an anchor element: a head with the title and a close button, a
 * row with the time, then the caller's children. Generated ids tie the title and the time to the
 * popover as its label and description. The row used for the time is exported as well, so the
 * callers' rows get the same layout.
 */
import { CloseButton, classNames, Icon, type IconName } from '@kelo/ui'
import { type ReactNode, type Ref, useId } from 'react'
import { useTranslation } from 'react-i18next'
import { AnchoredPopover } from '../../../components/overlay/AnchoredPopover.tsx'
import { tipIfClipped } from '../../../components/tooltip/tip.ts'

export interface CardProps {
  anchor: HTMLElement
  /**
   * Called by the close button and handed to the popover for its own ways of closing.
   */
  onClose: () => void
}

interface DetailsCardProps extends CardProps {
  title: string
  /** Read out with the title. */
  when: ReactNode
  /**
   * Lets the owner move the focus to the close button when a focused control inside the card
   * disappears.
   */
  closeRef?: Ref<HTMLButtonElement>
  children: ReactNode
}

/** The frame in which an event or a recording tells about itself. */
export function DetailsCard(props: DetailsCardProps) {
  const { anchor, onClose, title, when, closeRef, children } = props
  const { t } = useTranslation('calendar')
  const titleId = useId()
  const whenId = useId()

  return (
    <AnchoredPopover
      anchor={anchor}
      onClose={onClose}
      labelledBy={titleId}
      describedBy={whenId}
      className="cal-card"
    >
      <div className="cal-card-head">
        <h2 id={titleId} {...tipIfClipped(title)}>
          {title}
        </h2>
        <CloseButton
          ref={closeRef}
          iconSize={18}
          aria-label={t('detail.close')}
          onClick={onClose}
        />
      </div>
      <DetailRow icon="clock">
        <span id={whenId}>{when}</span>
      </DetailRow>
      {children}
    </AnchoredPopover>
  )
}

interface DetailRowProps {
  icon: IconName
  className?: string
  children: ReactNode
}

export function DetailRow({ icon, className, children }: DetailRowProps) {
  return (
    <div className={classNames('cal-card-row', className)}>
      <Icon name={icon} size={16} />
      {children}
    </div>
  )
}
