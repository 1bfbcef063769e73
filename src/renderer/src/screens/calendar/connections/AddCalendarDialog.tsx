/*
 * Shows the form that connects a calendar and reports why an attempt failed. The values, the
 * submission and its outcome live in useConnectForm; the dialog maps them to fields, focus and
 * messages. The transport decides which fields exist: a single address for a link, or server, user
 * name and password for an account. While an attempt runs, the fields are read-only and the dialog
 * can't be closed.
 */
import { BUSY_BUTTON, CloseButton, classNames, Icon } from '@kelo/ui'
import { CALENDAR_NAME_MAX, MAX_CALENDAR_CONNECTIONS } from '@kelo/validation'
import { type ComponentProps, useEffect, useId, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { Modal } from '../../../components/modal/Modal.tsx'
import { currentLocale } from '../../../i18n/i18n.ts'
import { textForCode } from '../../../i18n/textForCode.ts'
import { siteLink } from '../../../lib/browser/siteLink.ts'
import { openExternal } from '../../../state/window/openExternal.ts'
import { notifyCalendarConnectionsChanged } from '../data/useCalendarConnections.ts'
import type { ConnectFailure, ConnectForm, Transport } from './connectForm.ts'
import { TransportSwitch } from './TransportSwitch.tsx'
import { useConnectForm } from './useConnectForm.ts'
import './addCalendarDialog.css'

const HELP_PATH = '/blog/calendar-setup'

/**
 * The transport is set by its own switch, so the text fields cover the remaining keys.
 */
type FieldName = Exclude<keyof ConnectForm, 'transport'>

/**
 * Picks the message by failure and transport. For "ics", "invalid_credentials" becomes
 * "invalid_credentials_ics"; other codes pass unchanged. The count is there for a text that names
 * the limit.
 */
function failureText(failure: ConnectFailure, transport: Transport): string {
  // A link has no password that could be wrong.
  const isRefusedLink = transport === 'ics' && failure === 'invalid_credentials'
  const code = isRefusedLink ? 'invalid_credentials_ics' : failure
  return textForCode('calendar:connections.errors', code, { count: MAX_CALENDAR_CONNECTIONS })
}

/**
 * The caller's props are spread last, so the password field can replace autoComplete "off" with
 * "new-password". A ref arrives among those props and reaches the input itself.
 */
function Field({ label, ...input }: ComponentProps<'input'> & { label: string }) {
  return (
    <label className="field">
      <span className="field-label">{label}</span>
      <input className="input" autoComplete="off" {...input} />
    </label>
  )
}

/** Connects a calendar by its ICS link or by a CalDAV account. */
export function AddCalendarDialog({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation('calendar')
  const [titleId, hintId, errorId] = [useId(), useId(), useId()]
  // Once connected, the change is announced before the dialog closes, so that lists of connections
  // elsewhere can read themselves again.
  const { form, edit, submit, busy, canSubmit, failure } = useConnectForm(() => {
    notifyCalendarConnectionsChanged()
    onClose()
  })
  const isLink = form.transport === 'ics'

  // The field to correct gets the focus.
  const address = useRef<HTMLInputElement>(null)
  // Mounted only in the account form, so it is null for a link. The address ref serves both forms,
  // since only one of the two address fields exists at a time.
  const password = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (!failure) return
    // Refused credentials lead to the password if there is one. For a link, or after another
    // failure, the focus goes to the address.
    const field = (failure === 'invalid_credentials' && password.current) || address.current
    field?.focus()
  }, [failure])

  // The props shared by the text fields. Read-only, unlike disabled, lets a field keep the focus
  // while the attempt runs.
  const field = (name: FieldName): ComponentProps<typeof Field> => ({
    label: t(`connections.form.${name}`),
    value: form[name],
    readOnly: busy,
    // Hands over only the changed key and leaves merging it into the form to the hook.
    onChange: ({ target }) => edit({ [name]: target.value }),
  })
  // A failure marks each required field invalid and points it to the error text, after its own
  // hint if it has one. With neither, the attribute is left out instead of being empty.
  const requiredField = (name: FieldName, hint?: string) => ({
    ...field(name),
    required: true,
    spellCheck: false,
    'aria-invalid': failure !== null,
    'aria-describedby': classNames(hint, failure && errorId) || undefined,
  })

  // While busy, the modal's request to close is ignored and the close button is disabled, so an
  // attempt can't lose its dialog halfway.
  return (
    <Modal
      className="dialog-form add-calendar"
      labelledBy={titleId}
      onClose={() => busy || onClose()}
    >
      <div className="add-calendar-head">
        <h2 id={titleId}>{t('connections.addTitle')}</h2>
        <CloseButton
          iconSize={18}
          aria-label={t('detail.close')}
          disabled={busy}
          onClick={onClose}
        />
      </div>

      <form
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load a new page.
          event.preventDefault()
          void submit()
        }}
      >
        <TransportSwitch
          value={form.transport}
          disabled={busy}
          onChange={(transport) => edit({ transport })}
        />
        <Field
          {...field('name')}
          placeholder={t('connections.form.namePlaceholder')}
          maxLength={CALENDAR_NAME_MAX}
        />
        {isLink ? (
          <Field ref={address} {...requiredField('url', hintId)} />
        ) : (
          <>
            <Field ref={address} {...requiredField('serverUrl')} />
            <Field {...requiredField('username')} />
            <Field
              ref={password}
              {...requiredField('password', hintId)}
              type="password"
              autoComplete="new-password"
            />
          </>
        )}
        <p id={hintId} className="set-hint add-calendar-hint">
          {t(isLink ? 'connections.form.hintIcs' : 'connections.form.hintCaldav')}
        </p>
        {failure && (
          <p id={errorId} className="set-hint set-hint--error set-hint--icon" role="alert">
            <span className="set-hint-icon" aria-hidden="true">
              <Icon name="alert" size={16} />
            </span>
            {failureText(failure, form.transport)}
          </p>
        )}
        <button
          type="button"
          className="link-btn"
          onClick={() => openExternal(siteLink(HELP_PATH, currentLocale()))}
        >
          {t('connections.form.help')}
        </button>
        <button
          type="submit"
          className="btn primary"
          disabled={!canSubmit}
          {...(busy && BUSY_BUTTON)}
        >
          {busy && <span className="spinner" />}
          {t(busy ? 'connections.form.checking' : 'connections.form.submit')}
        </button>
      </form>
    </Modal>
  )
}
