import type { Unsubscribe } from '../listeners.ts'

/** A request and its reply. `pack` makes the one payload out of the member's arguments. */
interface RequestRoute<Args extends unknown[]> {
  request: string
  pack?(...args: Args): unknown
}

/** A message to the main process that gets no reply. */
interface MessageRoute {
  message: string
}

interface PushRoute {
  push: string
  /** A push that finds no subscriber waits for the first one, instead of being dropped. */
  held?: true
}

/** How one member of a page object reaches the main process. */
export type Route = RequestRoute<unknown[]> | MessageRoute | PushRoute

type RouteOf<Member> = Member extends (...args: infer Args) => Promise<unknown>
  ? Args extends []
    ? RequestRoute<Args>
    : Required<RequestRoute<Parameters<Member>>>
  : Member extends (...args: never[]) => Unsubscribe
    ? PushRoute
    : MessageRoute

/** A route of the right kind for every member of a page object. */
export type Routes<Members> = { [Name in keyof Members]: RouteOf<Members[Name]> }

/** Sends the first argument unchanged. */
export const asIs = (payload?: unknown) => payload
