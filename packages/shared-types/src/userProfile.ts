/**
 * Four required texts describe one user, with the initials and the colour carried as data beside
 * the name.
 */
export interface UserProfile {
  name: string
  email: string
  initials: string
  color: string
}
