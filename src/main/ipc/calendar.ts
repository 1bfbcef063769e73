/*
 * Answers the calendar channels, either through the given calendar or through a fixed set of
 * replies when there is none. Most payloads are parsed and passed on, but connecting and renaming
 * turn a bad payload into an ordinary status.
 */
import * as schemas from '@kelo/validation'
import type { CalendarIpcDeps } from '../../shared/api/index.ts'
import { parsed, type SomeHandlers } from './handlers.ts'

const notFound = async () => ({ status: 'not_found' as const })
/**
 * Makes a new rejection for each call. One shared rejected promise would count as unhandled before
 * anyone asked for it.
 */
const unavailable = () => Promise.reject(new Error('Kelo IPC: calendar is not available'))

/**
 * Reads come back empty and changes to a connection report a status, so the page can show a
 * calendar without events. Only the three calls that would change a meeting reject.
 */
const NO_CALENDAR: CalendarIpcDeps = {
  connect: async () => ({ status: 'error', reason: 'storage_unavailable' }),
  listConnections: async () => [],
  rename: notFound,
  disconnect: notFound,
  refresh: notFound,
  // With syncing false the page is not told to expect events later.
  listEvents: async () => ({ occurrences: [], syncing: false }),
  listEventsForDay: async () => ({ occurrences: [] }),
  findOverlap: async () => ({ matched: false }),
  speakerNameSuggestions: async () => [],
  linkMeeting: unavailable,
  unlinkMeeting: unavailable,
  updateNoteSchedule: unavailable,
}

/**
 * The default applies when the argument is left out or undefined.
 */
export function calendarHandlers(calendar = NO_CALENDAR) {
  return {
    // The request holds a password or a secret address, and whatever a handler throws is logged.
    'kelo:calendar:connect': async (payload) => {
      const request = schemas.calendarConnectRequestSchema.safeParse(payload)
      // The same reason is given whichever field broke the schema, and the schema's findings are
      // dropped.
      if (!request.success) return { status: 'error', reason: 'invalid_url' }
      return calendar.connect(request.data)
    },
    'kelo:calendar:rename': (payload) => {
      const request = schemas.calendarRenameRequestSchema.safeParse(payload)
      // A bad payload gets the not_found status instead of an error, and the calendar is not
      // called.
      return request.success ? calendar.rename(request.data) : notFound()
    },
    'kelo:calendar:listConnections': () => calendar.listConnections(),
    'kelo:calendar:disconnect': parsed(schemas.calendarDisconnectRequestSchema, (request) =>
      calendar.disconnect(request),
    ),
    'kelo:calendar:refresh': parsed(schemas.calendarRefreshRequestSchema, (request) =>
      calendar.refresh(request),
    ),
    'kelo:calendar:listEvents': parsed(schemas.calendarListEventsRequestSchema, (request) =>
      calendar.listEvents(request),
    ),
    'kelo:calendar:listEventsForDay': parsed(
      schemas.calendarListEventsForDayRequestSchema,
      (request) => calendar.listEventsForDay(request),
    ),
    'kelo:calendar:findOverlap': parsed(schemas.calendarFindOverlapRequestSchema, (request) =>
      calendar.findOverlap(request),
    ),
    'kelo:calendar:linkMeeting': parsed(schemas.calendarLinkMeetingRequestSchema, (request) =>
      calendar.linkMeeting(request),
    ),
    'kelo:calendar:unlinkMeeting': parsed(schemas.calendarUnlinkMeetingRequestSchema, (request) =>
      calendar.unlinkMeeting(request),
    ),
    'kelo:calendar:updateNoteSchedule': parsed(
      schemas.calendarUpdateNoteScheduleRequestSchema,
      (request) => calendar.updateNoteSchedule(request),
    ),
    'kelo:speakerNameSuggestions': parsed(schemas.speakerNameSuggestionsRequestSchema, (request) =>
      calendar.speakerNameSuggestions(request),
    ),
  } satisfies SomeHandlers
}
