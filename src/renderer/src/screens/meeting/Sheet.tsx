/*
 * Presentational pieces shared by the meeting tabs: a captioned card, an empty state, a card for a
 * recording without speech, and an alert. They hold no state and show what their caller passes or
 * a fixed translation.
 */
import { classNames, Icon, type IconName } from '@kelo/ui'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'

interface SheetProps {
  caption: string
  actions?: ReactNode
  /**
   * Added to the card's own classes, not put in their place.
   */
  className?: string
  children: ReactNode
}

/** The card that holds a tab's content, under its caption and its controls. */
export function Sheet({ caption, actions, className, children }: SheetProps) {
  return (
    <section className={classNames('card sheet', className)}>
      <div className="sheet-head">
        <h2 className="eyebrow">{caption}</h2>
        <div className="sheet-actions">{actions}</div>
      </div>
      {children}
    </section>
  )
}

interface EmptyStateProps {
  icon: IconName
  title: string
  /**
   * Goes under the title, for an explanation or a button.
   */
  children: ReactNode
}

/** What stands in the place of content that does not exist yet. */
export function EmptyState({ icon, title, children }: EmptyStateProps) {
  return (
    <div className="empty-state">
      <div className="big-ic">
        <Icon name={icon} size={28} />
      </div>
      <h2>{title}</h2>
      {children}
    </div>
  )
}

export function NoSpeechCard() {
  const { t } = useTranslation('meetingDetail')
  return (
    <div className="card">
      <EmptyState icon="doc" title={t('noSpeechTitle')}>
        <p>{t('noSpeechSub')}</p>
      </EmptyState>
    </div>
  )
}

/**
 * The alert role lets a screen reader announce the message when it appears, without moving the
 * focus.
 */
export function SheetAlert({ children }: { children: ReactNode }) {
  return (
    <div role="alert" className="notice danger sheet-alert">
      <Icon name="alert" size={16} />
      <div>{children}</div>
    </div>
  )
}
