import type { CalendarIpcDeps } from '../../shared/api/index.ts'
import { createAdapters } from '../calendar/adapters/adapters.ts'
import { createConnectionStore } from '../calendar/connections/connectionStore.ts'
import { createSafeHttp } from '../calendar/net/safeHttp.ts'
import { createCalendarIpcDeps } from '../calendar/operations/calendarOperations.ts'
import { ownAddresses } from '../calendar/ownAnswer.ts'
import type { KeloMain } from '../keloApi/contract.ts'
import type { AppContext } from './context.ts'

export function createCalendar({ shell, window }: AppContext, kelo: KeloMain): CalendarIpcDeps {
  const { secrets, paths, network } = shell
  const connectionStore = createConnectionStore({ secrets, userDataDir: paths.userData() })
  return createCalendarIpcDeps({
    db: kelo.calendarDb,
    meetings: kelo.calendarMeetings,
    connectionStore,
    own: () => ownAddresses(connectionStore.list(), kelo.accountEmail()),
    adapter: createAdapters(createSafeHttp(network)),
    push: window.push,
  })
}
