import type {
  AccountBridge,
  AnnouncementBridge,
  CalendarIpcDeps,
  KeloApi,
  ShareIpcDeps,
} from '../../shared/api/index.ts'
import { CHANNEL_TABLE, type PushFn } from '../../shared/channels/index.ts'
import type { Requests } from '../shell/shell.ts'
import { followTimeZone } from '../util/timeZone.ts'
import { accountHandlers } from './account.ts'
import { announcementHandlers } from './announcements.ts'
import { agentHandlers } from './api/agent.ts'
import { libraryHandlers } from './api/library.ts'
import { sessionHandlers } from './api/session.ts'
import { systemHandlers } from './api/system.ts'
import { transcriptionHandlers } from './api/transcription.ts'
import { calendarHandlers } from './calendar.ts'
import { type DesktopDeps, desktopHandlers } from './desktop.ts'
import type { RequestHandlers } from './handlers.ts'
import {
  createTrackParts,
  type RecordingReport,
  type RecordingStore,
  readRecordingStatus,
} from './recording.ts'
import { shareHandlers } from './share.ts'
import { isTrustedSender } from './trustedSender.ts'
import { type UpdaterControls, updaterHandlers } from './updater.ts'

/** Where an optional service is missing, its channels answer emptily or say that it is. */
export interface IpcDeps extends DesktopDeps {
  requests: Requests
  /** The origin of Kelo's own page, compared as text. Without one, nobody is trusted. */
  trustedOrigin: string | undefined
  api: KeloApi
  push?: PushFn
  session?: RecordingStore
  onPageGone?(listener: () => void): void
  /** Called with every accepted report. The receiver keeps the latest of each page. */
  onRecordingStatusChanged?(report: RecordingReport): void
  updater?: UpdaterControls
  calendarDeps?: CalendarIpcDeps
  shareDeps?: ShareIpcDeps
  accountDeps?: AccountBridge
  announcementDeps?: () => AnnouncementBridge
}

const PERSIST_CHANNEL = CHANNEL_TABLE.keloCapture.persistRecording.request
const PART_CHANNEL = CHANNEL_TABLE.keloCapture.persistTrackPart.request
const STATUS_CHANNEL = CHANNEL_TABLE.keloCapture.reportRecordingStatus.message

/**
 * Serves every channel of the page. Each message is checked for its sender, then for its payload,
 * and only the parsed value reaches a service. Call it once, before the window exists.
 */
export function registerIpc(deps: IpcDeps): void {
  const { requests, trustedOrigin, session } = deps

  function handle(channel: string, handler: (payload: unknown) => unknown): void {
    requests.handle(channel, async (sender, payload) => {
      if (!isTrustedSender(sender, trustedOrigin)) throw new Error(untrustedMessage(channel))
      // Whatever is stored gets the time of where the user is now.
      followTimeZone()
      return handler(payload)
    })
  }

  for (const [channel, handler] of Object.entries(requestHandlers(deps))) handle(channel, handler)
  if (session) {
    const parts = createTrackParts()
    handle(PART_CHANNEL, parts.keep)
    handle(PERSIST_CHANNEL, (payload) => session.persist(parts.complete(payload)))
    deps.onPageGone?.(() => {
      for (const recording of parts.takeIncomplete()) void session.persistPart(recording)
    })
  }

  requests.listen(STATUS_CHANNEL, (sender, payload, page) => {
    if (!isTrustedSender(sender, trustedOrigin))
      return console.warn(untrustedMessage(STATUS_CHANNEL))
    const status = readRecordingStatus(payload)
    if (status) deps.onRecordingStatusChanged?.({ ...status, ...(page && { page }) })
  })
}

/** The return type is what makes a channel without a handler fail to compile. */
function requestHandlers(
  deps: IpcDeps,
): Omit<RequestHandlers, typeof PERSIST_CHANNEL | typeof PART_CHANNEL> {
  const { api, push = () => {} } = deps
  return {
    ...sessionHandlers(api),
    ...libraryHandlers(api),
    ...transcriptionHandlers(api),
    ...agentHandlers(api, push),
    ...systemHandlers(api),
    ...desktopHandlers(deps),
    ...updaterHandlers(deps.updater),
    ...accountHandlers(deps.accountDeps),
    ...announcementHandlers(deps.announcementDeps),
    ...calendarHandlers(deps.calendarDeps),
    ...shareHandlers(deps.shareDeps),
  }
}

function untrustedMessage(channel: string): string {
  return `Kelo IPC: rejected ${channel} from untrusted sender`
}
