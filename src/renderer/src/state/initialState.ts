/*
 * Builds the state that the page holds before anything has been loaded. The theme, the default
 * project and the recordings preference are read from what was stored earlier, the dark-scheme
 * flag comes from a media query, and the rest starts from fixed values. Lists that the service
 * supplies begin empty with a load state of 'none' beside them, which is how an empty answer
 * differs from a list never asked for.
 */
import { DEFAULT_PROJECT_NAME } from '../../../shared/meetings/projects.ts'
import { darkSchemeQuery } from '../lib/browser/colorScheme.ts'
import type { StoredState } from './appState.ts'
import { NO_SEQUENCE } from './firstSteps/coachState.ts'
import { readShowMyRecordings, readStoredDefaultProject, readStoredTheme } from './preferences.ts'
import { idleRecording } from './recordingState.ts'

/**
 * Each call reads the preferences again and makes new arrays and objects for the literals here.
 * `localLoaded` has to start false: until it turns true, `createJobs` holds back the stored
 * meetings it hears of. `NO_SEQUENCE` is spread late, so its values win over fields of the same
 * name above it.
 */
export function initialState(): StoredState {
  return {
    theme: readStoredTheme(),
    route: 'onboarding',
    visits: 0,
    selectedMeetingId: null,
    projectFilter: null,
    pendingTag: null,
    projectsExtra: [],
    defaultProject: readStoredDefaultProject(),
    lastProject: null,
    renamedProject: null,
    nextParticipantCount: undefined,
    meetingTab: 'summary',
    pendingSeekSeconds: null,
    pendingSeekPlay: false,

    agentOpen: false,
    sidebarMode: 'expanded',
    sidebarWidth: 248,
    agentWidth: 336,
    resizingPanel: false,
    accountOpen: false,
    settingsOpen: false,
    settingsSection: 'account',

    loginIntent: null,
    verifyEmailOpen: false,
    verifyEmailJustSent: false,
    onboardingDone: false,
    guestMode: false,
    restoreUnavailable: false,

    recording: idleRecording(DEFAULT_PROJECT_NAME),
    recordingProgress: 0,
    diarizationProgress: {},
    modelStatus: { state: 'absent', progress: 0 },
    modelAlertOpen: false,
    micAccessAlert: null,

    importDialog: null,
    noteImportDialog: null,
    importsAside: false,
    importJob: null,
    queuedRecordingJobs: [],
    importBusyAlert: false,
    importExplainerOpen: false,

    updater: { state: 'idle' },
    showMyRecordings: readShowMyRecordings(),
    calendarNav: null,

    meetings: [],
    tasks: [],
    templates: [],
    templatesLoad: 'none',
    agentModels: [],
    agentModelsLoad: 'none',

    auth: null,
    sessionEpoch: 0,
    sessionPersisted: false,
    loginRequested: false,
    codeSentAt: null,
    wrongCodeAnswers: 0,

    unreadArchive: null,
    introDone: false,
    authChecked: false,
    localLoaded: false,
    modelsChecked: false,
    systemPrefersDark: darkSchemeQuery()?.matches ?? false,
    recordingPreparing: false,
    stopsInFlight: 0,

    agentAsked: false,
    demoSeeded: false,
    demoOpened: false,
    checklistClosed: false,
    recordMarked: false,
    // So that no guidance starts by itself before the settings are known.
    firstStepsAutoShown: true,
    ...NO_SEQUENCE,
    coachShowings: 0,
  }
}
