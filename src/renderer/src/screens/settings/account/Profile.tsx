/*
 * Shows who is signed in, or offers a guest the way in. The profile re-reads the account on
 * mounting and on window focus, and the fresh account arrives again as a prop. From it the name
 * row seeds an editable field, and the email row decides whether to offer confirmation. Without a
 * profile, the offline flag chooses between a retry with a notice and a sign-in button.
 */
import type { MeResponse } from '@kelo/shared-types'
import { Button } from '@kelo/ui'
import { PROFILE_NAME_MAX } from '@kelo/validation'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { tipIfClipped } from '../../../components/tooltip/tip.ts'
import { logFailure } from '../../../lib/errors/logFailure.ts'
import { onWindow } from '../../../lib/teardown.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { useConfirmEmail } from '../../verifyEmail/useConfirmEmail.ts'
import { Row } from '../Row.tsx'

const useTexts = () => useTranslation('settings', { keyPrefix: 'account' }).t

export function Profile({ account }: { account: MeResponse }) {
  const { refreshAuth } = useAppActions()

  // The address may have been confirmed, or the name changed, somewhere else.
  useEffect(() => {
    // A failed read is logged and not shown, since the user did not ask for it.
    const read = () => void refreshAuth().catch(logFailure('refreshAuth'))
    read()
    // Returns what `onWindow` gives back as the effect's cleanup, so the listener does not outlive
    // the profile or pile up when the email changes.
    return onWindow('focus', read)
  }, [account.email, refreshAuth])

  return (
    <>
      <NameRow stored={account.name ?? ''} />
      <EmailRow account={account} />
    </>
  )
}

/** For a guest, and for a start that could not reach the service. */
export function NoProfile() {
  const t = useTexts()
  const { requestSignIn, retryAuthRestore } = useAppActions()
  const offline = useAppState((state) => state.offlineSignedIn)

  // The service may have come back since it was last asked.
  useEffect(() => {
    if (offline) void retryAuthRestore()
  }, [offline, retryAuthRestore])

  // Stands after the hooks, because React needs them to run in the same order on every render.
  if (offline) return <Row title={t('guest.title')} sub={t('offline.sub')} />

  return (
    <Row title={t('guest.title')} sub={t('guest.sub')}>
      <Button size="small" fullWidth={false} onClick={() => requestSignIn()}>
        {t('guest.signIn')}
      </Button>
    </Row>
  )
}

function NameRow({ stored }: { stored: string }) {
  const t = useTexts()
  const { updateName } = useAppActions()
  const placeholder = useAppState((state) => state.user.name)
  // Keeps the typed text beside the stored name it was started from, which lets the next line
  // notice that the stored name has changed.
  const [field, setField] = useState({ stored, typed: stored })
  // Setting state during render restarts the field before anything stale is painted. With "Ann"
  // stored and "Anna" typed, a stored name of "Bob" turns the field into "Bob" and drops the
  // typing. The condition is false on the rerender, so this does not loop.
  if (field.stored !== stored) setField({ stored, typed: stored })
  const [saving, setSaving] = useState<'none' | 'running' | 'failed'>('none')
  // The trimmed name is what gets compared and saved. "Ann " over a stored "Ann" shows no save
  // button, and neither does a field of spaces.
  const name = field.typed.trim()

  async function save() {
    setSaving('running')
    try {
      await updateName(name)
      // The typed text is left alone. The save button goes away once the new name comes back as
      // `stored`.
      setSaving('none')
    } catch (error) {
      logFailure('updateName')(error)
      setSaving('failed')
    }
  }

  return (
    <Row title={t('name.label')} error={saving === 'failed' && t('name.error')}>
      <input
        className="input profile-name"
        value={field.typed}
        maxLength={PROFILE_NAME_MAX}
        placeholder={placeholder}
        aria-label={t('name.label')}
        onChange={(event) => setField({ stored, typed: event.target.value })}
      />
      {name !== '' && name !== stored && (
        <Button
          size="small"
          fullWidth={false}
          busy={saving === 'running'}
          busyText={t('name.saving')}
          onClick={save}
        >
          {t('name.save')}
        </Button>
      )}
    </Row>
  )
}

function EmailRow({ account }: { account: MeResponse }) {
  const t = useTexts()
  const { confirm, busy, error } = useConfirmEmail()
  // Gates the error as well as the button, so an error left in the hook disappears when the
  // address is confirmed.
  const unconfirmed = !account.emailVerified

  return (
    <Row title={t('email.label')} error={unconfirmed && error && t(`email.errors.${error}`)}>
      <div className="profile-email">
        <span className="mono ellipsis" {...tipIfClipped(account.email)}>
          {account.email}
        </span>
        {unconfirmed && (
          <Button
            size="small"
            fullWidth={false}
            busy={busy}
            busyText={t('email.sending')}
            onClick={confirm}
          >
            {t('email.confirm')}
          </Button>
        )}
      </div>
    </Row>
  )
}
