/*
 * Draws the settings window: a navigation list beside the body of the chosen section. The choice
 * lives in the app state, so pressing an entry only calls an action, and the new value then
 * selects the heading, the highlighted entry and the content. The settings snapshot is read once
 * for the window and handed down to the sections that need it.
 */
import { CloseButton, classNames, Icon, type IconName } from '@kelo/ui'
import { type ReactNode, useId } from 'react'
import { useTranslation } from 'react-i18next'
import { Modal } from '../../components/modal/Modal.tsx'
import type { SettingsSection } from '../../state/appState.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { AccountSection } from './account/AccountSection.tsx'
import { CalendarsSection } from './CalendarsSection.tsx'
import { RecordingSection, useRecordingSettings } from './recording/RecordingSection.tsx'
import { StorageSection } from './storage/StorageSection.tsx'
import { TemplatesSection } from './templates/TemplatesSection.tsx'
import { useSettingsSnapshot } from './useSettingsSnapshot.ts'
import './settings.css'

/**
 * The order here is the order of the navigation. Entries without a coach value get no data-coach
 * attribute, since React leaves out undefined ones.
 */
const SECTIONS: { key: SettingsSection; icon: IconName; coach?: string }[] = [
  { key: 'account', icon: 'user' },
  { key: 'recording', icon: 'mic' },
  { key: 'storage', icon: 'folder' },
  { key: 'templates', icon: 'layout', coach: 'templates-tab' },
  { key: 'calendars', icon: 'calendar' },
]

export function SettingsModal({ onAddCalendar }: { onAddCalendar?: () => void }) {
  const { t } = useTranslation('settings')
  const { closeSettings, setSettingsSection } = useAppActions()
  const section = useAppState((state) => state.settingsSection)
  const titleId = useId()

  // Held here, so that they outlast a switch of sections.
  const snapshot = useSettingsSnapshot()
  // Passes false for as long as there is no snapshot.
  const recording = useRecordingSettings(snapshot?.openAtLogin ?? false)

  // The Record type demands an entry for each section, so a new one cannot be forgotten. Creating
  // these elements does not mount them: only the chosen one is rendered, and the key on the body
  // mounts it afresh at each switch.
  const contents: Record<SettingsSection, ReactNode> = {
    account: <AccountSection />,
    recording: <RecordingSection {...recording} />,
    storage: <StorageSection folder={snapshot?.storageDir} />,
    templates: <TemplatesSection />,
    calendars: <CalendarsSection onAddCalendar={onAddCalendar} />,
  }

  return (
    <Modal className="settings" labelledBy={titleId} onClose={closeSettings}>
      <nav className="settings-nav">
        <h2 id={titleId}>{t('chrome.modalTitle')}</h2>
        {SECTIONS.map(({ key, icon, coach }) => (
          <button
            key={key}
            type="button"
            className={classNames('list-row', key === section && 'on')}
            aria-current={key === section ? 'page' : undefined}
            data-coach={coach}
            onClick={() => setSettingsSection(key)}
          >
            <Icon name={icon} size={16} />
            {t(`chrome.nav.${key}`)}
          </button>
        ))}
      </nav>
      <h3 className="settings-heading">{t(`${section}.title`)}</h3>
      <div key={section} className="settings-body">
        {contents[section]}
      </div>
      <CloseButton
        className="set-close"
        aria-label={t('chrome.closeAriaLabel')}
        onClick={closeSettings}
      />
    </Modal>
  )
}
