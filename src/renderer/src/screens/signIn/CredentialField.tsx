/*
 * Renders one labelled text input of the sign-in form with its error beneath. The value and the
 * error come from the shared form state, and typing goes back to it as a dispatched action, so
 * nothing is stored here.
 */
import { type ComponentProps, type ReactNode, useId, useLayoutEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { fieldErrorText } from '../../i18n/fieldErrorText.ts'
import { isInvalid, type TextField } from './formState.ts'
import { revealField } from './reveal.ts'
import type { SignInControls } from './useSignInForm.ts'

interface CredentialFieldProps
  extends Pick<SignInControls, 'form' | 'dispatch'>,
    Pick<ComponentProps<'input'>, 'type' | 'autoComplete' | 'autoFocus' | 'placeholder'> {
  /**
   * One key selects the value, the error and the label's translation.
   */
  field: TextField
  besideLabel?: ReactNode
}

export function CredentialField(props: CredentialFieldProps) {
  // Whatever is not named here is spread onto the input, so a new prop of the component itself
  // must be taken out on this line.
  const { form, dispatch, field, besideLabel, ...input } = props
  const { t } = useTranslation('login')
  const id = useId()
  const error = form.fieldErrors[field]
  // Null while there is no error, and the reveal effect passes it on as such.
  const line = useRef<HTMLParagraphElement>(null)

  // Each try has its own errors, so one that is made again comes into view again.
  useLayoutEffect(() => revealField(line.current), [error])

  return (
    <div className="field">
      <div className="sign-in-label">
        <label className="field-label" htmlFor={id}>
          {t(`fields.${field}`)}
        </label>
        {besideLabel}
      </div>
      <input
        {...input}
        id={id}
        className="input"
        value={form[field]}
        aria-invalid={isInvalid(form, field)}
        aria-describedby={error && `${id}-error`}
        onChange={(event) => dispatch({ type: 'typed', field, value: event.target.value })}
      />
      {error && (
        <p ref={line} id={`${id}-error`} className="set-hint set-hint--error" role="alert">
          {fieldErrorText(error)}
        </p>
      )}
    </div>
  )
}
