import type { z } from 'zod'
import type { RequestChannel, RequestReplies } from '../../shared/channels/index.ts'

/** A handler for every request channel, each replying with what the page expects of it. */
export type RequestHandlers = {
  [Channel in RequestChannel]: (
    payload: unknown,
  ) => RequestReplies[Channel] | Promise<RequestReplies[Channel]>
}

/** The handlers of one family of channels. `registerIpc` holds them all against the table. */
export type SomeHandlers = Partial<RequestHandlers>

/** A handler that hands on only what the schema lets through, and rejects with its error. */
export function parsed<Request, Reply>(
  schema: z.ZodType<Request>,
  operation: (request: Request) => Reply,
) {
  return (payload: unknown) => operation(schema.parse(payload))
}
