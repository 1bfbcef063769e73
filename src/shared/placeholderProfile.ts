import type { UserProfile } from '@kelo/shared-types'

/** What `getUser` answers, on the desktop and in the web demo. It is nobody's account. */
export const PLACEHOLDER_PROFILE: UserProfile = {
  name: 'test test',
  email: 'demo@example.com',
  initials: 'TT',
  color: '#C9A24B',
}
