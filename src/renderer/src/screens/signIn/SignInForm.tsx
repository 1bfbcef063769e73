/*
 * Draws the sign-in and the registration as one form, where the mode decides the texts, the fields
 * and the links. It keeps no state of its own: values come in through `form`, changes go out as
 * events through `dispatch`, and sending is left to `submit`. The caller also decides where "back"
 * leads and whether the session-only note shows.
 */
import { BUSY_BUTTON, Icon, KeloLogo } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { currentLocale } from '../../i18n/i18n.ts'
import { siteLink } from '../../lib/browser/siteLink.ts'
import { openExternal } from '../../state/window/openExternal.ts'
import { GateLayout } from '../gate/GateLayout.tsx'
import { ConsentLine } from './ConsentLine.tsx'
import { CredentialField } from './CredentialField.tsx'
import { canSubmit } from './formState.ts'
import { reveal } from './reveal.ts'
import type { SignInControls } from './useSignInForm.ts'

/**
 * Takes all that the hook returns except `leave`. The form cannot abandon a running attempt
 * itself, so that stays with the caller that holds the hook.
 */
interface SignInFormProps extends Omit<SignInControls, 'leave'> {
  sessionOnly: boolean
  onBack: () => void
}

const MODES = ['login', 'register'] as const

/**
 * `busy` replaces the label of the submit button while a request runs: in login mode it reads
 * `submit.loggingIn` then and `submit.login` otherwise.
 */
const TEXTS = {
  login: { title: 'title', lead: 'subtitle', busy: 'submit.loggingIn' },
  register: { title: 'registerTitle', lead: 'registerSubtitle', busy: 'submit.registering' },
} as const

/**
 * It needs `type="button"` because one of these sits inside the form, where a button submits by
 * default. The locale is read at the click, so a language changed meanwhile counts.
 */
function SiteButton({ path, children }: { path: string; children: string }) {
  return (
    <button
      type="button"
      className="link-btn sign-in-link"
      onClick={() => openExternal(siteLink(path, currentLocale()))}
    >
      {children}
    </button>
  )
}

export function SignInForm({ form, dispatch, submit, sessionOnly, onBack }: SignInFormProps) {
  const { t } = useTranslation('login')
  const { mode, busy, failure } = form
  const shared = { form, dispatch }

  const tabs = (
    <div className="segmented sign-in-tabs">
      {MODES.map((tab) => (
        <button
          key={tab}
          type="button"
          aria-pressed={tab === mode}
          onClick={() => dispatch({ type: 'switched', mode: tab })}
        >
          {t(`tabs.${tab}`)}
        </button>
      ))}
    </div>
  )

  // `noValidate` turns off the browser's own checks, so the messages come from the form state
  // alone. The alert's ref is one module-level function, so React calls it when the alert appears
  // and not at each redraw.
  return (
    <GateLayout
      kind="account"
      emblem={<KeloLogo size={56} />}
      title={t(TEXTS[mode].title)}
      lead={<span className="sign-in-lead">{t(TEXTS[mode].lead)}</span>}
      tabs={tabs}
    >
      <form
        className="sign-in-form"
        noValidate
        onSubmit={(event) => {
          // Without this the browser would send the form itself and load a new page.
          event.preventDefault()
          // `submit` turns a refused request into form state, so nobody has to wait for its
          // promise.
          void submit()
        }}
      >
        <CredentialField
          {...shared}
          field="email"
          type="email"
          autoComplete="email"
          autoFocus
          placeholder={t('fields.emailPlaceholder')}
        />
        <CredentialField
          {...shared}
          field="password"
          type="password"
          autoComplete={mode === 'login' ? 'current-password' : 'new-password'}
          besideLabel={
            mode === 'login' && (
              <SiteButton path="/forgot-password">{t('fields.forgotPassword')}</SiteButton>
            )
          }
        />
        {mode === 'register' && (
          <>
            <CredentialField
              {...shared}
              field="confirmPassword"
              type="password"
              autoComplete="new-password"
            />
            <ConsentLine
              given={form.tosConsent}
              onChange={(given) => dispatch({ type: 'consented', given })}
            />
          </>
        )}
        {failure && (
          <p ref={reveal} className="notice danger" role="alert">
            <Icon name="alert" size={16} />
            {t(`errors.${failure}`)}
          </p>
        )}
        <button
          type="submit"
          className="btn primary lg"
          disabled={!canSubmit(form)}
          {...(busy && BUSY_BUTTON)}
        >
          {t(busy ? TEXTS[mode].busy : `submit.${mode}`)}
        </button>
      </form>
      <button type="button" className="btn" onClick={onBack}>
        {t('welcome.back')}
      </button>
      {mode === 'login' && <SiteButton path="/sign-up">{t('signUpLink')}</SiteButton>}
      {sessionOnly && <p className="sign-in-note">{t('sessionOnlyNote')}</p>}
    </GateLayout>
  )
}
