/*
 * Connects the channels for projects, meetings, transcripts, speakers, audio, tasks and search to
 * the API. Handlers that take input check it against a schema before the operation runs, and the
 * plain lists take none. No state is kept here, so the order of calls matters only to the API
 * behind it.
 */
import * as schemas from '@kelo/validation'
import type { KeloApi } from '../../../shared/api/index.ts'
import { parsed, type SomeHandlers } from '../handlers.ts'

/**
 * The API is the only thing the handlers close over, and its methods are called on the object
 * itself, so they keep their `this`.
 */
export function libraryHandlers(api: KeloApi) {
  // Some schemas yield a bare value, such as a project name or a meeting id, and others an object
  // that is passed on whole. Renaming a project is the odd one: its object is taken apart into two
  // arguments, the old name first, and both are strings, so a swap would still compile. Both
  // searches share one schema, so a new search field reaches the two of them.
  return {
    'kelo:listProjects': () => api.listProjects(),
    'kelo:createProject': parsed(schemas.createProjectSchema, (name) => api.createProject(name)),
    'kelo:renameProject': parsed(schemas.renameProjectSchema, ({ oldName, newName }) =>
      api.renameProject(oldName, newName),
    ),
    'kelo:deleteProject': parsed(schemas.deleteProjectSchema, (name) => api.deleteProject(name)),

    'kelo:listMeetings': () => api.listMeetings(),
    'kelo:getTranscript': parsed(schemas.meetingIdSchema, (id) => api.getTranscript(id)),
    'kelo:renameMeeting': parsed(schemas.renameMeetingSchema, (request) =>
      api.renameMeeting(request),
    ),
    'kelo:setMeetingProject': parsed(schemas.setMeetingProjectSchema, (request) =>
      api.setMeetingProject(request),
    ),
    'kelo:setMeetingTags': parsed(schemas.setMeetingTagsSchema, (request) =>
      api.setMeetingTags(request),
    ),
    'kelo:editSegment': parsed(schemas.editSegmentSchema, (request) => api.editSegment(request)),
    'kelo:saveTranscript': parsed(schemas.saveTranscriptSchema, (request) =>
      api.saveTranscript(request),
    ),
    'kelo:saveNotes': parsed(schemas.saveNotesSchema, (request) => api.saveNotes(request)),
    'kelo:createSpeaker': parsed(schemas.createSpeakerSchema, (request) =>
      api.createSpeaker(request),
    ),
    'kelo:renameSpeaker': parsed(schemas.renameSpeakerSchema, (request) =>
      api.renameSpeaker(request),
    ),
    'kelo:mergeSpeakers': parsed(schemas.mergeSpeakersSchema, (request) =>
      api.mergeSpeakers(request),
    ),
    'kelo:saveSummary': parsed(schemas.saveSummaryReqSchema, (request) => api.saveSummary(request)),
    'kelo:deleteMeeting': parsed(schemas.meetingIdSchema, (id) => api.deleteMeeting(id)),

    'kelo:hasMeetingAudio': parsed(schemas.meetingIdSchema, (id) => api.hasMeetingAudio(id)),
    'kelo:meetingAudioDuration': parsed(schemas.meetingIdSchema, (id) =>
      api.meetingAudioDuration(id),
    ),
    'kelo:saveMeetingAudio': parsed(schemas.meetingIdSchema, (id) => api.saveMeetingAudio(id)),
    'kelo:deleteMeetingAudio': parsed(schemas.meetingIdSchema, (id) => api.deleteMeetingAudio(id)),
    'kelo:saveText': parsed(schemas.saveTextSchema, (request) => api.saveText(request)),

    'kelo:listTasks': () => api.listTasks(),
    'kelo:toggleTask': parsed(schemas.toggleTaskSchema, (request) => api.toggleTask(request)),

    'kelo:searchMeetings': parsed(schemas.searchSchema, (request) => api.searchMeetings(request)),
    'kelo:searchMeetingsForAgent': parsed(schemas.searchSchema, (request) =>
      api.searchMeetingsForAgent(request),
    ),
  } satisfies SomeHandlers
}
