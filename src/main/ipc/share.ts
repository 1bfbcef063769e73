/*
 * Checks each share request against its schema and passes it on to the share service. Without a
 * service, `NO_SHARE` takes its place, so the handlers need no test for a missing one.
 */
import * as schemas from '@kelo/validation'
import type { z } from 'zod'
import type { ShareIpcDeps } from '../../shared/api/index.ts'
import type { RequestChannel } from '../../shared/channels/index.ts'
import type { SomeHandlers } from './handlers.ts'

/**
 * A function, because a rejected promise made at load would count as unhandled.
 */
const unavailable = () => Promise.reject(new Error('Kelo IPC: share is not available'))

/**
 * Queries get an empty answer; the two calls that must deliver something reject.
 */
const NO_SHARE: ShareIpcDeps = {
  attendees: async () => [],
  state: async () => ({ lastClient: null }),
  prepare: unavailable,
  copyAddresses: unavailable,
  revealFile: async () => {},
  copyText: async () => false,
}

/** These requests hold e-mail addresses, so a refusal names the channel and nothing else. */
function check<Request>(
  channel: RequestChannel,
  schema: z.ZodType<Request>,
  payload: unknown,
): Request {
  // Requests without arguments arrive as undefined, which an object schema would refuse.
  const request = schema.safeParse(payload ?? {})
  // The schema's own error is left out, since it can quote keys of the payload.
  if (!request.success) throw new Error(`Kelo IPC: invalid ${channel} request`)
  return request.data
}

export function shareHandlers(share = NO_SHARE) {
  return {
    'kelo:share:attendees': (payload) => {
      const request = check('kelo:share:attendees', schemas.shareAttendeesRequestSchema, payload)
      return share.attendees(request.meetingId)
    },
    'kelo:share:state': (payload) => {
      // Called only for its throw; the parsed value is not needed.
      check('kelo:share:state', schemas.shareStateRequestSchema, payload)
      return share.state()
    },
    'kelo:share:prepare': (payload) =>
      share.prepare(check('kelo:share:prepare', schemas.sharePrepareRequestSchema, payload)),
    'kelo:share:copyAddresses': (payload) =>
      share.copyAddresses(
        check('kelo:share:copyAddresses', schemas.shareCopyAddressesRequestSchema, payload),
      ),
    'kelo:share:revealFile': (payload) => {
      check('kelo:share:revealFile', schemas.shareRevealFileRequestSchema, payload)
      return share.revealFile()
    },
    'kelo:share:copyText': (payload) => {
      check('kelo:share:copyText', schemas.shareCopyTextRequestSchema, payload)
      return share.copyText()
    },
  } satisfies SomeHandlers
}
