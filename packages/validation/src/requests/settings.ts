import { z } from 'zod'

export const openAtLoginSchema = z.boolean()
export const onboardingDoneSchema = z.boolean()

export const setTitleBarThemeSchema = z.object({
  /** The theme in effect. */
  theme: z.enum(['light', 'dark']),
  /** What the user chose. */
  mode: z.enum(['light', 'dark', 'system']),
})
export type SetTitleBarThemeRequest = z.output<typeof setTitleBarThemeSchema>
