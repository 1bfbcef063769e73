import fs from 'node:fs'
import path from 'node:path'
import type { ThemeMode } from '@kelo/shared-types'
import type { Page } from '@playwright/test'
import manifest from '../../../package.json' with { type: 'json' }
import type { BuildSettings } from '../../../src/main/app/environment.ts'
import { stoppedRecordingsDir } from '../../../src/main/audio/stoppedRecordings.ts'
import { PINS_FILE_NAME } from '../../../src/main/models/pins.ts'
import { createSettings, type PersistedSettings } from '../../../src/main/settings/settings.ts'
import { hostFilesOf, PORT_RANGE } from '../../../src/main/shell/browser/profile.ts'
import type { PageObjects } from '../../../src/shared/api/index.ts'
import type { Locale } from '../../../src/shared/locale.ts'
import { generatedModelsDir } from '../../support/generatedModels/modelsFolder.ts'
import type { DesktopSetup } from '../../support/shell/scriptedDesktop.ts'
import { type Remote, startHostProcess } from './hostProcess.ts'
import type { Pose } from './posedHost.ts'
import { skipIntro } from './skipIntro.ts'

/** By default: a Mac that speaks Russian, with the models ready. */
export interface LaunchOptions
  extends Partial<DesktopSetup>,
    Partial<
      Pick<
        Pose,
        'personal' | 'isPackaged' | 'args' | 'openedAtStart' | 'secretStore' | 'updateFeed'
      >
    > {
  /**
   * A new profile is a returning guest's, past the setup and the first steps, with an empty
   * library. These settings go over that; "first run" leaves the profile empty.
   */
  settings?: PersistedSettings | 'first run'
  /** The language of a first run. */
  locale?: Locale
  theme?: ThemeMode
  /** Lets the launch intro play for its three seconds. */
  intro?: boolean
  env?: NodeJS.ProcessEnv
  build?: Partial<BuildSettings>
  cwd?: string
}

/** Past the setup and the first steps, with an empty library. */
export const RETURNING_GUEST: PersistedSettings = {
  onboardingDone: true,
  authSkipped: true,
  demoDecided: true,
  firstStepsAutoShown: true,
  checklistClosed: true,
}

const BUILD: BuildSettings = {
  version: manifest.version,
  apiBaseUrl: '',
  modelsBaseUrl: '',
  updatePublicKeys: [],
  supportEmail: 'support@example.com',
  partnershipUrl: 'https://partners.example.com/kelo',
}

export type Bridge = { [Name in keyof PageObjects]: Remote<PageObjects[Name]> }

/** Calls the page's bridge objects from the test. Arguments and results are plain data. */
export function bridgeOf(page: Page): Bridge {
  const proxy = <T>(member: (name: string) => unknown) =>
    new Proxy({}, { get: (_, name) => member(String(name)) }) as T

  return proxy((object) =>
    proxy(
      (member) =>
        (...args: unknown[]) =>
          page.evaluate((call) => Reflect.get(window, call.object)[call.member](...call.args), {
            object,
            member,
            args,
          }),
    ),
  )
}

/** One installation of Kelo in the folder `home`, which can be launched again and again. */
export function createInstallation(home: string, page: Page, backendUrl: string) {
  const userData = path.join(home, 'kelo')
  const processes: ReturnType<typeof startHostProcess>[] = []

  function createProfile({ settings }: LaunchOptions): void {
    // Test workers have different process ids, so none takes the port of another's stopped Kelo.
    const [lowest, end] = PORT_RANGE
    fs.writeFileSync(hostFilesOf(userData).port, String(lowest + (process.pid % (end - lowest))))
    fs.mkdirSync(path.join(home, 'Downloads'))
    if (settings !== 'first run')
      createSettings(userData).patch({ ...RETURNING_GUEST, ...settings })
  }

  /** Starts the main process alone. A later call is a restart, or a second launch. */
  function start(options: LaunchOptions = {}) {
    if (processes.length === 0) createProfile(options)
    const { personal = false, isPackaged = false, args = [], openedAtStart = [] } = options
    const { secretStore = 'working', updateFeed } = options
    // A packaged build takes no pins from its environment.
    const modelPinsFile = isPackaged ? path.join(generatedModelsDir(), PINS_FILE_NAME) : undefined
    const build = { ...BUILD, modelPinsFile, ...options.build }
    const started = startHostProcess(
      {
        home,
        desktop: options,
        personal,
        isPackaged,
        args,
        openedAtStart,
        build,
        secretStore,
        updateFeed,
      },
      {
        KELO_API_BASE_URL: backendUrl,
        KELO_MODELS_DIR: generatedModelsDir(),
        KELO_UI_LOCALE: options.locale,
        ...options.env,
      },
      options.cwd,
    )
    processes.push(started)
    return started
  }

  /** Starts the main process and opens its page. */
  async function launch(options: LaunchOptions = {}) {
    const main = start(options)
    const url = await main.address
    if (url === null) throw new Error(`Kelo did not start:\n${main.log()}`)
    if (options.theme) {
      await page.addInitScript((theme) => {
        if (location.protocol === 'http:' && !localStorage.getItem('kelo.theme'))
          localStorage.setItem('kelo.theme', theme)
      }, options.theme)
    }
    if (!options.intro) await skipIntro(page)
    await page.goto(url)

    async function end(stop: () => Promise<unknown>): Promise<void> {
      await stop()
      await main.exited
      await page.goto('about:blank')
    }

    return {
      ...main,
      bridge: bridgeOf(page),
      /** Quits as the user would. It must not need a confirmation. */
      quit: () =>
        end(async () => {
          if (!(await main.host.requestQuit())) throw new Error('Kelo cancelled the quit')
        }),
      kill: () => end(main.kill),
    }
  }

  return {
    launch,
    start,
    userData,
    meetingsDir: path.join(userData, 'meetings'),
    /** Where recordings are on their way to the library. */
    stoppedDir: stoppedRecordingsDir(userData),
    downloadsDir: path.join(home, 'Downloads'),
    tempDir: () => hostFilesOf(userData).temp,
    settings: () => createSettings(userData).read(),
    /** A path for a file of the test's own, removed with the installation. */
    scratch: (name: string) => path.join(home, name),
    /** The output of every main process so far. */
    log: () => processes.map((started) => started.log()).join(''),
    killAll: () => Promise.all(processes.map((started) => started.kill())),
  }
}

export type Installation = ReturnType<typeof createInstallation>
export type RunningKelo = Awaited<ReturnType<Installation['launch']>>
