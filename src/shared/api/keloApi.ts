import type {
  AgentCitation,
  AgentConversation,
  AgentConversationSummary,
  AppSettings,
  ListedMeeting,
  MediaPermissions,
  Meeting,
  MeResponse,
  ModelDescriptor,
  ModelStatus,
  ResendVerificationKind,
  SearchHit,
  Speaker,
  Task,
  Template,
  Transcript,
  UserProfile,
  WavTracks,
} from '@kelo/shared-types'
import type {
  AddNoteRequest,
  AgentBudgetNote,
  AgentReply,
  AgentRequest,
  AgentToolCall,
  AnalyticsEventName,
  AnalyticsTrackArgs,
  AppendAgentMessageRequest,
  AuthCredentials,
  CaptureSource,
  CreateAgentConversationRequest,
  CreateSpeakerRequest,
  EditSegmentRequest,
  GenerateSummaryRequest,
  ImportMediaRequest,
  MergeSpeakersRequest,
  PasswordChangeRequest,
  RegisterCredentials,
  RenameMeetingRequest,
  RenameSpeakerRequest,
  SaveNotesRequest,
  SaveRecordingAudioOnlyRequest,
  SaveSummaryRequest,
  SaveTextRequest,
  SaveTranscriptRequest,
  SearchRequest,
  SetMeetingProjectRequest,
  SetMeetingTagsRequest,
  TemplateCreateRequest,
  TemplateUpdateRequest,
  ToggleTaskRequest,
  TranscribeDeferredRequest,
  TranscribeRequest,
} from '@kelo/validation'

export interface CreateSpeakerResponse {
  meeting: Meeting
  speaker: Speaker
  speakerId: string
}

export interface ImportedMeeting extends Meeting {
  /** The file broke off, as an incomplete copy does. The meeting holds what could be read. */
  endedEarly?: boolean
}

export interface PickedFile {
  path: string
  name: string
}

/**
 * What the UI may ask of the main process. The facade implements it, the bridge carries it to the
 * page as `kelo`, and the web demo has an implementation in memory.
 */
export interface KeloApi {
  /** A fixed placeholder, never the signed-in account. */
  getUser(): Promise<UserProfile>
  /** "unavailable": a session is stored, but the secret store cannot be read. */
  getAuth(): Promise<MeResponse | null | 'unavailable'>
  /** Null: signed in, but the service has not shown the account yet. So with `register`. */
  login(request: AuthCredentials): Promise<MeResponse | null>
  register(request: RegisterCredentials): Promise<MeResponse | null>
  /** The answer to a sign-in or a registration that is still under way changes nothing any more. */
  cancelSignIn(): Promise<void>
  logout(): Promise<void>
  refreshMe(): Promise<MeResponse>
  updateName(name: string): Promise<MeResponse>
  changePassword(request: PasswordChangeRequest): Promise<void>
  deleteAccount(): Promise<void>
  resendVerificationEmail(email: string, kind?: ResendVerificationKind): Promise<void>
  /** False when a sign-in lasts only for this launch. */
  isSessionPersistent(): Promise<boolean>

  /** Takes a path of the website, a `ContactTarget` or `LICENSES_TARGET`. */
  openExternal(target: string): Promise<void>
  openThirdPartyUrl(url: string): Promise<void>

  /** Without their transcripts. */
  listMeetings(): Promise<ListedMeeting[]>
  getTranscript(meetingId: string): Promise<Transcript>
  listTasks(): Promise<Task[]>
  listTemplates(): Promise<Template[]>
  listProjects(): Promise<string[]>
  createProject(name: string): Promise<string[]>
  renameProject(oldName: string, newName: string): Promise<string[]>
  /** Deletes the project's meetings with it. */
  deleteProject(name: string): Promise<string[]>

  renameSpeaker(request: RenameSpeakerRequest): Promise<Meeting>
  editSegment(request: EditSegmentRequest): Promise<Meeting>
  saveTranscript(request: SaveTranscriptRequest): Promise<Meeting>
  saveNotes(request: SaveNotesRequest): Promise<Meeting>
  createSpeaker(request: CreateSpeakerRequest): Promise<CreateSpeakerResponse>
  mergeSpeakers(request: MergeSpeakersRequest): Promise<Meeting>
  saveSummary(request: SaveSummaryRequest): Promise<Meeting>
  setMeetingProject(request: SetMeetingProjectRequest): Promise<Meeting>
  renameMeeting(request: RenameMeetingRequest): Promise<Meeting>
  setMeetingTags(request: SetMeetingTagsRequest): Promise<Meeting>
  deleteMeeting(meetingId: string): Promise<void>
  /** True when there was audio to remove. */
  deleteMeetingAudio(meetingId: string): Promise<boolean>
  generateSummary(request: GenerateSummaryRequest): Promise<Meeting>
  toggleTask(request: ToggleTaskRequest): Promise<Task[]>

  startCapture(source: CaptureSource): Promise<{ startedAt: number }>
  stopCapture(): Promise<WavTracks>
  transcribe(request: TranscribeRequest): Promise<Meeting>
  saveRecordingAudioOnly(request: SaveRecordingAudioOnlyRequest): Promise<Meeting>
  transcribeDeferred(request: TranscribeDeferredRequest): Promise<Meeting>
  cancelTranscribeDeferred(jobId: string): Promise<void>
  /**
   * Without a count the meeting's stored one applies; null means automatic. With the id of the job
   * that made the meeting, it joins the run that began beside that job.
   */
  diarize(meetingId: string, participantCount?: number | null, jobId?: string): Promise<Meeting>
  cancelDiarization(meetingId: string): Promise<void>
  cancelRecording(): Promise<void>

  searchMeetings(request: SearchRequest): Promise<SearchHit[]>
  searchMeetingsForAgent(request: SearchRequest): Promise<SearchHit[]>

  getModelStatus(): Promise<ModelStatus>
  startModelDownload(): Promise<ModelStatus>
  cancelModelDownload(): Promise<ModelStatus>
  retryEmbeddingDownload(): Promise<ModelStatus>

  getMediaPermissions(): Promise<MediaPermissions>
  requestMicPermission(): Promise<boolean>
  openMicPrivacySettings(): Promise<void>
  openSystemAudioPrivacySettings(): Promise<void>

  hasMeetingAudio(meetingId: string): Promise<boolean>
  /** In seconds; null without readable audio. */
  meetingAudioDuration(meetingId: string): Promise<number | null>
  /** True when a copy was written. */
  saveMeetingAudio(meetingId: string): Promise<boolean>
  /** False when the user cancels the dialog. */
  saveText(request: SaveTextRequest): Promise<boolean>

  getSettings(): Promise<AppSettings>
  setOpenAtLogin(value: boolean): Promise<void>
  setOnboardingDone(value: boolean): Promise<void>
  setAuthSkipped(value: boolean): Promise<void>
  setDemoOpened(value: boolean): Promise<void>
  setAgentAsked(value: boolean): Promise<void>
  setChecklistClosed(value: boolean): Promise<void>
  setRecordMarked(value: boolean): Promise<void>
  setCalendarMarked(value: boolean): Promise<void>
  setFirstStepsAutoShown(value: boolean): Promise<void>
  relaunchForOnboarding(): Promise<void>
  /** Null when the user cancels the dialog. */
  chooseStorageDir(): Promise<string | null>
  revealStorage(): Promise<void>

  askAgent(request: AgentRequest): Promise<AgentReply>
  /**
   * Resolves with the request's id. Callbacks cannot cross the bridge: there it resolves at once,
   * and the answer arrives through the agent stream subscriptions of `keloCapture`.
   */
  askAgentStream(
    request: AgentRequest,
    onDelta: (delta: string) => void,
    onCitation?: (citation: AgentCitation[], budgetNote?: AgentBudgetNote, a?: string) => void,
    onToolCalls?: (calls: AgentToolCall[]) => void,
  ): Promise<string>
  /** Stops a summary generation too. */
  cancelAgentStream(requestId: string): Promise<void>
  listAgentConversations(limit?: number): Promise<AgentConversationSummary[]>
  getAgentConversation(id: string): Promise<AgentConversation | null>
  createAgentConversation(request: CreateAgentConversationRequest): Promise<{ id: string }>
  appendAgentMessage(request: AppendAgentMessageRequest): Promise<void>
  deleteAgentConversation(id: string): Promise<void>
  renameAgentConversation(id: string, title: string): Promise<void>

  createTemplate(request: TemplateCreateRequest): Promise<Template>
  /** Gives the fields as they were stored. */
  updateTemplate(id: string, patch: TemplateUpdateRequest): Promise<TemplateUpdateRequest>
  deleteTemplate(id: string): Promise<void>
  getModels(): Promise<ModelDescriptor[]>

  trackEvent<Name extends AnalyticsEventName>(
    name: Name,
    ...params: AnalyticsTrackArgs<Name>
  ): Promise<void>
  setAnalyticsEnabled(value: boolean): Promise<void>
  setCloudConsent(): Promise<void>
  reacceptPdnConsent(): Promise<void>

  /** Null when the user cancels the dialog. */
  pickImportFile(): Promise<PickedFile | null>
  importMedia(request: ImportMediaRequest): Promise<ImportedMeeting>
  /** Stops whatever runs under the job id, the transcription of a stopped recording included. */
  cancelImport(jobId: string): Promise<void>
  addNote(request: AddNoteRequest): Promise<Meeting>
}
