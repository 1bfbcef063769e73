/*
 * Starts the real facade in a temporary folder and returns what a test needs to drive it and watch
 * its effects. An installation owns the folder and one set of base dependencies, so files,
 * settings and the secrets key outlast a launch, while each launch gets a new desktop, workers and
 * call records. `testFacade` launches a new installation once; `cloudFacade` also seeds meetings
 * and points the facade at a test backend. Launching registers a cleanup with Vitest, so it has to
 * happen inside a running test.
 */
import { randomUUID } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import type { Meeting, TranscribeProgress } from '@kelo/shared-types'
import type { ImportMediaRequest, TranscribeRequest } from '@kelo/validation'
import { onTestFinished, vi } from 'vitest'
import { stoppedRecordingsDir } from '../../../src/main/audio/stoppedRecordings.ts'
import type { KeloApiDeps, KeloConfig } from '../../../src/main/keloApi/contract.ts'
import { createKeloApi } from '../../../src/main/keloApi/index.ts'
import type { LinkedEvent } from '../../../src/main/store/operations/annotations.ts'
import { openRealMeetingStore } from '../../../src/services/meetingFolder/realMeetingStore.ts'
import { testBackend } from '../backend/testBackend.ts'
import { writeSampleRecording } from '../generatedModels/speechWav.ts'
import { createScriptedDesktop, type DesktopSetup } from '../shell/scriptedDesktop.ts'
import { tempDir } from '../tempDir.ts'
import { cacheHolding } from './cachedEvents.ts'
import { facadeDeps } from './profile.ts'
import { createWatchedWorkers } from './watchedWorkers.ts'

/**
 * All parts are optional. `config` is merged key by key over the base, whereas an entry of `deps`
 * replaces the whole dependency of that name.
 */
export interface FacadeOptions {
  config?: Partial<KeloConfig>
  desktop?: Partial<DesktopSetup>
  /** The cached calendar events. */
  events?: LinkedEvent[]
  /**
   * Applied last, so it wins over everything else, including the spies and the watched workers.
   * Passing `shell` here, for instance, leaves the returned `user` and `workers` without a link to
   * the facade.
   */
  deps?: Partial<KeloApiDeps>
}

export const PROJECT = 'Альфа'

/**
 * Gives bare file names without their folders, sorted so that assertions don't depend on the order
 * of the file system. Equal names in two subfolders appear twice.
 */
const filesUnder = (folder: string) =>
  fs
    .globSync('**/*', { cwd: folder, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => entry.name)
    .sort()

function launch(base: KeloApiDeps, options: FacadeOptions) {
  const { desktop, user } = createScriptedDesktop(options.desktop)
  const workers = createWatchedWorkers()
  const progress: TranscribeProgress[] = []
  const calls = { focusWindow: vi.fn(), onOpenMeeting: vi.fn(), onLoggedOut: vi.fn() }
  // Later entries override earlier ones: base, then spies, then the shell and config of this
  // launch, then the caller's `deps`.
  const kelo = createKeloApi({
    ...base,
    ...calls,
    shell: { ...base.shell, ...desktop, workers },
    config: { ...base.config, ...options.config },
    onTranscribeProgress: (report) => progress.push(report),
    openEventCache: (db) => cacheHolding(options.events ?? [], db),
    ...options.deps,
  })
  // Closes the facade even when the test fails, so that no launch outlives its test.
  onTestFinished(kelo.close)
  return { kelo, api: kelo.api, user, workers, progress, ...calls }
}

/** An installation whose facade can be started again and again. */
export function testInstallation() {
  const home = tempDir()
  const base = facadeDeps(home)
  const { userDataDir, tempDir: systemTemp } = base.config
  const meetingsDir = path.join(userDataDir, 'meetings')
  const stoppedDir = stoppedRecordingsDir(userDataDir)
  const scratch = (name: string) => path.join(home, name)

  const files = {
    base,
    settings: base.settings,
    meetingsDir,
    scratch,
    // Covers both places where audio can be left behind: the temporary folder and the folder of
    // stopped recordings.
    tempFiles: () => [...filesUnder(systemTemp), ...filesUnder(stoppedDir)],
    unsavedFiles: () => filesUnder(path.join(userDataDir, 'unsaved-recordings')),

    /** Puts a file in the folder's place, which stops even an administrator from writing there. */
    breakMeetingsFolder(): void {
      // Without `force`, removal throws if the folder doesn't exist yet, so something must have
      // created it before this call.
      fs.rmSync(meetingsDir, { recursive: true })
      fs.writeFileSync(meetingsDir, '')
    },

    /** The request of a stopped recording, whose WAV is the sample of two voices. */
    aStop(overrides: Partial<TranscribeRequest> = {}): TranscribeRequest {
      // The WAV is named after this id. Overriding only `jobId` changes the request but not the
      // file's name or `wavPath`.
      const jobId = randomUUID()
      fs.mkdirSync(stoppedDir, { recursive: true })
      const wavPath = writeSampleRecording(path.join(stoppedDir, `${jobId}.wav`))
      return { jobId, wavPath, project: PROJECT, elapsedSec: 11, notes: [], ...overrides }
    },

    /** By default an import of the same sample. */
    anImport(overrides: Partial<ImportMediaRequest> = {}): ImportMediaRequest {
      const jobId = randomUUID()
      // The sample is written only when the caller gives no path, so an import of a missing or
      // damaged file leaves no extra WAV in the folder.
      const file = overrides.path ?? writeSampleRecording(scratch(`${jobId}.wav`))
      const fields = { title: 'Звонок', project: PROJECT, startedAtMs: Date.now() }
      return { jobId, path: file, transcribe: true, ...fields, ...overrides }
    },

    aNote(name = 'note.md', content: string | Uint8Array = '# План\n\nСогласовать договор.') {
      fs.writeFileSync(scratch(name), content)
      return { path: scratch(name), title: 'План', project: PROJECT }
    },
  }

  return {
    ...files,

    launch(options: FacadeOptions = {}) {
      const app = launch(base, options)
      return {
        ...files,
        ...app,

        /** The meetings' files are written in the background, so only a closed archive is whole. */
        async archiveAfterClose(): Promise<string[]> {
          // Waits for the pending writes; listing the folder before this could miss files.
          await app.kelo.close()
          return filesUnder(meetingsDir).filter((name) => name !== 'index.md')
        },
      }
    },

    async seed(...meetings: Meeting[]): Promise<void> {
      // Opens the same meetings folder and database folder that a launched facade uses, so the
      // facade later finds these meetings as its own.
      const store = openRealMeetingStore({ baseDir: meetingsDir, dbDir: userDataDir })
      for (const meeting of meetings) store.add(meeting)
      // Finishes the writes and releases the store before a facade is launched on the same
      // folders.
      await store.close()
    },
  }
}

export const testFacade = (options?: FacadeOptions) => testInstallation().launch(options)
export type TestFacade = ReturnType<typeof testFacade>

/** A facade before the stand-in backend. Anna has consented to cloud processing; Boris has not. */
export async function cloudFacade(options: FacadeOptions & { meetings?: Meeting[] } = {}) {
  const backend = await testBackend()
  const installation = testInstallation()
  await installation.seed(...(options.meetings ?? []))
  // Each call starts another facade on the same installation and backend, so a test can check what
  // survives a restart.
  const relaunch = () =>
    installation.launch({ ...options, config: { backendBaseUrl: backend.url } })

  return {
    ...relaunch(),
    relaunch,
    backend,
    anna: backend.addAccount({ email: 'anna@example.com', hasCloudConsent: true }),
    boris: backend.addAccount({ email: 'boris@example.com' }),
  }
}
