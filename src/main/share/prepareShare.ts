/*
 * Turns one share request into a delivered letter and a record of it. A request passes the checks
 * in prepareShare, becomes a parcel and goes to deliver, whose answer is a failure code or
 * nothing. Only after that does recordShare write the share mark and the mail client, so a refused
 * request leaves neither behind. Refusals come back as results with a code, while an exception
 * from the delivery goes on to the caller and is not tracked here.
 */
import type { ShareMailClient } from '@kelo/shared-types'
import type {
  AnalyticsEventName,
  AnalyticsTrackArgs,
  ShareAttendee,
  ShareErrorCode,
  SharePrepareRequest,
  SharePrepareResult,
} from '@kelo/validation'
import type { RealMeetingStore } from '../../services/meetingFolder/realMeetingStore.ts'
import type { Locale } from '../../shared/locale.ts'
import type { Desktop } from '../shell/desktop.ts'
import type { Deliver } from './delivery.ts'
import { buildParcel, hasRequestedContent } from './parcel.ts'
import { areAllInvited } from './recipients.ts'

export interface PrepareShareDeps {
  meetings: Pick<RealMeetingStore, 'get' | 'markShared'>
  invitees(meetingId: string): ShareAttendee[]
  desktop: Pick<Desktop, 'machine'>
  deliver: Deliver
  saveMailClient(client: ShareMailClient): void
  locale(): Locale
  /** Returns at once and never throws. */
  track<Name extends AnalyticsEventName>(name: Name, ...params: AnalyticsTrackArgs<Name>): void
  /**
   * Read once for the parcel and again for the share mark, so the two times differ by as long as
   * the delivery took.
   */
  now(): Date
}

const pasteKeyFor = (platform: NodeJS.Platform) => (platform === 'darwin' ? '⌘V' : 'Ctrl+V')

/**
 * Relies on the check in prepareShare that at least one part was asked for; with neither, this
 * would answer 'transcript'.
 */
function contentOf({ includeSummary, includeTranscript }: SharePrepareRequest) {
  if (includeSummary && includeTranscript) return 'both'
  return includeSummary ? 'summary' : 'transcript'
}

function recordShare(request: SharePrepareRequest, deps: PrepareShareDeps): void {
  const { meetingId, recipients, client } = request

  // Each write gets an attempt of its own, so a failing share mark does not keep the mail client
  // from being saved.
  function attempt(what: string, write: () => void): void {
    try {
      write()
    } catch {
      // The letter is in the user's hands already, so the share has succeeded all the same.
      console.error(`Kelo share: could not ${what} (${client})`)
    }
  }

  attempt('record the share mark', () =>
    deps.meetings.markShared(meetingId, deps.now().toISOString(), recipients.length),
  )
  // A copy opens no mail client, so the one remembered from an earlier share stays.
  if (client !== 'copy') attempt('remember the mail client', () => deps.saveMailClient(client))
  deps.track('share_draft_opened', { mail_service: client, content: contentOf(request) })
}

/** Checks a request, hands its letter to the user, and only then counts the meeting as shared. */
export async function prepareShare(
  request: SharePrepareRequest,
  deps: PrepareShareDeps,
): Promise<SharePrepareResult> {
  const { meetingId, recipients, includeSummary, includeTranscript, client } = request

  function fail(code: ShareErrorCode): SharePrepareResult {
    deps.track('share_prepare_failed', { mail_service: client, code })
    console.warn(`Kelo share: prepare failed (${client}): ${code}`)
    return { ok: false, code }
  }

  if (recipients.length === 0) return fail('no_recipients')
  if (!includeSummary && !includeTranscript) return fail('nothing_selected')
  const meeting = deps.meetings.get(meetingId)
  // An unknown meeting gets the same code as a stranger among the recipients.
  if (!meeting || !areAllInvited(recipients, deps.invitees(meetingId))) {
    return fail('recipient_not_invitee')
  }
  // The flags were checked above; this looks at the meeting itself, which may lack a part that was
  // asked for, such as a summary of blanks only.
  if (!hasRequestedContent(meeting, request)) return fail('nothing_selected')

  const parcel = buildParcel(meeting, request, { locale: deps.locale(), now: deps.now() })
  const failure = await deps.deliver(parcel)
  if (failure) return fail(failure)

  recordShare(request, deps)
  return {
    ok: true,
    ...(parcel.file && { savedFile: parcel.file.name }),
    toDropped: parcel.link?.toDropped ?? false,
    pasteKey: pasteKeyFor(deps.desktop.machine.platform),
  }
}
