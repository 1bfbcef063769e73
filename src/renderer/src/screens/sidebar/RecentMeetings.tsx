import { classNames } from '@kelo/ui'
import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { tipIfClipped } from '../../components/tooltip/tip.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { leadingTo } from './NavItem.tsx'
import type { SectionProps } from './shape.ts'

const RECENT_COUNT = 4

export function RecentMeetings({ onNavigate }: Pick<SectionProps, 'onNavigate'>) {
  const { t } = useTranslation('sidebar')
  const { openMeeting } = useAppActions()
  const headingId = useId()
  const recent = useAppState((state) => state.meetings.slice(0, RECENT_COUNT))
  const openId = useAppState((state) => state.route === 'meeting' && state.selectedMeetingId)

  return (
    <nav className="sidebar-fades" aria-labelledby={headingId}>
      <div id={headingId} className="sidebar-heading eyebrow">
        {t('recentHeader')}
      </div>
      <div className="sidebar-group">
        {recent.map(({ id, title, kind, dateLabel: date, durationMin: min }) => (
          <button
            key={id}
            type="button"
            className={classNames('list-row sidebar-recent', id === openId && 'on')}
            aria-current={id === openId ? 'page' : undefined}
            onClick={leadingTo(onNavigate, () => openMeeting(id))}
          >
            <span className="ellipsis" {...tipIfClipped(title)}>
              {title}
            </span>
            <span className="sidebar-subline ellipsis">
              {kind === 'note' ? t('recentMetaNote', { date }) : t('recentMeta', { date, min })}
            </span>
          </button>
        ))}
      </div>
    </nav>
  )
}
