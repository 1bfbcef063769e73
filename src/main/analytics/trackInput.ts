import { z } from 'zod'

const trackInputSchema = z.strictObject({
  name: z.string().refine((name) => name.length >= 1 && name.length <= 64),
  params: z.unknown().optional(),
})

/** Checks only the shape of an event from the page; `track` holds it against the catalog. */
export function parseTrackInput(arg: unknown): { name: string; params?: unknown } {
  const input = trackInputSchema.safeParse(arg)
  if (!input.success) throw new Error('Kelo IPC: trackEvent expects { name, params? }')
  const { name, params } = input.data
  return params === undefined ? { name } : { name, params }
}
