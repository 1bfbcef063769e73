/*
 * Shows which permissions are missing, with numbered steps and a settings button for each. The
 * missing access in the app state is turned into a list of remedies, and that one list drives the
 * summary, the steps and the buttons. The alert stays open until its close action runs, since
 * opening a settings page does not clear that state.
 */
import { useId } from 'react'
import { Trans, useTranslation } from 'react-i18next'
import { isWindows } from '../../lib/browser/platform.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import type { MissingAccess } from '../../state/appState.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { Modal } from '../modal/Modal.tsx'
import './micAccessAlert.css'

/**
 * `missing`, `steps` and `button` are translation keys, while `action` names the app action that
 * the button calls. `as const` keeps them literal, so that they can be used as typed keys.
 */
const MICROPHONE = {
  perm: 'mic',
  missing: 'missingMic',
  steps: ['mac', 'macApp'],
  button: 'openMic',
  action: 'openMicPrivacySettings',
} as const

const WINDOWS_MICROPHONE = { ...MICROPHONE, steps: ['win', 'winToggle'] } as const

const MEETING_SOUND = {
  perm: 'system_audio',
  missing: 'missingSystem',
  steps: ['macSys', 'macSysApp'],
  button: 'openSystem',
  action: 'openSystemAudioPrivacySettings',
} as const

/**
 * Must match the length of every `steps` list, or the numbering breaks across the separate lists.
 * With two remedies they start at 1 and 3, and the closing step is 5.
 */
const STEPS_EACH = 2

/** Windows asks no consent for the meeting sound. */
function remediesFor({ mic, system }: MissingAccess) {
  if (isWindows()) return mic ? [WINDOWS_MICROPHONE] : []
  return [...(mic ? [MICROPHONE] : []), ...(system ? [MEETING_SOUND] : [])]
}

/** Says what access a recording could not start without, and how to grant it. */
export function MicAccessAlert() {
  const { t } = useTranslation('recording', { keyPrefix: 'micAccess' })
  const missing = useAppState((state) => state.micAccessAlert)
  const actions = useAppActions()
  const titleId = useId()
  const messageId = useId()
  // Returns only after all the hooks have run, as React needs the same hooks on every render.
  if (!missing) return null
  const remedies = remediesFor(missing)

  function openSettings({ perm, action }: (typeof remedies)[number]) {
    actions.track('access_settings_opened', { perm })
    // A settings page that fails to open is only logged, and the alert stays.
    actions[action]().catch(logFailure(action))
  }

  return (
    <Modal
      className="access-alert"
      labelledBy={titleId}
      describedBy={`${messageId}-lead ${messageId}-missing`}
      onClose={actions.closeMicAccessAlert}
    >
      <div className="eyebrow">{t('eyebrow')}</div>
      <h2 id={titleId}>{t('title')}</h2>
      <p id={`${messageId}-lead`} className="muted">
        {t('lead')}
      </p>
      <ul id={`${messageId}-missing`}>
        {remedies.map((remedy) => (
          <li key={remedy.perm}>
            <Trans t={t} i18nKey={remedy.missing} components={{ b: <b /> }} />
          </li>
        ))}
      </ul>

      <b className="access-how">{t('howTitle')}</b>
      {remedies.map((remedy, index) => (
        <div key={remedy.perm}>
          <ol start={1 + index * STEPS_EACH}>
            {remedy.steps.map((step) => (
              <li key={step}>{t(step)}</li>
            ))}
          </ol>
          <button type="button" className="btn primary sm" onClick={() => openSettings(remedy)}>
            {t(remedy.button)}
          </button>
        </div>
      ))}
      <ol start={1 + remedies.length * STEPS_EACH}>
        <li>{t(isWindows() ? 'winAfter' : 'macAfter')}</li>
      </ol>
    </Modal>
  )
}
