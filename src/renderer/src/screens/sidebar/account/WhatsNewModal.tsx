/*
 * Renders the changelog constant as a dialog, one section per release, with dates and items in the
 * current interface language. Nothing is loaded or kept in state here: the dialog is there as long
 * as its parent renders it, and closing only calls back.
 */
import { CHANGELOG, CHANGELOG_GROUPS, type ChangelogRelease } from '@kelo/shared-types'
import { CloseButton } from '@kelo/ui'
import { Fragment, useId } from 'react'
import { createPortal } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { Modal } from '../../../components/modal/Modal.tsx'
import { currentLocale, formatLocale } from '../../../i18n/i18n.ts'
import './whatsNew.css'

/**
 * Expects a bare calendar day, because the time is appended here; a string that already had one
 * would give an invalid date.
 */
function formatReleaseDate(date: string, language: string): string {
  // Without a time it would be read as midnight UTC, which is the day before west of Greenwich.
  const localDay = new Date(`${date}T00:00`)
  return localDay.toLocaleDateString(formatLocale(language), { dateStyle: 'long' })
}

/**
 * Groups follow the order of the shared group list, not that of the release's own keys, and a
 * group the release lacks gets no heading. Item texts serve as React keys, so they must differ
 * within a group.
 */
function Release({ release }: { release: ChangelogRelease }) {
  const { t } = useTranslation('whatsNew')
  const locale = currentLocale()

  return (
    <section className="release">
      <div className="release-head">
        <h3>{formatReleaseDate(release.date, locale)}</h3>
        <span className="badge brass mono">{release.version}</span>
      </div>
      {CHANGELOG_GROUPS.filter((group) => release[group]).map((group) => (
        <Fragment key={group}>
          <h4 className="eyebrow">{t(`groups.${group}`)}</h4>
          <ul>
            {release[group]?.[locale].map((item) => (
              <li key={item}>{item}</li>
            ))}
          </ul>
        </Fragment>
      ))}
    </section>
  )
}

export function WhatsNewModal({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation('whatsNew')
  const titleId = useId()

  // The portal puts the dialog under the body, where the sidebar's layout cannot clip it.
  return createPortal(
    <Modal className="whats-new" labelledBy={titleId} onClose={onClose}>
      <div className="whats-new-head">
        <h2 id={titleId}>{t('title')}</h2>
        <CloseButton iconSize={18} aria-label={t('chrome.closeAriaLabel')} onClick={onClose} />
      </div>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls what has the focus */}
      <div className="whats-new-list" tabIndex={0}>
        {CHANGELOG.map((release) => (
          <Release key={release.version} release={release} />
        ))}
      </div>
    </Modal>,
    document.body,
  )
}
