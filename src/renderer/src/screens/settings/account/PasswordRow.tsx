/*
 * Changes the password through a form that unfolds below its row. A submission is checked locally
 * first, and a mistake found there never reaches the service; otherwise the request runs and its
 * refusal is reduced to one of a few error codes. The codes are the last part of the translation
 * keys, and `attempt` decides which of error, busy button or success text is shown.
 */
import { Button } from '@kelo/ui'
import { PASSWORD_MIN } from '@kelo/validation'
import { type FormEvent, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { messageOf } from '../../../lib/errors/ipcError.ts'
import { logFailure } from '../../../lib/errors/logFailure.ts'
import { useAppActions } from '../../../state/useApp.ts'
import { Row } from '../Row.tsx'

const BLANK = { current: '', new: '' }
/**
 * The names serve as state keys, as translation keys and as the start of the autocomplete hints
 * `current-password` and `new-password`, which browsers and password managers know. Renaming one
 * changes all three.
 */
const FIELDS = ['current', 'new'] as const

type PasswordError = 'tooShort' | 'sameAsOld' | 'wrongCurrent' | 'generic'
/**
 * An error can exist only together with 'failed', so a stale one cannot linger beside another
 * state.
 */
type Attempt = { is: 'none' | 'running' | 'done' } | { is: 'failed'; error: PasswordError }

/**
 * Length is checked before sameness, so a new password that is both too short and unchanged is
 * reported as 'tooShort'. An empty current password passes here unless the new one is refused.
 */
function mistakeIn(passwords: typeof BLANK): PasswordError | null {
  if (passwords.new.length < PASSWORD_MIN) return 'tooShort'
  return passwords.new === passwords.current ? 'sameAsOld' : null
}

/**
 * Works on the message text, as no status code is read. "HTTP 400", "HTTP 401" and "HTTP 403"
 * blame the current password; "HTTP 404", "HTTP 500" or a message without a status give 'generic'.
 */
const refusalOf = (error: unknown): PasswordError =>
  /HTTP 40[013]/.test(messageOf(error)) ? 'wrongCurrent' : 'generic'

export function PasswordRow() {
  const { t } = useTranslation(['settings', 'common'])
  const { changePassword } = useAppActions()
  const opener = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  const [passwords, setPasswords] = useState(BLANK)
  const [attempt, setAttempt] = useState<Attempt>({ is: 'none' })

  async function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    const mistake = mistakeIn(passwords)
    if (mistake) return setAttempt({ is: 'failed', error: mistake })

    setAttempt({ is: 'running' })
    try {
      await changePassword(passwords.current, passwords.new)
      setAttempt({ is: 'done' })
      // Clears the typed passwords, which would otherwise stay in state after the form is gone.
      setPasswords(BLANK)
      setOpen(false)
      // Closing the form removes the element that had focus, so focus goes back to the button that
      // opened it.
      opener.current?.focus()
    } catch (error) {
      logFailure('changePassword')(error)
      setAttempt({ is: 'failed', error: refusalOf(error) })
    }
  }

  // A plain element, not a component declared inside this one. Such a component would be a new
  // type on each render, and the inputs would remount and lose focus at every keystroke.
  const form = (
    <form className="password-form" onSubmit={submit}>
      {FIELDS.map((name) => (
        <label key={name} className="field">
          <span className="field-label">{t(`account.password.${name}`)}</span>
          <input
            type="password"
            className="input"
            autoComplete={`${name}-password`}
            value={passwords[name]}
            onChange={(event) => setPasswords({ ...passwords, [name]: event.target.value })}
          />
        </label>
      ))}
      <Button
        type="submit"
        size="small"
        fullWidth={false}
        busy={attempt.is === 'running'}
        busyText={t('account.password.saving')}
      >
        {t('account.password.save')}
      </Button>
    </form>
  )

  return (
    <Row
      title={t('account.password.label')}
      sub={t('account.password.sub')}
      error={attempt.is === 'failed' && t(`account.password.errors.${attempt.error}`)}
      below={
        <>
          {open && form}
          {attempt.is === 'done' && (
            <p className="password-changed" role="status">
              {t('account.password.success')}
            </p>
          )}
        </>
      }
    >
      <button
        ref={opener}
        type="button"
        className="btn sm"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        {t(open ? 'common:cancel' : 'account.password.change')}
      </button>
    </Row>
  )
}
