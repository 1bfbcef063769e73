/*
 * Gathers what sharing a meeting needs from the application's context and from the facade, and
 * passes it to createShareIpcDeps as one object.
 */
import type { ShareIpcDeps } from '../../shared/api/index.ts'
import { createEventCache } from '../calendar/eventCache.ts'
import { createOwnAddresses } from '../calendar/ownAnswer.ts'
import type { KeloMain } from '../keloApi/contract.ts'
import { resolveDryRunDir } from '../share/delivery.ts'
import { createShareIpcDeps } from '../share/shareService.ts'
import type { AppContext } from './context.ts'

/**
 * The locale goes in as a getter, so it can be read when it is needed and not fixed at start-up. A
 * rejected trackEvent is swallowed, so it never surfaces as an unhandled rejection.
 */
export function createShare(context: AppContext, kelo: KeloMain): ShareIpcDeps {
  const { shell, env, settings, translator, connectionStore } = context
  const { paths, program } = shell
  return createShareIpcDeps({
    meetings: kelo.shareMeetings,
    events: createEventCache(kelo.calendarDb),
    ownIn: createOwnAddresses(connectionStore, kelo.accountEmail),
    desktop: shell,
    downloadsDir: paths.downloads,
    settings,
    locale: translator.getLocale,
    // Statistics must never get in the user's way.
    track: (name, ...params) => void kelo.api.trackEvent(name, ...params).catch(() => {}),
    // A function, so that each call gives the current time.
    now: () => new Date(),
    dryRunDir: resolveDryRunDir(env.KELO_SHARE_DRY_RUN, program.isPackaged),
  })
}
