/*
 * Keeps the sign-in form as plain data, changed only by a pure reducer. Typing and consent fill it
 * until `canSubmit` agrees. `checkFields` may then lead to `faulted`; otherwise `sent` is followed
 * by `ended` or `refused`.
 */
import { registerFormSchema } from '@kelo/validation'
import { fieldErrorsFromIssues, type ValidationFieldError } from '@kelo/validation/messages'
import type { ErrKind } from './classifyError.ts'

export type Mode = 'login' | 'register'
export type TextField = 'email' | 'password' | 'confirmPassword'
type FieldErrors = Partial<Record<string, ValidationFieldError>>

/**
 * `fieldErrors` come from the check before a request, `failure` from the request itself.
 */
export interface FormState extends Record<TextField, string> {
  mode: Mode
  tosConsent: boolean
  busy: boolean
  failure: ErrKind | null
  fieldErrors: FieldErrors
}

export type FormEvent =
  | { type: 'switched'; mode: Mode }
  | { type: 'typed'; field: TextField; value: string }
  | { type: 'consented'; given: boolean }
  | { type: 'faulted'; fieldErrors: FieldErrors }
  | { type: 'sent' }
  | { type: 'ended' }
  | { type: 'refused'; failure: ErrKind }

export function emptyForm(mode: Mode): FormState {
  return {
    mode,
    email: '',
    password: '',
    confirmPassword: '',
    tosConsent: false,
    busy: false,
    failure: null,
    fieldErrors: {},
  }
}

export function reduceForm(form: FormState, event: FormEvent): FormState {
  switch (event.type) {
    case 'switched':
      // Passwords, consent and errors do not carry over to the other mode. `busy` does, since a
      // running request must go on blocking a second one.
      return { ...emptyForm(event.mode), email: form.email, busy: form.busy }
    case 'typed': {
      // Drops the error of the edited field only: typing an email leaves a password error
      // standing.
      const { [event.field]: _, ...fieldErrors } = form.fieldErrors
      return { ...form, [event.field]: event.value, fieldErrors }
    }
    case 'consented':
      return { ...form, tosConsent: event.given }
    case 'faulted':
      return { ...form, fieldErrors: event.fieldErrors }
    case 'sent':
      return { ...form, busy: true, failure: null, fieldErrors: {} }
    case 'ended':
      return { ...form, busy: false }
    case 'refused':
      // With the passwords emptied, `canSubmit` is false until they are typed again.
      return { ...form, busy: false, failure: event.failure, password: '', confirmPassword: '' }
  }
}

export function canSubmit(form: FormState): boolean {
  // Only the email is trimmed, because spaces may belong to a password.
  if (form.email.trim() === '' || form.password === '') return false
  return form.mode === 'login' || (form.confirmPassword !== '' && form.tosConsent)
}

/** What stops a registration before any request. A sign-in is not checked here. */
export function checkFields(form: FormState): FieldErrors | null {
  if (form.mode === 'login') return null
  const { error } = registerFormSchema.safeParse({ ...form, email: form.email.trim() })
  return error ? fieldErrorsFromIssues(error.issues) : null
}

const BLAMED_FIELDS: Record<ErrKind, TextField[]> = {
  invalid: ['email', 'password'],
  email_taken: ['email'],
  generic: [],
  network: [],
}

export function isInvalid({ failure, fieldErrors }: FormState, field: TextField): boolean {
  // `email_taken` marks the email alone, and `network` marks no field.
  return field in fieldErrors || (failure !== null && BLAMED_FIELDS[failure].includes(field))
}
