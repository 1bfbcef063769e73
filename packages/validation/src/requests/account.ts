/*
 * Checks the request bodies and forms for accounts: signing in, registering, changing or resetting
 * a password, and confirming an email address. The schemas build on each other, so that a form
 * adds only its confirmation field to the request it stands for. The comparison of two fields
 * comes last, as a refinement on the finished object.
 */
import { RESEND_VERIFICATION_KINDS } from '@kelo/shared-types'
import { z } from 'zod'
import { accountEmailSchema } from '../fields.ts'
import { EMAIL_CODE_LENGTH, PASSWORD_MAX, PASSWORD_MIN, PROFILE_NAME_MAX } from '../limits.ts'
import type { ValidationMessageKey } from '../messages.ts'
import { text, trimmedText } from '../text.ts'

const password = text(PASSWORD_MIN, PASSWORD_MAX)
const token = text(40, 200)

/**
 * The path puts the error on the confirmation field; without it, the error would belong to the
 * form as a whole.
 */
const confirmationDiffers = {
  error: 'validation.passwordsDoNotMatch' satisfies ValidationMessageKey,
  path: ['confirmPassword'],
}

export const authCredentialsSchema = z.object({ email: accountEmailSchema, password })
export type AuthCredentials = z.output<typeof authCredentialsSchema>

/**
 * Consent has to be literally true, so a missing or false value refuses the registration.
 */
export const registerCredentialsSchema = authCredentialsSchema.extend({
  tosConsent: z.literal(true),
})
export type RegisterCredentials = z.output<typeof registerCredentialsSchema>

/**
 * The repeated password is a matter for the form alone: parsing with the request schema drops it
 * as an unknown field.
 */
export const registerFormSchema = registerCredentialsSchema
  .extend({ confirmPassword: password })
  .refine((form) => form.confirmPassword === form.password, confirmationDiffers)

export const passwordChangeSchema = z
  .object({ oldPassword: password, newPassword: password })
  .refine(
    ({ oldPassword, newPassword }) => oldPassword !== newPassword,
    'validation.passwordMustDiffer' satisfies ValidationMessageKey,
  )
export type PasswordChangeRequest = z.output<typeof passwordChangeSchema>

export const profileUpdateSchema = z.object({ name: trimmedText(1, PROFILE_NAME_MAX) })

export const resendVerificationSchema = z.object({
  email: accountEmailSchema,
  kind: z.enum(RESEND_VERIFICATION_KINDS).optional(),
})

/**
 * The code stays a string because a number would lose the leading zero of "012345". Without the m
 * flag, $ matches only at the very end, so a trailing line break is refused.
 */
export const verifyEmailCodeSchema = z.object({
  code: z.string().regex(new RegExp(`^[0-9]{${EMAIL_CODE_LENGTH}}$`)),
})

// The bodies below are checked by the cloud service and the website, which share this package.

const consentSource = z.literal('dialog').default('dialog')

export const refreshTokenBodySchema = z.object({ refreshToken: token })
export const cloudConsentBodySchema = z.object({
  type: z.literal('cloud_llm'),
  source: consentSource,
})
export const termsConsentBodySchema = z.object({ source: consentSource })
export const tokenBodySchema = z.object({ token })
export const forgotPasswordSchema = z.object({ email: accountEmailSchema })
export const resetPasswordSchema = z.object({ token, newPassword: password })

/**
 * Here the confirmation is compared with newPassword, as a reset has no field named password.
 */
export const resetPasswordFormSchema = resetPasswordSchema
  .extend({ confirmPassword: password })
  .refine((form) => form.confirmPassword === form.newPassword, confirmationDiffers)
