import { randomInt, randomUUID } from 'node:crypto'
import type { MeResponse, Template } from '@kelo/shared-types'

/** An account as the service keeps it. A test may change its fields at any time. */
export interface Account {
  readonly id: string
  readonly email: string
  password: string
  name: string | null
  emailVerified: boolean
  hasCloudConsent: boolean
  /** The consent to the personal-data terms. */
  pdnConsent: 'current' | 'outdated' | 'none'
  /** The code in the latest mail. */
  mailedCode: string | undefined
  templates: Template[]
  dismissedCampaignIds: Set<string>
}

export type Accounts = ReturnType<typeof createAccounts>

export type OnMail = (email: string, code: string) => void

export function createAccounts(onMail?: OnMail) {
  const byEmail = new Map<string, Account>()
  let added = 0

  return {
    /** By default a verified account that has not consented to cloud processing. */
    add(fields: Partial<Account> = {}): Account {
      added += 1
      const account: Account = {
        id: randomUUID(),
        email: `user${added}@example.com`,
        password: 'correct-horse-battery',
        name: null,
        emailVerified: true,
        hasCloudConsent: false,
        pdnConsent: 'current',
        mailedCode: undefined,
        templates: [],
        dismissedCampaignIds: new Set(),
        ...fields,
      }
      byEmail.set(account.email.toLowerCase(), account)
      return account
    },

    find: (email: string) => byEmail.get(email.toLowerCase()),

    remove: (account: Account) => void byEmail.delete(account.email.toLowerCase()),

    mailCode(account: Account): void {
      // No code begins with a zero, so "000000" is always a wrong one.
      account.mailedCode = String(randomInt(100_000, 1_000_000))
      onMail?.(account.email, account.mailedCode)
    },
  }
}

export function meOf(account: Account): MeResponse {
  const { email, emailVerified, name, hasCloudConsent, pdnConsent } = account
  const pdnConsentOutdated = pdnConsent === 'outdated'
  return { email, emailVerified, name, hasCloudConsent, pdnConsentOutdated }
}
