import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import fs from 'node:fs'
import path from 'node:path'
import { _electron as electron } from '@playwright/test'
import { ROOT } from '../../../scripts/lib/project.ts'
import { stoppedRecordingsDir } from '../../../src/main/audio/stoppedRecordings.ts'
import { createSettings } from '../../../src/main/settings/settings.ts'
import { bridgeOf, RETURNING_GUEST } from '../../e2e/support/kelo.ts'
import { generatedModelsDir } from '../../support/generatedModels/modelsFolder.ts'

const MENU_BAR = path.join(import.meta.dirname, 'menuBar.cjs')

interface LaunchOptions {
  /** Gives Kelo the tray that it has on a Mac. */
  hasTray?: boolean
  /** The language of the system. */
  language?: string
}

/** Electron takes itself for a packaged application when its program has another name. */
function packagedProgram(home: string, electron: string): string {
  const folder = path.join(home, 'packaged')
  const program = path.join(folder, 'kelo')
  if (fs.existsSync(program)) return program
  fs.mkdirSync(folder)
  for (const name of fs.readdirSync(path.dirname(electron))) {
    if (name === path.basename(electron)) fs.copyFileSync(electron, program)
    else fs.symlinkSync(path.join(path.dirname(electron), name), path.join(folder, name))
  }
  return program
}

interface RunOptions {
  args?: string[]
  isPackaged?: boolean
  env?: NodeJS.ProcessEnv
}

/** One installation of Kelo, of a returning guest, on the desktop whose environment is given. */
export function createInstallation(home: string, desktop: NodeJS.ProcessEnv, backendUrl: string) {
  const processes: ChildProcess[] = []
  let log = ''
  const userData = path.join(home, '.config/kelo')
  fs.mkdirSync(userData, { recursive: true })
  createSettings(userData).patch(RETURNING_GUEST)

  const executablePath = process.env.KELO_TEST_ELECTRON ?? ''
  const env = { ...desktop, KELO_API_BASE_URL: backendUrl, KELO_MODELS_DIR: generatedModelsDir() }

  return {
    async launch({ hasTray = false, language = 'ru' }: LaunchOptions = {}) {
      const hooks = hasTray ? ['-r', MENU_BAR] : []
      const app = await electron.launch({
        executablePath,
        args: [...hooks, ROOT, '--password-store=gnome-libsecret'],
        env: { ...env, LANGUAGE: language },
      })
      const main = app.process()
      processes.push(main)
      for (const stream of [main.stdout, main.stderr]) {
        stream?.on('data', (text) => {
          log += text
        })
      }
      const page = await app.firstWindow()

      return {
        app,
        page,
        bridge: bridgeOf(page),
        host: {
          /** Sends a push as if the main process had. */
          push: (channel: string, payload?: unknown) =>
            app.evaluate(
              ({ BrowserWindow }, [name, value]) =>
                BrowserWindow.getAllWindows()[0]?.webContents.send(String(name), value),
              [channel, payload],
            ),
        },
      }
    },

    /** Starts the program as a user does, and gives its exit code and all that it has said. */
    async run({ args = [], isPackaged = false, env: changes }: RunOptions) {
      const program = isPackaged ? packagedProgram(home, executablePath) : executablePath
      const output = path.join(home, 'output')
      const question = path.join(home, 'question')
      fs.writeFileSync(question, '{"id":1,"method":"Browser.getVersion"}\0')
      const log = fs.openSync(output, 'w')
      const main = spawn(program, ['--no-sandbox', ROOT, ...args], {
        env: { ...env, LANGUAGE: 'ru', ...changes },
        // Through the last two, a program that starts Kelo could talk to Chromium.
        stdio: ['ignore', log, log, fs.openSync(question, 'r'), log],
      })
      const [exitCode] = await once(main, 'exit')
      return { exitCode, output: fs.readFileSync(output, 'utf8') }
    },

    archive: path.join(userData, 'index.db'),
    /** A path for a file of the test's own, removed with the installation. */
    scratch: (name: string) => path.join(home, name),
    /** The recordings that have not become meetings. */
    temporaryRecordings(): string[] {
      const folder = stoppedRecordingsDir(userData)
      return fs.existsSync(folder) ? fs.readdirSync(folder) : []
    },
    /** The output of every main process so far. */
    log: () => log,
    async killAll(): Promise<void> {
      const running = processes.filter(
        ({ exitCode, signalCode }) => exitCode === null && !signalCode,
      )
      const exits = running.map((main) => once(main, 'exit'))
      // With its helpers, which would go on writing into the profile. Playwright gives them a group.
      for (const { pid } of running) if (pid) process.kill(-pid, 'SIGKILL')
      await Promise.all(exits)
    },
  }
}

export type Installation = ReturnType<typeof createInstallation>
export type RunningKelo = Awaited<ReturnType<Installation['launch']>>
