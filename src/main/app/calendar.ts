/*
 * Wires the calendar's operations to the application: the facade's calendar database and meetings,
 * the store of connections, and the window's push. Calendar adapters reach the network through the
 * shell's own client, wrapped by `createSafeHttp`.
 */
import type { CalendarIpcDeps } from '../../shared/api/index.ts'
import { createAdapters } from '../calendar/adapters/adapters.ts'
import { createSafeHttp } from '../calendar/net/safeHttp.ts'
import { createCalendarIpcDeps } from '../calendar/operations/calendarOperations.ts'
import { createOwnAddresses } from '../calendar/ownAnswer.ts'
import type { KeloMain } from '../keloApi/contract.ts'
import type { AppContext } from './context.ts'

/**
 * Needs a finished facade, since the database, the meetings and the account's address are all
 * taken from it.
 */
export function createCalendar(context: AppContext, kelo: KeloMain): CalendarIpcDeps {
  const { shell, window, connectionStore } = context
  return createCalendarIpcDeps({
    db: kelo.calendarDb,
    meetings: kelo.calendarMeetings,
    connectionStore,
    ownIn: createOwnAddresses(connectionStore, kelo.accountEmail),
    adapter: createAdapters(createSafeHttp(shell.network)),
    push: window.push,
  })
}
