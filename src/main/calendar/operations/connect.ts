/*
 * Checks a calendar that the user wants to add and stores it once its server has answered. The
 * address is validated first, then the limit is checked, then the server is probed, and only then
 * are the row and the secret written. Each expected failure comes back as a refusal with a reason
 * for the user. The first sync starts after saving and is not waited for.
 */
import { randomUUID } from 'node:crypto'
import {
  type CalendarConnectErrorReason,
  type CalendarConnectRequest,
  type CalendarConnectResponse,
  MAX_CALENDAR_CONNECTIONS,
} from '@kelo/validation'
import type { CalendarAdapter, CalendarSource, Transport } from '../adapters/contract.ts'
import { type CalendarSyncErrorReason, toSyncError } from '../adapters/syncError.ts'
import { addressOf, hostOf } from '../connections/address.ts'
import type { Connections } from '../connections/connections.ts'
import { type TargetReason, validateTarget } from '../net/addressPolicy.ts'
import { safeErrorSummary } from '../safeErrorSummary.ts'
import type { Sync } from '../sync.ts'
import { withTimeout } from '../timeBox.ts'

const PROBE_TIMEOUT_MS = 20_000

interface ConnectDeps {
  connections: Connections
  adapter: Pick<CalendarAdapter, 'probe'>
  sync: Pick<Sync, 'syncConnection'>
  now: () => number
}

export function refusal(reason: CalendarConnectErrorReason): CalendarConnectResponse {
  return { status: 'error', reason }
}

function mapConnectError(
  transport: Transport,
  reason: TargetReason | CalendarSyncErrorReason,
): CalendarConnectErrorReason {
  switch (reason) {
    case 'blocked':
      return 'blocked_address'
    case 'auth':
      return 'invalid_credentials'
    case 'not_calendar':
      return 'not_a_calendar'
    // A feed address points at the calendar itself, so a missing or odd answer means there is
    // none. For an account it means that the search for its calendars failed.
    case 'not_found':
    case 'protocol':
      return transport === 'ics' ? 'not_a_calendar' : 'discovery_failed'
    // The remaining reasons have the same name on both sides. The return type makes the compiler
    // reject a new one that has no counterpart.
    default:
      return reason
  }
}

/**
 * Adds a calendar, or gives one that is already there its new secret. Nothing is written before the
 * server has accepted it. The caller runs one at a time, so that the limit cannot be raced.
 */
export function createConnect({ connections, adapter, sync, now }: ConnectDeps) {
  // A full list still lets through an address that is already connected, since that replaces a
  // secret and adds nothing.
  function isOverLimit(source: CalendarSource): boolean {
    const isFull = connections.list().length >= MAX_CALENDAR_CONNECTIONS
    return isFull && !connections.findByAddress(source)
  }

  // Turns a rejection into a value, so that whatever still throws in `connect` comes from storage.
  function probeFailure(source: CalendarSource): Promise<CalendarSyncErrorReason | undefined> {
    return withTimeout(PROBE_TIMEOUT_MS, () => adapter.probe(source)).then(
      () => undefined,
      (error: unknown) => toSyncError(error).reason,
    )
  }

  function save(source: CalendarSource, wantedName?: string): CalendarConnectResponse {
    const existing = connections.findByAddress(source)
    const connectionId = existing?.connectionId ?? randomUUID()
    // An existing calendar keeps its name. For a new one `||` also replaces an empty name, so `''`
    // becomes the host.
    const name = existing?.name ?? (wantedName || hostOf(source))
    const isSaved = existing
      ? connections.updateSecretForExisting(connectionId, source)
      : connections.connectCalendar(
          { ...source, connectionId },
          { name, createdAt: new Date(now()).toISOString() },
        )
    if (!isSaved) return refusal('storage_unavailable')

    // Nobody awaits this promise, so a rejection without a handler here would go unhandled. The
    // calendar stays connected either way.
    sync.syncConnection(connectionId).catch((error: unknown) => {
      const summary = safeErrorSummary(error)
      console.error(`calendar: post-connect sync failed for ${connectionId}: ${summary}`)
    })
    return { status: 'connected', connectionId, name, ...(existing && { alreadyConnected: true }) }
  }

  return async function connect(request: CalendarConnectRequest): Promise<CalendarConnectResponse> {
    // Takes the name off, so that `source` holds just the transport, the address and the
    // credentials.
    const { name, ...source } = request
    const target = validateTarget(addressOf(source), { allowWebcal: source.transport === 'ics' })
    if (!target.ok) return refusal(mapConnectError(source.transport, target.reason))

    try {
      // Comes before the probe, so a full list is refused without asking the server.
      if (isOverLimit(source)) return refusal('limit_reached')
      const failure = await probeFailure(source)
      return failure ? refusal(mapConnectError(source.transport, failure)) : save(source, name)
    } catch {
      // Only the database and the secrets file throw here, and neither is left half written.
      return refusal('storage_unavailable')
    }
  }
}
