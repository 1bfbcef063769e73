import type { z } from 'zod'

/** The UI's `validation` catalog has one text for each, under the whole key. */
export const VALIDATION_MESSAGE_KEYS = [
  'validation.templateAtLeastOneField',
  'validation.passwordMustDiffer',
  'validation.passwordsDoNotMatch',
  'validation.tooShort',
  'validation.tooLong',
  'validation.invalidEmail',
  'validation.genericFieldError',
  'validation.notesOverBudget',
] as const

export type ValidationMessageKey = (typeof VALIDATION_MESSAGE_KEYS)[number]

export interface ValidationFieldError {
  /** A `ValidationMessageKey`, or the plain message of a refinement that no form can break. */
  key: string
  params?: { count: number }
}

export function translateValidationIssue(issue: z.core.$ZodIssue): ValidationFieldError {
  if (issue.code === 'custom') return { key: issue.message }
  if (issue.code === 'too_small' && issue.origin === 'string') {
    return { key: 'validation.tooShort', params: { count: Number(issue.minimum) } }
  }
  if (issue.code === 'too_big' && issue.origin === 'string') {
    return { key: 'validation.tooLong', params: { count: Number(issue.maximum) } }
  }
  if (issue.code === 'invalid_format' && issue.format === 'email') {
    return { key: 'validation.invalidEmail' }
  }
  return { key: 'validation.genericFieldError' }
}

/** The first error of each top-level field. An issue of the value as a whole has no field. */
export function fieldErrorsFromIssues(
  issues: readonly z.core.$ZodIssue[],
): Partial<Record<string, ValidationFieldError>> {
  const errors: Partial<Record<string, ValidationFieldError>> = {}
  for (const issue of issues) {
    const [field] = issue.path
    if (field !== undefined) errors[String(field)] ??= translateValidationIssue(issue)
  }
  return errors
}
