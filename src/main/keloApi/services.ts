/*
 * Builds the long-lived objects behind the API and wires them to each other, in an order that
 * matters. The cloud part comes first, since failed model downloads are tracked through it. The
 * speech jobs precede the store, which gets its diarizing function from them, and whatever needs
 * the raw database follows the store. Leftover recordings are settled in the background, so the
 * services are returned before that is over.
 */
import path from 'node:path'
import { openRealMeetingStore } from '../../services/meetingFolder/realMeetingStore.ts'
import { createStoppedRecordings, stoppedRecordingsDir } from '../audio/stoppedRecordings.ts'
import { createUnsavedRecordings } from '../audio/unsavedRecordings.ts'
import { BackendClient } from '../backend/backendClient.ts'
import { createTokenStore } from '../backend/tokenStore.ts'
import { createLocalModels } from '../models/localModels.ts'
import { meetingsDirOf } from '../settings/settings.ts'
import { startEraser } from '../store/erasure/eraser.ts'
import { startVectorIndexer, type VectorIndexer } from '../store/vectors/vectorIndexer.ts'
import { createAccountState } from './cloud/accountState.ts'
import { createAnnouncements } from './cloud/announcements.ts'
import { createAnalytics } from './cloud/usage.ts'
import type { KeloApiDeps } from './contract.ts'
import { createCalendarLinks } from './library/calendarLinks.ts'
import { createDiarizeFn } from './speech/diarization.ts'
import { createSpeechJobs } from './speech/speechJobs.ts'
import { createStops } from './speech/stops.ts'

function openCloud({ shell, settings, translator, config, onLoggedOut }: KeloApiDeps) {
  const account = createAccountState(settings)
  const tokenStore = createTokenStore({ secrets: shell.secrets, userDataDir: config.userDataDir })
  const backend = new BackendClient({
    baseUrl: config.backendBaseUrl,
    getLocale: translator.getLocale,
    tokenStore,
    onLoggedOut,
    // `analytics` is declared further down. That works because this body runs only when called, so
    // the client must not call it from its constructor.
    onBeforeAuthChange() {
      account.reset()
      analytics.beforeAuthChange()
    },
  })
  const analytics = createAnalytics({ backend, settings, machine: shell.machine, config })
  return { account, tokenStore, backend, analytics }
}

/**
 * A throw at the start costs the vector index alone. The object returned then has the same two
 * methods, which do nothing, so callers need no check for a missing indexer.
 */
function tryStartIndexer(...args: Parameters<typeof startVectorIndexer>): VectorIndexer {
  try {
    return startVectorIndexer(...args)
  } catch (error) {
    console.error('Kelo: vector indexer did not start; agent search stays lexical-only', error)
    return { stop: async () => {}, resetEmbeddingDownloadAttempts() {} }
  }
}

/** The long-lived objects that the operations share. Throws when the store cannot be opened. */
export function openServices(deps: KeloApiDeps) {
  const { shell, settings, config, createAnnouncementBridge } = deps
  const cloud = openCloud(deps)

  const { manager, embedder, indexerModel } = createLocalModels({
    modelsDir: path.join(config.userDataDir, 'models'),
    settings: config.models,
    workers: shell.workers,
    onFailure: (reason) => cloud.analytics.track('model_download_failed', { reason }),
    onBackgroundStatus: deps.onModelProgress,
  })
  const jobs = createSpeechJobs({
    workers: shell.workers,
    models: manager,
    correctionCsv: config.correctionCsv ?? '',
  })

  const store = openRealMeetingStore({
    baseDir: meetingsDirOf(settings, config.userDataDir),
    dbDir: config.userDataDir,
    diarizeFn: createDiarizeFn(jobs),
    embedder,
  })

  // Handed over as a function, so that the bridge can be made later than here, and anew after an
  // account change.
  const announcements = createAnnouncements(() =>
    createAnnouncementBridge(store.rawDb(), cloud.backend),
  )
  // Passed without its object, so `invalidate` must not rely on `this`.
  cloud.account.onChange(announcements.invalidate)

  const calendarLinks = createCalendarLinks(
    store,
    deps.openEventCache(store.rawDb(), cloud.account.email),
  )
  const stopped = createStoppedRecordings(stoppedRecordingsDir(config.userDataDir))
  const unsavedRecordings = createUnsavedRecordings(config.userDataDir)
  const stops = createStops({ ...deps, stopped, unsavedRecordings, store, calendarLinks, jobs })
  // Not awaited. If settling rejects, the ghosts are left alone and the error is logged below, but
  // whoever awaits the returned `leftoversSettled` still gets the rejection.
  const leftoversSettled = stops.settleLeftovers()
  // Only then, since what looks like a ghost may be an interrupted stop.
  leftoversSettled
    .then(store.removeUntranscribedGhosts)
    .catch((error) => console.error('Kelo: untranscribed-ghost cleanup failed', error))

  // The indexer and the eraser start only here, so a store that fails to open leaves neither of
  // them running.
  return {
    ...cloud,
    stops,
    leftoversSettled,
    models: manager,
    embedder,
    jobs,
    store,
    announcements,
    indexer: tryStartIndexer({ store, model: indexerModel }),
    eraser: startEraser(store.rawDb()),
    calendarLinks,
  }
}

export type Services = ReturnType<typeof openServices>
