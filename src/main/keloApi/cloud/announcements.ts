import type { AnnouncementBridge } from '../../../shared/api/index.ts'
import { createListeners, guarded } from '../../../shared/listeners.ts'

export interface AnnouncementIntegration {
  bridge: AnnouncementBridge
  /** Forgets all that belongs to the account which is leaving. */
  invalidate(): void
}

/** Makes the announcements on first use, and keeps them in step with the account. */
export function createAnnouncements(create: () => AnnouncementIntegration) {
  const listeners = createListeners()
  let integration: AnnouncementIntegration | undefined
  const forgetAccount = guarded(
    () => integration?.invalidate(),
    'Kelo: announcement auth cleanup failed',
  )

  return {
    bridge(): AnnouncementBridge {
      integration ??= create()
      return integration.bridge
    },

    invalidate(): void {
      forgetAccount()
      listeners.emit()
    },
    onChange: (listener: () => void) =>
      listeners.add(guarded(listener, 'Kelo: announcement change listener failed')),
  }
}
