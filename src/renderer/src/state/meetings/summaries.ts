/*
 * Saves and generates summaries through the bridge, and takes everything but the notes from each
 * answer, because notes may have changed while the request was out. A successful generation is
 * then tracked and the account refreshed; a failed one is logged and rejects before either.
 */
import { logAndRethrow, logFailure } from '../../lib/errors/logFailure.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { findMeeting, type MeetingList } from './meetingList.ts'

interface SummariesDeps extends ModuleDeps {
  list: Pick<MeetingList, 'replaceMeetingKeepNotes'>
  refreshAuth(): Promise<unknown>
}

/** Summaries stay out of the queue of edits, which a slow service would hold up. */
export function createSummaries({ store, kelo, track, list, refreshAuth }: SummariesDeps) {
  function notesParam(meetingId: string, includeNotes: boolean | undefined) {
    if (!includeNotes) return { with_notes: false }
    const meeting = findMeeting(store.get(), meetingId)
    // A meeting that is not in the list gives no `with_notes` at all, rather than a false that
    // nobody has checked.
    return meeting ? { with_notes: meeting.notes.length > 0 } : {}
  }

  return {
    actions: {
      saveSummary: (meetingId: string, summaryMd: string): Promise<void> =>
        kelo
          .saveSummary({ meetingId, summaryMd })
          .then(list.replaceMeetingKeepNotes, logAndRethrow('saveSummary')),

      /** `cancelAgentStream` with the same `requestId` stops it. */
      async generateSummary(
        meetingId: string,
        templateId: string,
        requestId?: string,
        includeNotes?: boolean,
      ): Promise<void> {
        // Taken before the request, since the notes may change or the meeting may leave the list
        // until the answer comes.
        const withNotes = notesParam(meetingId, includeNotes)
        await kelo
          .generateSummary({ meetingId, templateId, requestId, includeNotes })
          .then(list.replaceMeetingKeepNotes, logAndRethrow('generateSummary'))
        track('summary_generated', { result: 'ok', ...withNotes })
        // Not awaited: a failed refresh is logged and does not fail a summary that is already
        // shown.
        refreshAuth().catch(logFailure('refreshAuth after generateSummary'))
      },
    },
  }
}
