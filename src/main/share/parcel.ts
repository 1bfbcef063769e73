/*
 * Turns a meeting and a share request into what the user receives: the letter, the link that opens
 * a mail client, and the transcript file. The meeting's time is worked out once and used for both
 * the letter and the file, so they cannot disagree. Nothing is written or opened here.
 */
import type { Meeting } from '@kelo/shared-types'
import type { SharePrepareRequest } from '@kelo/validation'
import type { Locale } from '../../shared/locale.ts'
import { translate } from '../texts/translator.ts'
import { buildLaunchUrl, type LaunchUrl } from './launchUrl.ts'
import { composeDraft, type Letter } from './letter/composeDraft.ts'
import { formatShareWhen, plannedWindow, shareStartedAt } from './letter/when.ts'
import { transcriptFileName } from './transcript/fileName.ts'
import { buildTranscriptTxt } from './transcript/transcriptTxt.ts'

/** Everything that one share hands to the user. */
export interface Parcel {
  letter: Letter
  /**
   * Absent when the client is `copy`; such a letter carries its recipients and subject in its own
   * header.
   */
  link?: LaunchUrl
  file?: { name: string; content: string }
}

/** Whether there is something behind each content that the request asks for. */
export function hasRequestedContent(meeting: Meeting, request: SharePrepareRequest): boolean {
  // Content that was not asked for never counts against the request, so one that asks for neither
  // passes.
  const hasSummary = Boolean(meeting.summaryMd?.trim())
  // A document keeps its text in a segment too, but that is no transcript.
  const hasTranscript = meeting.kind !== 'note' && meeting.segments.length > 0
  return (hasSummary || !request.includeSummary) && (hasTranscript || !request.includeTranscript)
}

export function buildParcel(
  meeting: Meeting,
  { recipients, includeSummary, includeTranscript, client }: SharePrepareRequest,
  { locale, now }: { locale: Locale; now: Date },
): Parcel {
  const startedAt = shareStartedAt(meeting, now)
  const planned = plannedWindow(meeting)
  // The subject is split off because it travels in the link, not in the letter.
  const { subject, ...letter } = composeDraft({
    title: meeting.title,
    startedAt,
    planned,
    locale,
    recipients,
    summaryMd: includeSummary ? meeting.summaryMd : undefined,
    includeTranscript,
    withHeader: client === 'copy',
  })

  function transcriptFile() {
    const when = formatShareWhen(startedAt, planned, locale)
    const header = translate(locale, 'shareTxtHeader', { when })
    return {
      name: transcriptFileName(meeting.title, locale),
      content: buildTranscriptTxt(meeting, header, translate(locale, 'shareTxtUnknownSpeaker')),
    }
  }

  return {
    letter,
    link: client === 'copy' ? undefined : buildLaunchUrl(client, recipients, subject),
    file: includeTranscript ? transcriptFile() : undefined,
  }
}
