/*
 * Builds the profile shown for an account. The trimmed name comes first, and a null or blank one
 * gives way to the part of the email before the @.
 */
import type { MeResponse, UserProfile } from '@kelo/shared-types'

const DEFAULT_AVATAR_COLOR = '#C9A24B'

/** The profile while nobody is signed in. */
export const FALLBACK_USER: UserProfile = { name: '', email: '', initials: '', color: '#8B9277' }

export function profileFromAccount(account: Pick<MeResponse, 'name' | 'email'>): UserProfile {
  const { email } = account
  const name = account.name?.trim()
  return {
    name: name || mailboxOf(email),
    email,
    initials: name ? initialsOf(name, /\s+/) : initialsFromEmail(email),
    color: DEFAULT_AVATAR_COLOR,
  }
}

function initialsFromEmail(email: string): string {
  return initialsOf(mailboxOf(email), /[._-]+/)
}

function mailboxOf(email: string): string {
  return email.split('@')[0] ?? ''
}

function initialsOf(text: string, separator: RegExp): string {
  const words = text.split(separator).filter(Boolean)
  // A single word gives its own first two characters, separators included, so `_anna` becomes
  // `_A`. Spreading goes by code point, which keeps an emoji whole.
  const letters = words.length > 1 ? words.map(([first]) => first) : [...text]
  return letters.slice(0, 2).join('').toUpperCase() || '?'
}
