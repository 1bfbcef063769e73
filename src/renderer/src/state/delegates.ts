import type { AgentRequest } from '@kelo/validation'
import { checkSystemAudioAccess } from '../audio/systemAudio.ts'
import type { ModuleDeps } from './moduleDeps.ts'

/** The actions that only ask, and leave the state alone. */
export function createDelegates({ kelo }: Pick<ModuleDeps, 'kelo'>) {
  return {
    searchMeetings: kelo.searchMeetings,
    searchMeetingsForAgent: kelo.searchMeetingsForAgent,

    hasMeetingAudio: kelo.hasMeetingAudio,
    meetingAudioDuration: kelo.meetingAudioDuration,
    saveMeetingAudio: kelo.saveMeetingAudio,
    saveText: (suggestedName: string, content: string) => kelo.saveText({ suggestedName, content }),

    getMediaPermissions: kelo.getMediaPermissions,
    requestMicPermission: kelo.requestMicPermission,
    requestSystemAudioPermission: checkSystemAudioAccess,
    openMicPrivacySettings: kelo.openMicPrivacySettings,
    openSystemAudioPrivacySettings: kelo.openSystemAudioPrivacySettings,

    getSettings: kelo.getSettings,
    setOpenAtLogin: kelo.setOpenAtLogin,
    chooseStorageDir: kelo.chooseStorageDir,
    revealStorage: kelo.revealStorage,

    /** Never cached: consent belongs to whichever account the main process has signed in. */
    checkCloudConsent: async () => (await kelo.getSettings()).cloudConsentAt !== null,
    setCloudConsent: kelo.setCloudConsent,

    askAgent: kelo.askAgent,
    /** Gives the id that the stream's pushes carry. Subscribe to them first. */
    startAgentStream: (request: AgentRequest) => kelo.askAgentStream(request, () => {}),
    cancelAgentStream: kelo.cancelAgentStream,
    listAgentConversations: kelo.listAgentConversations,
    getAgentConversation: kelo.getAgentConversation,
    createAgentConversation: kelo.createAgentConversation,
    appendAgentMessage: kelo.appendAgentMessage,
    deleteAgentConversation: kelo.deleteAgentConversation,
    renameAgentConversation: kelo.renameAgentConversation,
  }
}
