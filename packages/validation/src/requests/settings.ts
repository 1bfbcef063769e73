/*
 * Checks settings requests: two bare booleans, and a title bar theme limited to the shared lists
 * of values.
 */
import { RESOLVED_THEMES, THEME_MODES } from '@kelo/shared-types'
import { z } from 'zod'

export const openAtLoginSchema = z.boolean()
export const onboardingDoneSchema = z.boolean()

export const setTitleBarThemeSchema = z.object({
  theme: z.enum(RESOLVED_THEMES),
  mode: z.enum(THEME_MODES),
})
export type SetTitleBarThemeRequest = z.output<typeof setTitleBarThemeSchema>
