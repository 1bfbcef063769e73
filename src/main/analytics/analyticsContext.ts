import { type AnalyticsContextInput, analyticsContextSchema } from '@kelo/validation'

interface RawAnalyticsContext {
  appVersion: string
  os: string
  /** The product's version ("15.1.1"), not the kernel's. */
  osVersion: string | undefined
  arch: string
}

/** All that a batch says about the installation, or null when the service would refuse it. */
export function readAnalyticsContext(
  read: () => RawAnalyticsContext,
): AnalyticsContextInput | null {
  try {
    return analyticsContextSchema.parse(read())
  } catch {
    // Without a context nothing is sent, which statistics can afford.
    return null
  }
}
