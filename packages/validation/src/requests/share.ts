import { SHARE_MAIL_CLIENTS, type ShareMailClient } from '@kelo/shared-types'
import { z } from 'zod'
import { id } from '../fields.ts'
import { EMAIL_MAX, SHARE_MAX_RECIPIENTS } from '../limits.ts'
import { units } from '../text.ts'

export const shareMailClientSchema = z.enum(SHARE_MAIL_CLIENTS)

/** With "copy", the draft goes to the clipboard and no client opens. */
export const SHARE_CLIENTS = [...SHARE_MAIL_CLIENTS, 'copy'] as const
export const shareClientSchema = z.enum(SHARE_CLIENTS)
export type ShareClient = z.output<typeof shareClientSchema>

export const SHARE_ERROR_CODES = [
  'no_recipients',
  'nothing_selected',
  'recipient_not_invitee',
  'file_write_failed',
  'open_failed',
] as const
export type ShareErrorCode = (typeof SHARE_ERROR_CODES)[number]

export const shareEmail = z.email().check(units(0, EMAIL_MAX))
export const shareRecipients = z.array(shareEmail).max(SHARE_MAX_RECIPIENTS)

export const shareAttendeesRequestSchema = z.strictObject({ meetingId: id })
export type ShareAttendeesRequest = z.output<typeof shareAttendeesRequestSchema>

export interface ShareAttendee {
  /** Empty when the invitee has none. */
  name: string
  email: string
  status: 'accepted' | 'tentative' | 'none' | 'declined'
  /** Gets the letter unless the user decides otherwise. */
  suggested: boolean
}

export const shareStateRequestSchema = z.strictObject({})

export interface ShareStateResult {
  lastClient: ShareMailClient | null
}

export const sharePrepareRequestSchema = z.strictObject({
  meetingId: id,
  recipients: shareRecipients,
  includeSummary: z.boolean(),
  includeTranscript: z.boolean(),
  client: shareClientSchema,
})
export type SharePrepareRequest = z.output<typeof sharePrepareRequestSchema>

export type SharePrepareResult =
  | {
      ok: true
      /** The name of the saved transcript file. */
      savedFile?: string
      /** The recipients did not fit the compose link, so the user has to paste them. */
      toDropped: boolean
      pasteKey: '⌘V' | 'Ctrl+V'
    }
  | { ok: false; code: ShareErrorCode }

export const shareCopyAddressesRequestSchema = z.strictObject({
  meetingId: id,
  recipients: shareRecipients,
})
export type ShareCopyAddressesRequest = z.output<typeof shareCopyAddressesRequestSchema>

export type ShareCopyAddressesResult =
  { ok: true } | { ok: false; code: 'no_recipients' | 'recipient_not_invitee' }

export const shareRevealFileRequestSchema = z.strictObject({})
export const shareCopyTextRequestSchema = z.strictObject({})
