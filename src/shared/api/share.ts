import type {
  ShareAttendee,
  ShareAttendeesRequest,
  ShareCopyAddressesRequest,
  ShareCopyAddressesResult,
  SharePrepareRequest,
  SharePrepareResult,
  ShareStateResult,
} from '@kelo/validation'

/** The saved file's path and the last letter stay in the main process; no member takes them. */
export interface ShareBridge {
  attendees(request: ShareAttendeesRequest): Promise<ShareAttendee[]>
  state(): Promise<ShareStateResult>
  prepare(request: SharePrepareRequest): Promise<SharePrepareResult>
  copyAddresses(request: ShareCopyAddressesRequest): Promise<ShareCopyAddressesResult>
  revealFile(): Promise<void>
  /** False when there is no letter to copy again. */
  copyText(): Promise<boolean>
}

/** The service behind the share channels. */
export interface ShareIpcDeps extends Omit<ShareBridge, 'attendees'> {
  attendees(meetingId: string): Promise<ShareAttendee[]>
}
