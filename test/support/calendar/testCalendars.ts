import type { CalendarConnectRequest } from '@kelo/validation'
import type { CalendarIpcDeps } from '../../../src/shared/api/index.ts'
import { type FeedServer, startFeedServer } from './feedServer.ts'
import { type Radicale, startRadicale } from './radicale.ts'

type Calendar = Pick<CalendarIpcDeps, 'connect' | 'refresh'>

interface Naming {
  /** The calendar's name in Kelo; its host by default. */
  name?: string
  /** An account's login, or the address in a feed's link: by it the attendees know the user. */
  username?: string
}

export type TestCalendars = ReturnType<typeof createTestCalendars>

/** Connects a calendar and waits until its events are in the cache. */
async function connect(kelo: Calendar, request: CalendarConnectRequest): Promise<string> {
  const answer = await kelo.connect(request)
  if (answer.status === 'error') throw new Error(`The calendar was refused: ${answer.reason}`)
  const { connectionId } = answer
  const { status } = await kelo.refresh({ connectionId })
  if (status !== 'ok') throw new Error('The calendar was connected, but its first sync failed')
  return connectionId
}

/** Calendars on real servers. Each server starts when a test first needs it. */
export function createTestCalendars() {
  let feeds: Promise<FeedServer> | undefined
  let dav: Promise<Radicale> | undefined

  function feedServer(): Promise<FeedServer> {
    feeds ??= startFeedServer()
    return feeds
  }

  function radicale(): Promise<Radicale> {
    dav ??= startRadicale()
    return dav
  }

  const feed = async (events?: string[], username?: string) =>
    (await feedServer()).addFeed(events, username)
  const account = async (events?: string[], username?: string) =>
    (await radicale()).addAccount(events, username)

  return {
    feedServer,
    radicale,
    feed,
    account,

    async connectFeed(kelo: Calendar, events?: string[], { name, username }: Naming = {}) {
      const added = await feed(events, username)
      return { ...added, connectionId: await connect(kelo, { ...added.request, name }) }
    },

    async connectAccount(kelo: Calendar, events?: string[], { name, username }: Naming = {}) {
      const added = await account(events, username)
      return { ...added, connectionId: await connect(kelo, { ...added.request, name }) }
    },

    async close(): Promise<void> {
      await Promise.allSettled([feeds, dav].map(async (server) => (await server)?.close()))
    },
  }
}
