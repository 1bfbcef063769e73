import type { KeloApi } from '../../shared/api/index.ts'
import { importsTempDir } from '../audio/decodeMedia.ts'
import { createAbortTracker } from './abortTracker.ts'
import { accountMembers } from './cloud/account.ts'
import { agentMembers } from './cloud/agent.ts'
import { summaryMembers } from './cloud/summary.ts'
import { usageMembers } from './cloud/usage.ts'
import type { KeloApiDeps, KeloMain } from './contract.ts'
import { linkMembers } from './desktop/links.ts'
import { permissionMembers } from './desktop/permissions.ts'
import { preferenceMembers } from './desktop/preferences.ts'
import { decideDemoOnce } from './library/demo.ts'
import { libraryMembers } from './library/library.ts'
import { noteMembers } from './library/notes.ts'
import { savingMembers } from './library/saving.ts'
import { speakerMembers } from './library/speakers.ts'
import { openServices, type Services } from './services.ts'
import { deferredMembers } from './speech/deferredTranscription.ts'
import { diarizationMembers } from './speech/diarization.ts'
import { mediaImportMembers } from './speech/mediaImport.ts'
import { modelMembers } from './speech/models.ts'
import { recordingMembers } from './speech/recording.ts'

/** Each module names, in its own type, the few of these things that it may use. */
function assembleApi({ shell, config, translator, ...deps }: KeloApiDeps, services: Services) {
  const parts = {
    ...deps,
    ...services,
    ...shell,
    config,
    t: translator.t,
    importsDir: importsTempDir(config.tempDir),
    // Shared, so that one call stops an answer or a summary.
    agentRequests: createAbortTracker(),
  }

  return {
    ...accountMembers(parts),
    ...agentMembers(parts),
    ...summaryMembers(parts),
    ...usageMembers(parts),

    ...recordingMembers(parts),
    ...deferredMembers(parts),
    ...diarizationMembers(parts),
    ...mediaImportMembers(parts),
    ...modelMembers(parts),

    ...libraryMembers(parts),
    ...speakerMembers(parts),
    ...noteMembers(parts),
    ...savingMembers(parts),

    ...preferenceMembers(parts),
    ...linkMembers(parts),
    ...permissionMembers(parts),
  } satisfies KeloApi
}

/**
 * Everything that the page can ask for, with the services behind it. Make one for each process.
 * Making it starts no worker, sends no request and writes no setting.
 */
export function createKeloApi(deps: KeloApiDeps): KeloMain {
  const { settings, config } = deps
  const services = openServices(deps)
  const { store, backend, account, announcements, indexer, eraser, jobs } = services
  const api = assembleApi(deps, services)

  return {
    api,
    stops: services.stops,
    models: services.models,
    analytics: services.analytics,
    account: {
      verifyEmailCode: (code) => backend.verifyEmailCode(code),
      hasSession: async () => backend.hasSession(),
    },
    accountEmail: account.email,
    onAuthChange: account.onChange,
    announcements: announcements.bridge,
    onAnnouncementsChange: announcements.onChange,

    calendarDb: store.rawDb(),
    calendarMeetings: store,
    shareMeetings: store,
    newestTitles: store.newestTitles,
    audioPath: store.audioPath,

    leftoversSettled: services.leftoversSettled,
    decideDemoOnce: () => decideDemoOnce({ store, settings, audioPath: config.demoAudioPath }),
    seedNoteForE2e: api.addNote,

    stopVectorIndexer: indexer.stop,
    disposeAsr: jobs.dispose,
    writeMeetingFilesNow: store.writeMeetingFilesNow,
    stopEraserAtQuit: eraser.stopAtQuit,
    async close() {
      jobs.dispose()
      services.embedder.dispose()
      eraser.stop()
      await indexer.stop()
      services.stops.close()
      await store.close()
    },
  }
}
