/*
 * Maps the library calls of the API onto the meeting store, nearly one to one. What it adds is
 * order and shape: speech jobs are cancelled before their meeting is deleted, and audio calls turn
 * a missing path into a plain answer. The store holds all state.
 */
import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import { DEFAULT_PROJECT_NAME } from '../../../shared/meetings/projects.ts'
import { wavDurationSec } from '../../asr/wav.ts'
import { type Members, requireMeeting } from '../members.ts'
import type { SpeechJobs } from '../speech/speechJobs.ts'

interface LibraryDeps {
  store: RealMeetingStore
  jobs: Pick<SpeechJobs, 'cancelAllOfMeeting'>
}

export function libraryMembers({ store, jobs }: LibraryDeps) {
  return {
    // Here and below, async also turns an error that the store throws at once into a rejected
    // promise.
    listMeetings: async () => store.list(),
    async getTranscript(meetingId) {
      const { speakers, segments } = requireMeeting(store, meetingId)
      return { speakers, segments }
    },
    searchMeetings: async (request) => store.search(request),
    searchMeetingsForAgent: (request) => store.searchForAgent(request),

    listProjects: async () => store.listProjects(),
    createProject: async (name) => store.createProject(name),
    renameProject: (oldName, newName) => store.renameProject(oldName, newName),
    // The ids are collected before the store deletes the project. The cancel function is passed
    // bare, so it must work without its object as "this" and ignore the index and array that
    // forEach adds.
    async deleteProject(name) {
      // The store refuses to delete that one, so its jobs go on.
      if (name !== DEFAULT_PROJECT_NAME) store.meetingIdsOf(name).forEach(jobs.cancelAllOfMeeting)
      return store.deleteProject(name)
    },

    listTasks: async () => store.listTasks(),
    toggleTask: async ({ taskId }) => store.toggleTask(taskId),

    renameMeeting: async ({ meetingId, title }) => store.renameMeeting(meetingId, title),
    setMeetingProject: async ({ meetingId, project }) => store.setProject(meetingId, project),
    setMeetingTags: async ({ meetingId, tags }) => store.setTags(meetingId, tags),
    editSegment: async ({ meetingId, segmentId, text }) =>
      store.editSegment(meetingId, segmentId, text),
    async saveTranscript({ meetingId, segments }) {
      // A false mark becomes undefined, so only true marks are kept. The segments are copied,
      // which leaves the caller's own unchanged.
      const saved = segments.map((segment) => ({ ...segment, ai: segment.ai || undefined }))
      return store.saveTranscript(meetingId, saved)
    },
    saveSummary: async ({ meetingId, summaryMd }) => store.setSummary(meetingId, summaryMd),

    async deleteMeeting(meetingId) {
      // Cancelled first, so that no job goes on working for a meeting that is being removed.
      jobs.cancelAllOfMeeting(meetingId)
      await store.deleteMeeting(meetingId)
    },

    hasMeetingAudio: async (meetingId) => store.audioPath(meetingId) !== null,
    async meetingAudioDuration(meetingId) {
      const wavPath = store.audioPath(meetingId)
      // Null means that there is no audio, which keeps it apart from a length of zero.
      return wavPath === null ? null : wavDurationSec(wavPath)
    },
    deleteMeetingAudio: (meetingId) => store.deleteMeetingAudio(meetingId),
  } satisfies Members
}
