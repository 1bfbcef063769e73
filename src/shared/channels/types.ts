// The table as the main process sees it: by channel, with the types of the members that use them.

import type { Subscribe } from '../listeners.ts'
import type { CHANNEL_TABLE, RoutedObjects } from './table.ts'

type Table = typeof CHANNEL_TABLE

type EntriesOf<Routes, Members> = {
  [Name in keyof Routes & keyof Members]: Routes[Name] & { member: Members[Name] }
}[keyof Routes & keyof Members]

/** Every route of the table, each with its member. */
type Entry = { [Name in keyof Table]: EntriesOf<Table[Name], RoutedObjects[Name]> }[keyof Table]

type ReplyOf<Member> = Member extends (...args: never) => Promise<infer Reply> ? Reply : never
type PayloadOf<Member> = Member extends Subscribe<infer Args> ? Args : never

export type RequestReplies = {
  [E in Extract<Entry, { request: string }> as E['request']]: ReplyOf<E['member']>
}
export type RequestChannel = keyof RequestReplies

/** The payload of each push channel as a list, which is empty for a push without one. */
type PushPayloads = { [E in Extract<Entry, { push: string }> as E['push']]: PayloadOf<E['member']> }
export type PushChannel = keyof PushPayloads

/** Sends a push to the page. Without a window it is dropped. */
export type PushFn = <Channel extends PushChannel>(
  channel: Channel,
  ...payload: PushPayloads[Channel]
) => void
