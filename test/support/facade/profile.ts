/*
 * Assembles the dependencies of a facade around one home folder: real settings, secrets,
 * translator, workers and event cache, with a scripted desktop in place of the system's. The user
 * data folder is created first, and the settings, the config and the announcement bridge all point
 * to it. Callers are free to spread the result and replace single entries, since it is a plain
 * object.
 */
import { randomBytes } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import { createAnnouncementBridge } from '../../../src/main/announcements/bridge.ts'
import { createEventCache } from '../../../src/main/calendar/eventCache.ts'
import type { KeloApiDeps, KeloConfig } from '../../../src/main/keloApi/contract.ts'
import { resolveModelSettings } from '../../../src/main/models/settings.ts'
import { createSettings } from '../../../src/main/settings/settings.ts'
import { createAesSecrets, SECRETS_KEY_BYTES } from '../../../src/main/shell/browser/secrets.ts'
import { createTranslator } from '../../../src/main/texts/translator.ts'
import { generatedModelsDir } from '../generatedModels/modelsFolder.ts'
import { testFfmpeg } from '../media.ts'
import { createScriptedDesktop } from '../shell/scriptedDesktop.ts'
import { createSourceWorkers } from '../shell/sourceWorkers.ts'

function readyModels(): KeloConfig['models'] {
  // The folder goes in through an `env` object made here, so `process.env` stays unchanged and
  // tests in one process don't affect each other through it.
  const env = { KELO_MODELS_DIR: generatedModelsDir() }
  return resolveModelSettings({ env, bakedBase: '', isPackaged: false })
}

/** A fresh installation, which has downloaded nothing. */
export const NO_MODELS: KeloConfig['models'] = { modelsBase: '' }

/** What a facade needs to run in the folder `home`, with the real workers and FFmpeg. */
export function facadeDeps(home: string): KeloApiDeps {
  const userDataDir = path.join(home, 'kelo')
  fs.mkdirSync(userDataDir, { recursive: true })
  // Drawn once per call, outside the callback below. Every facade started from the same
  // dependencies gets this key and can read the secrets that an earlier one stored; a key drawn
  // inside the callback would differ on each request.
  const secretsKey = randomBytes(SECRETS_KEY_BYTES)
  const { desktop } = createScriptedDesktop()

  return {
    shell: {
      ...desktop,
      secrets: createAesSecrets(() => secretsKey),
      workers: createSourceWorkers(),
    },
    settings: createSettings(userDataDir),
    translator: createTranslator(),
    config: {
      appVersion: '1.2.3',
      userDataDir,
      tempDir: path.join(home, 'tmp'),
      demoAudioPath: path.join(import.meta.dirname, '../../../resources/demo/demo-intro.wav'),
      backendBaseUrl: 'http://127.0.0.1:1',
      models: readyModels(),
      ffmpegPath: testFfmpeg(),
      supportEmail: 'help@example.com',
      partnershipUrl: 'https://partners.example.com/kelo',
    },
    // The facade passes in its own open database, so nothing here opens or closes one.
    openEventCache: (db) => createEventCache(db),
    createAnnouncementBridge: (db, backend) =>
      createAnnouncementBridge({
        db,
        backend,
        userDataDir,
        opener: desktop.opener,
        isNativeDialogOpen: () => false,
        recordingPhase: () => 'idle',
      }),
    // The callbacks from here on do nothing; a test that wants to observe one puts its own
    // function in its place.
    focusWindow() {},
    onModelProgress() {},
    onTranscribeProgress() {},
    onOpenMeeting() {},
    onLoggedOut() {},
    onMeetingStored() {},
    onRecordingRescued() {},
  }
}
