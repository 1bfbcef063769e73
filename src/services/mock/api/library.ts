/*
 * Exposes the mock meeting store as asynchronous API operations and derives the list of projects
 * from it. Most calls pass straight to the store, which holds the meetings and tasks. Project
 * names have no record of their own: they are gathered from the meetings on each call and joined
 * with the names created in this session.
 */
import type { KeloApi } from '../../../shared/api/index.ts'
import { DEFAULT_PROJECT_NAME, projectOf } from '../../../shared/meetings/projects.ts'
import type { MockMeetingStore } from '../meetingStore.ts'
import { mockSearch } from '../search.ts'

export function meetingOperations(store: MockMeetingStore) {
  return {
    // The list leaves out the segments, and `getTranscript` delivers them for one meeting at a
    // time.
    listMeetings: async () => store.list().map(({ segments: _, ...meeting }) => meeting),
    async getTranscript(meetingId) {
      const { speakers, segments } = store.get(meetingId)
      return { speakers, segments }
    },
    listTasks: async () => store.listTasks(),
    toggleTask: async ({ taskId }) => store.toggleTask(taskId),
    searchMeetings: async (request) => mockSearch(store.list(), request),
    searchMeetingsForAgent: async (request) => mockSearch(store.list(), request),

    // The async wrappers matter: the store throws synchronously for an unknown meeting, and here
    // that becomes a rejected promise.
    renameMeeting: async (request) => store.renameMeeting(request),
    setMeetingProject: async (request) => store.setProject(request),
    setMeetingTags: async (request) => store.setTags(request),
    deleteMeeting: async (meetingId) => store.deleteMeeting(meetingId),

    editSegment: async (request) => store.editSegment(request),
    saveTranscript: async (request) => store.saveTranscript(request),
    saveNotes: async (request) => store.saveNotes(request),
    renameSpeaker: async (request) => store.renameSpeaker(request),
    mergeSpeakers: async (request) => store.mergeSpeakers(request),
    async createSpeaker({ meetingId }) {
      const created = store.createSpeaker(meetingId)
      return { ...created, speakerId: created.speaker.id }
    },

    generateSummary: async ({ meetingId }) => store.generateSummary(meetingId),
    async saveSummary({ meetingId, summaryMd }) {
      const meeting = store.list().find(({ id }) => id === meetingId)
      if (!meeting) throw new Error(`Meeting ${meetingId} not found`)
      return { ...meeting, summaryMd, summaryGenerated: true }
    },
  } satisfies Partial<KeloApi>
}

/** Only projects that were created in the demo can be renamed or deleted. */
export function projectOperations(store: MockMeetingStore) {
  const created = new Set<string>()

  async function listProjects(): Promise<string[]> {
    const inUse = store.list().map(projectOf)
    // The set drops repeated names, and the default project is listed even when no meeting is in
    // it.
    return [...new Set([DEFAULT_PROJECT_NAME, ...inUse, ...created])].sort()
  }

  return {
    listProjects,
    createProject(name) {
      created.add(name)
      return listProjects()
    },
    renameProject(oldName, newName) {
      // `delete` returns false for a name that isn't in `created`, so renaming a project known
      // only from its meetings adds nothing and returns the list as it was.
      if (created.delete(oldName)) created.add(newName)
      return listProjects()
    },
    deleteProject(name) {
      // A name that some meeting still uses stays in the list, because `listProjects` collects it
      // from the meetings again.
      created.delete(name)
      return listProjects()
    },
  } satisfies Partial<KeloApi>
}
