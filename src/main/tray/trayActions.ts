/*
 * Runs the tray commands that have to wait: for the page's reply, for an answer in a dialog or for
 * a picked file. A failure of the awaited work is caught and logged here, so the menu needs no
 * error handling of its own. What follows differs: a start that fails or an import that throws
 * brings the window forward, while a failed cancel question leaves the recording as it is.
 */
import { z } from 'zod'
import type { KeloApi } from '../../shared/api/index.ts'
import type { PushFn } from '../../shared/channels/index.ts'
import { TRAY_START_ENTRY, type TrayRecordingOptions } from '../../shared/trayStart.ts'
import { createDiscardQuestion, type DiscardQuestionDeps } from '../quit/discardQuestion.ts'
import type { Machine } from '../shell/desktop.ts'
import type { Translator } from '../texts/translator.ts'

/** All capture happens in the page, so the tray can only ask it. */
interface TrayWindow {
  focus(): void
  push: PushFn
  sendRecordingCommand(command: 'stop' | 'pause' | 'resume' | 'cancel'): void
  callPage(name: string, argument: object): Promise<unknown>
}

export interface TrayActionDeps extends DiscardQuestionDeps {
  api: Pick<KeloApi, 'pickImportFile'>
  machine: Pick<Machine, 'platform'>
  translator: Pick<Translator, 't'>
  window: TrayWindow
  openFileInMain(filePath: string): void
}

/**
 * Any other reply, `undefined` and `{ started: false }` included, counts as not started.
 */
const startedSchema = z.object({ started: z.literal(true) })

/** The menu's commands that wait for the page or for the user. None of them rejects. */
export function createTrayActions(deps: TrayActionDeps) {
  const { api, machine, window } = deps
  const { t } = deps.translator
  const question = createDiscardQuestion(deps)

  async function startInPage(options: TrayRecordingOptions): Promise<boolean> {
    try {
      // The `await` has to stand inside the `try`, or a rejected call would escape the catch. An
      // odd reply does not throw: `safeParse` turns it into false.
      return startedSchema.safeParse(await window.callPage(TRAY_START_ENTRY, options)).success
    } catch (error) {
      console.error('Kelo: tray start-recording failed', error)
      return false
    }
  }

  return {
    /** Unless a recording starts, the window comes forward to show why, or to start it there. */
    async startRecordingFromTray(options: TrayRecordingOptions): Promise<void> {
      // Off macOS the `&&` stops at once: the page is not called, and the window comes forward
      // instead.
      const started = machine.platform === 'darwin' && (await startInPage(options))
      if (!started) window.focus()
    },

    async cancelFromTray(): Promise<void> {
      // When this reports true, the command ends here, so a second click does not ask the question
      // again.
      if (question.bringForward()) return
      try {
        const answer = await question.ask({
          message: t('trayCancelConfirmMessage'),
          detail: t('trayCancelConfirmDetail'),
          cancelLabel: t('trayCancelConfirmContinue'),
          confirmLabel: t('trayCancelConfirmDelete'),
        })
        // Any answer but 'discard' leaves the recording alone, including the 'outdated' that the
        // same question can give.
        if (answer === 'discard') window.sendRecordingCommand('cancel')
      } catch (error) {
        console.error('Kelo: tray cancel-confirmation dialog failed', error)
      }
    },

    async importFileFromTray(): Promise<void> {
      try {
        const picked = await api.pickImportFile()
        // An empty result is no error: nothing is opened and the window stays where it is.
        if (picked) deps.openFileInMain(picked.path)
      } catch (error) {
        console.error('Kelo: tray import-file failed', error)
        window.focus()
      }
    },
  }
}
