/*
 * Builds the application's facade from the start-up context and ties its end to the quit. On the
 * way in, paths, environment and build values become its configuration, and its callbacks become
 * pushes to the page. On the way out, a quit that the guard allows may send the waiting usage
 * events, and the later about-to-quit stage stops the workers and clears up audio. The two stages
 * are separate because a quit can still be refused before the first.
 */
import { analyticsQuitFlushDecision, fireAnalyticsQuitFlush } from '../analytics/quitFlush.ts'
import { createAnnouncementBridge } from '../announcements/bridge.ts'
import { resolveBaseUrl } from '../backend/baseUrl.ts'
import { createEventCache } from '../calendar/eventCache.ts'
import { createOwnAddresses } from '../calendar/ownAnswer.ts'
import type { KeloConfig, KeloMain } from '../keloApi/contract.ts'
import { createKeloApi } from '../keloApi/index.ts'
import { resolveModelSettings } from '../models/settings.ts'
import type { Lifecycle } from '../shell/shell.ts'
import type { AppContext } from './context.ts'
import { demoAudioPath } from './demoAudioPath.ts'

function facadeConfig({ shell: { paths, program }, env, build }: AppContext): KeloConfig {
  const { isPackaged } = program
  return {
    appVersion: build.version,
    userDataDir: paths.userData(),
    tempDir: paths.temp(),
    ffmpegPath: paths.ffmpeg(),
    demoAudioPath: demoAudioPath(isPackaged, paths.resources, paths.mainCode),
    backendBaseUrl: resolveBaseUrl(env.KELO_API_BASE_URL, build.apiBaseUrl),
    models: resolveModelSettings({
      env,
      bakedBase: build.modelsBaseUrl,
      bakedPinsFile: build.modelPinsFile,
      isPackaged,
    }),
    correctionCsv: env.KELO_CORRECTIONS_CSV,
    webBaseUrl: env.KELO_WEB_BASE_URL,
    supportEmail: build.supportEmail,
    partnershipUrl: build.partnershipUrl,
  }
}

export function createFacade(context: AppContext): KeloMain {
  const { shell, settings, translator, window, nativeDialogs, recording } = context
  /** A page that is loaded after a crash must not miss the end of what an earlier one began. */
  function onceHeard(tell: () => void): void {
    // `onceLoaded` waits for a coming load, so a page that is already there has to be told
    // directly.
    if (window.state() === 'loaded') tell()
    else window.onceLoaded(tell)
  }

  return createKeloApi({
    shell,
    settings,
    translator,
    config: facadeConfig(context),
    // Called with the account's address by the facade, which thus needs no knowledge of the
    // calendar connections.
    openEventCache: (db, accountEmail) =>
      createEventCache(db, createOwnAddresses(context.connectionStore, accountEmail)),
    createAnnouncementBridge: (db, backend) =>
      createAnnouncementBridge({
        db,
        backend,
        userDataDir: shell.paths.userData(),
        opener: shell.opener,
        // Asked anew at each call, as is the recording phase below, so the bridge sees the present
        // state rather than the one at start-up. The phase is undefined before the first report.
        isNativeDialogOpen: () => nativeDialogs.getNativeDialogCount() > 0,
        recordingPhase: () => recording.latest()?.phase,
      }),
    focusWindow: window.focus,
    // Progress is pushed straight away and lost without a window, unlike the two one-time messages
    // at the end, which wait for a loaded page.
    onModelProgress: (status) => window.push('kelo:modelProgress', status),
    onTranscribeProgress: (progress) => window.push('kelo:transcribeProgress', progress),
    onOpenMeeting: (meetingId) => window.push('kelo:openMeeting', meetingId),
    onLoggedOut: () => window.push('kelo:authLoggedOut'),
    onMeetingStored: (meeting) => onceHeard(() => window.push('kelo:meetingStored', meeting)),
    onRecordingRescued: (recording) =>
      onceHeard(() => window.push('kelo:recordingRescued', recording)),
  })
}

interface QuitContext {
  shell: { lifecycle: Pick<Lifecycle, 'onAboutToQuit'> }
  quitGuard: Pick<AppContext['quitGuard'], 'onQuitAllowed'>
}

/** Deletes the audio that is stored or was discarded. Any other waits for the next start. */
export function cleanupTempRecordings({ stops }: Pick<KeloMain, 'stops'>): void {
  // A failure is only logged, so that the steps after it in a quit still run.
  try {
    stops.purge()
  } catch (error) {
    console.error('Kelo: temp recordings cleanup failed', error)
  }
}

/** Nothing here is waited for, so that a quit is never held up. */
export function stopFacadeAtQuit(context: QuitContext, kelo: KeloMain): void {
  const { shell, quitGuard } = context
  // Outlives a single quit: should one be allowed and then another, the decision learns that the
  // events were already sent.
  let alreadyFlushed = false
  quitGuard.onQuitAllowed(({ updateQuitApproved }) => {
    const hasPending = kelo.analytics.hasPending()
    const state = { guard: 'quit', updateQuitApproved, alreadyFlushed, hasPending } as const
    // An approved update quit, for one, gets another answer than 'flush', and its events stay
    // pending.
    if (analyticsQuitFlushDecision(state) !== 'flush') return
    // Set before the sending starts and whatever becomes of it, since the result is not awaited.
    alreadyFlushed = true
    fireAnalyticsQuitFlush(kelo.analytics)
  })

  shell.lifecycle.onAboutToQuit(() => {
    // The closing window has just sent the edit that was under the caret.
    kelo.writeMeetingFilesNow()
    // The promise is dropped on purpose: this listener is synchronous and the quit goes on
    // meanwhile.
    void kelo.stopVectorIndexer()
    // Before the purge, since Windows does not delete a file that a worker holds open.
    kelo.disposeAsr()
    cleanupTempRecordings(kelo)
    kelo.stopEraserAtQuit()
  })
}
