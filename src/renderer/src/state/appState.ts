import type {
  AppSettings,
  ListedMeeting,
  MeResponse,
  ModelDescriptor,
  ModelStatus,
  Task,
  Template,
  ThemeMode,
  UpdaterStatus,
} from '@kelo/shared-types'
import type { CoachValues, FirstStepsFlags } from './firstSteps/coachState.ts'
import type { MediaPreflight, NotePreflight } from './imports/preflight.ts'
import type { JobSlots } from './jobs/slots.ts'
import type { LoadState } from './loaded.ts'
import type { RecordingState } from './recordingState.ts'

export type Route =
  'login' | 'onboarding' | 'library' | 'meeting' | 'recording' | 'search' | 'calendar'

export type MeetingTab = 'summary' | 'transcript' | 'notes' | 'audio'
export type SettingsSection = 'account' | 'recording' | 'storage' | 'templates' | 'calendars'

/** The form on which the sign-in screen opens. */
export interface LoginIntent {
  mode: 'login' | 'register'
}

/** What kept a recording from starting. At least one is true. */
export interface MissingAccess {
  mic: boolean
  system: boolean
}

/** What the window shows. A field marked one-shot is cleared by whoever applies it. */
export interface AppState extends JobSlots {
  theme: ThemeMode
  route: Route
  /** Moves whenever the user asks for a screen, also for the one that shows. */
  visits: number
  selectedMeetingId: string | null
  /** Null shows all projects. */
  projectFilter: string | null
  /** One-shot: a tag for the search screen's filter. */
  pendingTag: string | null
  /** The projects as the main process lists them. Pickers use `projectNames`. */
  projectsExtra: string[]
  defaultProject: string
  /** The last recording's, where the tray's next one goes. Null once a default has been chosen. */
  lastProject: string | null
  /** The latest project to change its name or to go, for what holds a name of its own. */
  renamedProject: { name: string; successor: string | null } | null
  /** One-shot: the tray's pick for the next recording. Null is automatic; undefined, no pick. */
  nextParticipantCount: number | null | undefined
  meetingTab: MeetingTab
  /** One-shot: a position in the open meeting. */
  pendingSeekSeconds: number | null
  pendingSeekPlay: boolean

  agentOpen: boolean
  sidebarMode: 'expanded' | 'collapsed'
  sidebarWidth: number
  agentWidth: number
  resizingPanel: boolean
  accountOpen: boolean
  settingsOpen: boolean
  settingsSection: SettingsSection

  /** Null opens the sign-in screen on the welcome choice. */
  loginIntent: LoginIntent | null
  /** The e-mail code step: the whole window right after registration, a dialog later. */
  verifyEmailOpen: false | 'screen' | 'modal'
  verifyEmailJustSent: boolean
  onboardingDone: boolean
  guestMode: boolean
  /** A session is stored, but cannot be read. */
  restoreUnavailable: boolean

  recording: RecordingState
  /** From 0 to 1, of whichever speech recognition runs now. */
  recordingProgress: number
  /** From 0 to 1, by meeting id. */
  diarizationProgress: Record<string, number>
  modelStatus: ModelStatus
  modelAlertOpen: boolean
  micAccessAlert: MissingAccess | null

  importDialog: MediaPreflight | null
  noteImportDialog: NotePreflight | null
  /** Both dialogs are put away, with what was entered, since the user has opened a screen. */
  importsAside: boolean
  importBusyAlert: boolean
  importExplainerOpen: boolean

  updater: UpdaterStatus
  showMyRecordings: boolean
  /** One-shot: the week that the calendar opens, and the block that it highlights. */
  calendarNav: { dateIso: string; highlightMeetingId?: string } | null
}

/** The library, the account and how far the launch has come. */
export interface AppValues extends FirstStepsFlags, CoachValues {
  meetings: ListedMeeting[]
  tasks: Task[]
  templates: Template[]
  templatesLoad: LoadState
  /** The models that can answer a question. The service lists its default first. */
  agentModels: ModelDescriptor[]
  agentModelsLoad: LoadState

  auth: MeResponse | null
  /** Moves at every change of account. An answer from another epoch is for somebody else. */
  sessionEpoch: number
  /** The main process holds a session, whether or not the service can be reached. */
  sessionPersisted: boolean
  /** The user has asked for the sign-in screen in this run. */
  loginRequested: boolean
  /** When the last e-mail code went out, in epoch milliseconds. */
  codeSentAt: number | null
  wrongCodeAnswers: number

  /** Where the meetings lie, when the list of them could not be read. */
  unreadArchive: Pick<AppSettings, 'archiveFile' | 'storageDir'> | null
  introDone: boolean
  authChecked: boolean
  localLoaded: boolean
  /** The first model status has arrived, or its read has failed. */
  modelsChecked: boolean
  systemPrefersDark: boolean
  /** A recording is about to start. */
  recordingPreparing: boolean
  /** Stopped recordings that have neither become a meeting nor failed yet. */
  stopsInFlight: number
  /** Moves whenever a guided step is shown, even the one that was showing already. */
  coachShowings: number
}

/** Everything that an action can set. */
export type StoredState = AppState & AppValues
