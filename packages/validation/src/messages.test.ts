import { expect, test } from 'vitest'
import { fieldErrorsFromIssues } from './messages.ts'
import { registerFormSchema } from './requests/account.ts'

const form = {
  email: 'anna@example.com',
  password: 'long enough',
  confirmPassword: 'long enough',
  tosConsent: true,
}
const differs = { key: 'validation.passwordsDoNotMatch' }

test.each([
  [{ confirmPassword: 'another one' }, { confirmPassword: differs }],
  [
    { password: 'short' },
    { password: { key: 'validation.tooShort', params: { count: 8 } }, confirmPassword: differs },
  ],
  [
    { confirmPassword: 'x'.repeat(201) },
    { confirmPassword: { key: 'validation.tooLong', params: { count: 200 } } },
  ],
  [{ email: 'anna' }, { email: { key: 'validation.invalidEmail' } }],
  [{ tosConsent: false }, { tosConsent: { key: 'validation.genericFieldError' } }],
])('files the first error of each field of the registration form (%#)', (change, errors) => {
  const issues = registerFormSchema.safeParse({ ...form, ...change }).error?.issues ?? []
  expect(fieldErrorsFromIssues(issues)).toEqual(errors)
})
