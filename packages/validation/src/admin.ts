// The requests of the cloud service's administration console. The application sends none of them.

import { z } from 'zod'
import { accountEmailSchema, uuid } from './fields.ts'
import { text, trimmedText, units } from './text.ts'

const challenge = text(32, 256)

export const adminLoginSchema = z
  .string()
  .trim()
  .toLowerCase()
  .check(units(1, 120))
  .regex(/^[a-z0-9._@+-]*$/)

export const adminPasswordSchema = text(8, Number.POSITIVE_INFINITY).refine(
  (password) => new TextEncoder().encode(password).length <= 72,
  'Password exceeds 72 UTF-8 bytes',
)

export const adminSignInSchema = z.strictObject({
  challenge,
  login: adminLoginSchema,
  password: adminPasswordSchema,
})

export const adminOneTimeCodeSchema = z.strictObject({
  challenge,
  code: z.string().regex(/^[0-9]{6}$/),
})

export const adminLongCodeSchema = z.strictObject({ challenge, code: text(16, 128) })

export const adminAccountLookupSchema = z
  .strictObject({ email: accountEmailSchema.optional(), id: uuid.optional() })
  .refine(({ email, id }) => (email === undefined) !== (id === undefined), 'Specify email or id')

export const adminSearchSchema = z.strictObject({
  q: trimmedText(0, 200).optional(),
  cursor: uuid.optional(),
})
