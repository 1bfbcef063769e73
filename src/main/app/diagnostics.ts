/*
 * Keeps a crash log in the user data folder and subscribes it to crashes, uncaught errors and the
 * stages of quitting. Everything passes through one `log`, which writes to the file and then to
 * the console. Errors are first cut down by `traceOf`, so that no private text is logged. The quit
 * lines share a tag that the update code sets and clears through the returned object.
 */
import fs from 'node:fs'
import path from 'node:path'
import type { Shell } from '../shell/shell.ts'
import { PRIVATE_FOLDER_MODE } from '../util/atomicFile.ts'
import { traceErrorsOnConsole, traceOf } from './errorTrace.ts'

export interface Diagnostics {
  crashLogPath: string
  logError(label: string, error: unknown): void
  /** Tags the quit lines that follow as caused by an update install. */
  markUpdateQuit(): void
  clearUpdateQuit(): void
}

/** A local log of what ends or threatens a run. Nothing of it is sent anywhere. */
export function setupDiagnostics({
  paths,
  program,
  crashes,
  lifecycle,
}: Pick<Shell, 'paths' | 'program' | 'crashes' | 'lifecycle'>): Diagnostics {
  const crashLogPath = path.join(paths.userData(), 'logs', 'kelo-crash.log')
  // Read when a quit line is written, not when its listener is added, so a later change of tag
  // still counts.
  let quitTag = ''
  traceErrorsOnConsole()

  function log(message: string): void {
    try {
      fs.mkdirSync(path.dirname(crashLogPath), { recursive: true, mode: PRIVATE_FOLDER_MODE })
      // Synchronous, so that the line is on disk before a process that is ending can stop.
      fs.appendFileSync(crashLogPath, `[${new Date().toISOString()}] ${message}\n`)
    } catch {
      // The line still reaches the console.
    }
    console.error(`Kelo diag: ${message}`)
  }

  function logError(label: string, error: unknown): void {
    log(`${label}: ${traceOf(error)}`)
  }

  // A reporter that fails to start costs one log line, not the start of the application. That line
  // then stands above the session's own heading.
  try {
    crashes.startReporter()
  } catch (error) {
    logError('crash reporter failed to start', error)
  }
  log(
    `--- session start (${program.runtime.name} ${program.runtime.version}, pid ${process.pid}) ---`,
  )

  crashes.onPageGone(({ reason, exitCode }) =>
    log(`render-process-gone: reason=${reason} exitCode=${exitCode}`),
  )
  crashes.onChildGone(({ type, reason, exitCode, name = '', serviceName = '' }) =>
    log(
      `child-process-gone: type=${type} reason=${reason} exitCode=${exitCode} name=${name} service=${serviceName}`,
    ),
  )
  crashes.onUncaughtError((error) => logError('uncaughtException', error))
  crashes.onUnhandledRejection((reason) => logError('unhandledRejection', reason))
  lifecycle.onQuitRequested(() => log(`before-quit${quitTag}`))
  lifecycle.onAboutToQuit(() => log(`will-quit${quitTag}`))
  lifecycle.onQuit((exitCode) => log(`quit: exitCode=${exitCode}${quitTag}`))

  return {
    crashLogPath,
    logError,
    markUpdateQuit() {
      quitTag = ' (update)'
    },
    // For an update quit that did not go through; otherwise a later ordinary quit would be tagged
    // as one.
    clearUpdateQuit() {
      quitTag = ''
    },
  }
}
