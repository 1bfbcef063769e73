import type { ModelStatus, TranscribeProgress } from '@kelo/shared-types'
import type { RealMeetingStore } from '../../services/meetingFolder/realMeetingStore.ts'
import type {
  AccountBridge,
  AnnouncementBridge,
  KeloApi,
  RescuedRecording,
  StoredMeeting,
} from '../../shared/api/index.ts'
import type { Subscribe } from '../../shared/listeners.ts'
import type { AnalyticsClient } from '../analytics/analyticsClient.ts'
import type { BackendClient } from '../backend/backendClient.ts'
import type { EventCache } from '../calendar/eventCache.ts'
import type { CalendarMeetingLinks } from '../calendar/operations/links.ts'
import type { ModelManager } from '../models/modelManager.ts'
import type { ModelSettings } from '../models/settings.ts'
import type { Settings } from '../settings/settings.ts'
import type { Desktop } from '../shell/desktop.ts'
import type { Shell } from '../shell/shell.ts'
import type { Connection } from '../store/database/sqlite.ts'
import type { Translator } from '../texts/translator.ts'
import type { AnnouncementIntegration } from './cloud/announcements.ts'
import type { SiteLinks } from './desktop/links.ts'
import type { Stops } from './speech/stops.ts'

export interface KeloConfig extends SiteLinks {
  appVersion: string
  userDataDir: string
  /** Recordings and imports wait here to become meetings, each in a folder of their own. */
  tempDir: string
  demoAudioPath: string
  backendBaseUrl: string
  models: ModelSettings
  /** Without it, recognition corrects nothing. */
  correctionCsv?: string
  ffmpegPath: string | undefined
}

export interface KeloApiDeps {
  shell: Omit<Desktop, 'clipboard'> & Pick<Shell, 'secrets' | 'workers'>
  settings: Settings
  translator: Pick<Translator, 't' | 'getLocale'>
  config: KeloConfig
  focusWindow(): void

  onModelProgress(status: ModelStatus): void
  onTranscribeProgress(progress: TranscribeProgress): void
  /** The user clicked the notice that a meeting is ready. */
  onOpenMeeting(meetingId: string): void
  /** The service ended the session. */
  onLoggedOut(): void
  /** Kelo has stored a meeting that no page may be waiting for. */
  onMeetingStored(meeting: StoredMeeting): void
  onRecordingRescued(recording: RescuedRecording): void

  openEventCache(db: Connection, accountEmail: () => string | null): EventCache
  /** Called when announcements are first asked for. */
  createAnnouncementBridge(db: Connection, backend: BackendClient): AnnouncementIntegration
}

/** What the rest of the main process holds of the facade. */
export interface KeloMain {
  api: KeloApi
  stops: Pick<Stops, 'persist' | 'persistPart' | 'isAnyUnderWay' | 'discardAll' | 'purge'>
  models: ModelManager
  analytics: Pick<AnalyticsClient, 'hasPending' | 'shutdown'>
  account: AccountBridge
  /** Null for a guest, and after every change of account until the new one is known. */
  accountEmail(): string | null
  onAuthChange: Subscribe
  announcements(): AnnouncementBridge
  /** What the page knows of announcements has gone stale, because the account changed. */
  onAnnouncementsChange: Subscribe

  calendarDb: Connection
  calendarMeetings: CalendarMeetingLinks
  shareMeetings: Pick<RealMeetingStore, 'get' | 'markShared'>
  newestTitles: RealMeetingStore['newestTitles']
  audioPath(meetingId: string): string | null

  /** The stops that an earlier run has left have come to their end. Never rejects. */
  leftoversSettled: Promise<void>
  /** Never rejects. Await it before the page can list meetings. */
  decideDemoOnce(): Promise<void>
  seedNoteForE2e: KeloApi['addNote']

  stopVectorIndexer(): Promise<void>
  /** Kills the workers, cancels their jobs and ends every decode. A later job starts a new worker. */
  disposeAsr(): void
  /** Brings each `meeting.md` that waits in a queue up to date before it returns. */
  writeMeetingFilesNow(): void
  /** Takes up to a second to erase what has just been deleted. */
  stopEraserAtQuit(): void
  /** Stops the indexer and the workers, lets queued files reach the disk and closes the index for good. */
  close(): Promise<void>
}
