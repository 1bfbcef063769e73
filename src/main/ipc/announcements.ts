/*
 * Answers the announcement channels by checking each payload against its schema and passing the
 * result to a bridge. The bridge is asked for anew on every request and not kept here.
 */
import {
  announcementExternalRequestSchema,
  announcementImageRequestSchema,
  announcementRendererDismissSchema,
  announcementRendererGenerationSchema,
  announcementReserveSchema,
} from '@kelo/validation'
import type { AnnouncementBridge } from '../../shared/api/index.ts'
import type { SomeHandlers } from './handlers.ts'

/**
 * The return type never lets this stand in for a function that returns a bridge. It throws when a
 * request comes, not when the handlers are built.
 */
function unavailable(): never {
  throw new Error('Kelo: announcements unavailable')
}

/**
 * Shared by the five calls that take the same payload.
 */
const generation = (payload: unknown) => announcementRendererGenerationSchema.parse(payload)

/** `service` is called for every request, so the bridge can be created on first use. */
export function announcementHandlers(service: () => AnnouncementBridge = unavailable) {
  // In each handler service() runs before the payload is parsed, so a missing bridge is reported
  // ahead of a bad payload.
  return {
    'kelo:announcements:init': () => service().initialize(),
    'kelo:announcements:refresh': (payload) => service().refresh(generation(payload)),
    'kelo:announcements:shown': (payload) => service().shown(generation(payload)),
    'kelo:announcements:notShown': (payload) => service().notShown(generation(payload)),
    'kelo:announcements:background': (payload) => service().background(generation(payload)),
    'kelo:announcements:foreground': (payload) => service().foreground(generation(payload)),
    'kelo:announcements:reserve': (payload) =>
      service().reserve(announcementReserveSchema.parse(payload)),
    'kelo:announcements:dismiss': (payload) =>
      service().dismiss(announcementRendererDismissSchema.parse(payload)),
    'kelo:announcements:image': (payload) =>
      service().image(announcementImageRequestSchema.parse(payload)),
    'kelo:announcements:external': (payload) =>
      service().openExternal(announcementExternalRequestSchema.parse(payload)),
  } satisfies SomeHandlers
}
