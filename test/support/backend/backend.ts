import { startServer } from './server.ts'
import { accountRoutes, sessionRoutes } from './service/accountRoutes.ts'
import { type Account, createAccounts, type OnMail } from './service/accounts.ts'
import { createAgent } from './service/agent.ts'
import { createAnalytics } from './service/analytics.ts'
import { createAnnouncements } from './service/announcements.ts'
import { createSessions } from './service/sessions.ts'
import { templateRoutes } from './service/templates.ts'

export type StandInBackend = Awaited<ReturnType<typeof startBackend>>

interface BackendOptions {
  /** By default a free one. */
  port?: number
  onMail?: OnMail
}

/** The cloud service as a real HTTP server in this process, with its state in memory. */
export async function startBackend({ port = 0, onMail }: BackendOptions = {}) {
  const accounts = createAccounts(onMail)
  const sessions = createSessions()
  const agent = createAgent(sessions)
  const announcements = createAnnouncements(sessions)
  const analytics = createAnalytics(sessions)

  const routes = {
    ...sessionRoutes(accounts, sessions),
    ...accountRoutes(accounts, sessions),
    ...templateRoutes(sessions),
    ...agent.routes,
    ...announcements.routes,
    ...analytics.routes,
  }

  return {
    ...(await startServer(routes, port)),
    ...sessions.control,
    agent: agent.control,
    announcements: announcements.control,
    events: analytics.events,
    addAccount: accounts.add,

    /** The account with this address, which must exist. */
    account(email: string): Account {
      const account = accounts.find(email)
      if (!account) throw new Error(`The stand-in backend has no account ${email}`)
      return account
    },
  }
}

/** For a person at a terminal: prints a test account, and each code in place of mailing it. */
export async function startPrintingBackend(port?: number): Promise<StandInBackend> {
  const backend = await startBackend({
    port,
    onMail: (email, code) => console.log(`Kelo: the e-mail code for ${email} is ${code}`),
  })
  const { email, password } = backend.addAccount({ email: 'test@example.com' })
  console.log(`Kelo: the stand-in backend is at ${backend.url}`)
  console.log(`Kelo: test account ${email}, password ${password}`)
  return backend
}
