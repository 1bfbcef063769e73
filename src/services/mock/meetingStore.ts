/*
 * Holds the demo's meetings and tasks in memory and applies each edit to them. Edits of a meeting
 * go through `#change`, which finds it by id, merges in the fields a callback returns and hands
 * back a copy. Reads clone too, so callers can alter what they get without touching the store. The
 * state starts from the seeds and lasts as long as the instance.
 */
import { type Meeting, type Speaker, type Task, usedSpeakers } from '@kelo/shared-types'
import type {
  EditSegmentRequest,
  MergeSpeakersRequest,
  RenameMeetingRequest,
  RenameSpeakerRequest,
  SaveNotesRequest,
  SaveTranscriptRequest,
  SetMeetingProjectRequest,
  SetMeetingTagsRequest,
} from '@kelo/validation'
import { compareMeetingsByRecency } from '../../shared/meetings/meetingOrder.ts'
import { nextSpeaker } from '../../shared/meetings/nextSpeaker.ts'
import { normalizeTags } from '../../shared/meetings/tags.ts'
import { seedMeetings } from './seed/meetings.ts'
import { DEFAULT_SUMMARY } from './seed/summaries.ts'
import { seedTasks } from './seed/tasks.ts'

/** The demo's meetings and tasks. Every answer is a copy, as it would be across the bridge. */
export class MockMeetingStore {
  #meetings = seedMeetings()
  #tasks = seedTasks()

  list(): Meeting[] {
    // Sorting happens in place, so it must work on the clone to leave the order of `#meetings`
    // alone.
    return structuredClone(this.#meetings).sort(compareMeetingsByRecency)
  }

  get(id: string): Meeting {
    return structuredClone(this.#require(id))
  }

  add(meeting: Meeting): Meeting {
    // The given object itself is stored and only the result is a copy, so the caller must not
    // alter its argument afterwards.
    this.#meetings.unshift(meeting)
    return structuredClone(meeting)
  }

  deleteMeeting(id: string): void {
    // An unknown id is no error here, unlike in the methods that go through `#require`.
    this.#meetings = this.#meetings.filter((meeting) => meeting.id !== id)
  }

  renameMeeting({ meetingId, title }: RenameMeetingRequest): Meeting {
    return this.#change(meetingId, () => ({ title }))
  }

  setProject({ meetingId, project }: SetMeetingProjectRequest): Meeting {
    return this.#change(meetingId, () => ({ project }))
  }

  setTags({ meetingId, tags }: SetMeetingTagsRequest): Meeting {
    return this.#change(meetingId, () => ({ tags: normalizeTags(tags) }))
  }

  editSegment({ meetingId, segmentId, text }: EditSegmentRequest): Meeting {
    return this.#change(meetingId, ({ segments }) => ({
      segments: segments.map((segment) => {
        // Text edited by hand loses its `ai` mark. The other segments are returned whole and keep
        // theirs, and an unknown segment id changes nothing.
        const { ai: _, ...byHand } = segment
        return segment.id === segmentId ? { ...byHand, text } : segment
      }),
    }))
  }

  saveTranscript({ meetingId, segments }: SaveTranscriptRequest): Meeting {
    return this.#change(meetingId, () => ({
      segments: segments.map(({ ai, ...segment }) => (ai ? { ...segment, ai } : segment)),
    }))
  }

  saveNotes({ meetingId, notes }: SaveNotesRequest): Meeting {
    return this.#change(meetingId, ({ kind }) => {
      if (kind !== 'note') return { notes }
      // Throwing inside the callback stops `#change` before it assigns anything, so the document
      // stays as it was.
      throw new Error(`saveNotes: meeting ${meetingId} is a document and cannot carry notes`)
    })
  }

  renameSpeaker({ meetingId, speakerId, name }: RenameSpeakerRequest): Meeting {
    return this.#change(meetingId, ({ speakers }) => ({
      speakers: speakers.map((one) => (one.id === speakerId ? { ...one, name } : one)),
    }))
  }

  createSpeaker(id: string): { meeting: Meeting; speaker: Speaker } {
    // The new speaker is worked out from the stored meeting before it is added, and an unknown id
    // throws here already.
    const speaker = nextSpeaker(this.#require(id))
    const meeting = this.#change(id, ({ speakers }) => ({ speakers: [...speakers, speaker] }))
    return { meeting, speaker }
  }

  mergeSpeakers({ meetingId, fromId, intoId }: MergeSpeakersRequest): Meeting {
    return this.#change(meetingId, (meeting) => {
      // Both speakers must be among the used ones, and they must differ. Merging `s2` into `s1`
      // removes `s2` from the speakers and gives its segments to `s1`. The check comes first
      // because filtering out `fromId` when it equals `intoId` would leave segments without a
      // speaker.
      const used = new Set(usedSpeakers(meeting).map((speaker) => speaker.id))
      if (fromId === intoId || !used.has(fromId) || !used.has(intoId)) {
        throw new Error(`mergeSpeakers: invalid speakers for meeting ${meetingId}`)
      }
      return {
        speakers: meeting.speakers.filter((speaker) => speaker.id !== fromId),
        segments: meeting.segments.map((segment) =>
          segment.speakerId === fromId ? { ...segment, speakerId: intoId } : segment,
        ),
      }
    })
  }

  generateSummary(id: string): Meeting {
    // The default applies only when there is no summary at all: an existing text is kept, even an
    // empty one.
    return this.#change(id, ({ summaryMd = DEFAULT_SUMMARY }) => ({
      summaryGenerated: true,
      summaryMd,
    }))
  }

  listTasks(): Task[] {
    return structuredClone(this.#tasks)
  }

  toggleTask(id: string): Task[] {
    for (const task of this.#tasks) if (task.id === id) task.done = !task.done
    return this.listTasks()
  }

  #require(id: string): Meeting {
    const meeting = this.#meetings.find((candidate) => candidate.id === id)
    if (!meeting) throw new Error(`Meeting not found: ${id}`)
    return meeting
  }

  /**
   * The callback sees the stored meeting itself and must return new values rather than alter it.
   * Its result is cloned before the merge, so arrays from a request are not shared with the store,
   * and the merged meeting is cloned again for the caller. Fields that the callback leaves out
   * keep their values.
   */
  #change(id: string, changes: (before: Meeting) => Partial<Meeting>): Meeting {
    const meeting = this.#require(id)
    return structuredClone(Object.assign(meeting, structuredClone(changes(meeting))))
  }
}
