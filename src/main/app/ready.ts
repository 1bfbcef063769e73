import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { AUDIO_SCHEME } from '../../shared/meetings/meetingAudioUrl.ts'
import { clearImports } from '../audio/decodeMedia.ts'
import { adoptRecordings } from '../audio/stoppedRecordings.ts'
import { registerIpc } from '../ipc/registerIpc.ts'
import type { KeloMain } from '../keloApi/contract.ts'
import { menuTexts } from '../texts/menuTexts.ts'
import type { Updater } from '../updater/updater.ts'
import { pushAnnouncementInvalidations } from './announcementPushes.ts'
import { createCalendar } from './calendar.ts'
import { allowCapture } from './capturePermissions.ts'
import type { AppContext } from './context.ts'
import { devServerUrl, e2eSeedEnabled, isIsolatedRun, rendererEntry } from './environment.ts'
import { createFacade, stopFacadeAtQuit } from './facade.ts'
import { originOf } from './mainWindow.ts'
import { watchForPageCrash } from './pageCrash.ts'
import { APP_SCHEME, createAppSchemeHandler } from './schemes/appScheme.ts'
import { createAudioSchemeHandler } from './schemes/audioScheme.ts'
import { createShare } from './share.ts'
import { showTray } from './tray.ts'
import { startUpdates } from './updates.ts'

/** The tracks of an hour take longer to mix, and their meeting may appear in the open window. */
const LEFTOVERS_PATIENCE_MS = 2000

function serveChannels(context: AppContext, kelo: KeloMain, updater: Updater | undefined): void {
  const { shell, env, window, settings, translator, recording } = context
  registerIpc({
    requests: shell.requests,
    trustedOrigin: originOf(rendererEntry(env, shell.program.isPackaged)),
    push: window.push,
    clipboard: shell.clipboard,
    setLocale: translator.setLocale,
    patchSettings: settings.patch,
    applyTitleBarTheme: window.applyTitleBarTheme,
    onRecordingStatusChanged: recording.report,
    onPageGone: (listener) => window.on('pageGone', listener),
    updater,
    api: kelo.api,
    session: kelo.stops,
    calendarDeps: createCalendar(context, kelo),
    shareDeps: createShare(context, kelo),
    accountDeps: kelo.account,
    announcementDeps: kelo.announcements,
  })
}

/** For a driver that runs code inside the main process. The page has no way to it. */
function publishSeedHook({ shell, env }: AppContext, kelo: KeloMain): void {
  if (!e2eSeedEnabled(env, shell.program.isPackaged)) return
  Object.assign(globalThis, { __keloE2eSeedNote: kelo.seedNoteForE2e })
}

function registerRendererProtocol({ shell, env }: AppContext): void {
  if (devServerUrl(env, shell.program.isPackaged)) return
  const uiFolder = path.resolve(shell.paths.mainCode, '../renderer')
  shell.schemes.serve(APP_SCHEME, createAppSchemeHandler(uiFolder))
}

/** The menu speaks the language that was chosen in Kelo, as the rest of the main process does. */
function showMenu({ shell, translator }: AppContext): void {
  const show = () => shell.menu?.show(menuTexts(translator.getLocale()))
  show()
  translator.onLocaleChanged(show)
}

/** Everything that the page may ask for is in place before its window opens. */
export async function runWhenReady(context: AppContext): Promise<void> {
  const { shell, env, window, outsideRequests } = context

  // The system's folder may hold those of another profile.
  const formerTemp = isIsolatedRun(env) ? undefined : shell.paths.formerTemp
  await adoptRecordings({ ...shell.paths, formerTemp })
  const kelo = createFacade(context)
  context.recording.watchStops(kelo.stops)
  stopFacadeAtQuit(context, kelo)
  await clearImports(shell.paths)
  await Promise.race([kelo.leftoversSettled, delay(LEFTOVERS_PATIENCE_MS, null, { ref: false })])
  await kelo.decideDemoOnce()

  const updater = startUpdates(context, kelo)
  pushAnnouncementInvalidations(context, kelo)
  serveChannels(context, kelo, updater)
  publishSeedHook(context, kelo)
  shell.schemes.serve(AUDIO_SCHEME, createAudioSchemeHandler(kelo.audioPath))
  allowCapture(shell, window.is)
  registerRendererProtocol(context)
  outsideRequests.handleArgv()
  watchForPageCrash(context)
  showMenu(context)
  // A log-off from Windows closes no window, so the page is told to save what is being typed.
  shell.lifecycle.onSessionEnding(() => window.push('kelo:leaving'))
  window.open()
  showTray(context, kelo)
}
