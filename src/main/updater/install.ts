import type { IsCurrent } from '../../shared/generation.ts'
import { updateInstallDecision } from '../quit/decisions.ts'
import { createDiscardQuestion, type DiscardQuestionDeps } from '../quit/discardQuestion.ts'
import type { UpdateInfo } from '../shell/nativeUpdates.ts'
import type { Translator } from '../texts/translator.ts'
import { artifactFileNameFromUpdateInfo, type UpdateArtifactVerifier } from './artifactVerifier.ts'
import { refusal, type SignatureCheck } from './signature.ts'
import type { StatusBoard } from './statusBoard.ts'

/** The download that the user asked for. A later check of the feed does not change it. */
export interface PinnedUpdate {
  info: UpdateInfo
  /** Known once the download has finished. */
  filePath?: string
}

export interface InstallDeps extends DiscardQuestionDeps {
  platform: NodeJS.Platform
  t: Translator['t']
  verifyArtifact: UpdateArtifactVerifier
  recordingPhase(): string | undefined
  prepareQuitForUpdate(discardConfirmed: boolean): void
  armUpdateQuitTimers(): void
}

interface UpdaterParts {
  board: StatusBoard
  pinned(): PinnedUpdate | null
  quitAndInstall(): void
}

/** The way from the user's request to the hand-over to the native installer. */
export function createInstall(deps: InstallDeps, { board, pinned, quitAndInstall }: UpdaterParts) {
  const { platform, t } = deps
  const question = createDiscardQuestion(deps)
  let requestUnderWay = false
  let nativeInstallPending = false
  let mayLoseRecording: IsCurrent = () => false

  async function verifyPendingArtifact(filePath: string | undefined): Promise<SignatureCheck> {
    const info = pinned()?.info
    if (!info || !filePath) return refusal('no pinned update info for the downloaded artifact')
    try {
      const filename = artifactFileNameFromUpdateInfo(info)
      if (!filename) return refusal('update manifest lists no artifact file name')
      return await deps.verifyArtifact({ version: info.version, filename, filePath })
    } catch (error) {
      return refusal(`signature check failed: ${error}`)
    }
  }

  /** The check that decides: the native updater skips its own for a file from its cache. */
  async function passesPreflight(): Promise<boolean> {
    const check = await verifyPendingArtifact(pinned()?.filePath)
    if (check.ok) return true
    console.error(`Kelo: refusing to install update — ${check.reason}`)
    board.set({ state: 'error', errorKind: 'signature' })
    return false
  }

  /** The busy flag outlasts the phase: it also covers the work on a recording that has stopped. */
  const isRecordingAtRisk = () =>
    updateInstallDecision(deps.recordingPhase()) === 'ask' || board.isRecordingBusy()

  /** Tells whether to go on, and whether the user has agreed to a loss. */
  async function askAboutRecording(): Promise<{ installs: boolean; discards: boolean }> {
    while (isRecordingAtRisk()) {
      const answer = await question.ask({
        message: t('installUpdateConfirmMessage'),
        detail: t('installUpdateConfirmDetail'),
        cancelLabel: t('quitCancelButton'),
        confirmLabel: t('quitConfirmButton'),
      })
      if (answer !== 'outdated') return { installs: answer === 'discard', discards: true }
    }
    return { installs: true, discards: false }
  }

  async function runRequest(): Promise<void> {
    const requested = pinned()
    if (board.refuses('installUpdate')) return
    // On macOS the system itself accepts only an update that is signed like the running copy.
    if (platform === 'win32' && !(await passesPreflight())) return

    const { installs, discards } = await askAboutRecording()
    if (!installs) return
    // While we waited, an import may have begun, or another download replaced the verified one.
    if (board.refuses('installUpdate') || pinned() !== requested) return

    mayLoseRecording = discards ? deps.untilNextRecording() : () => false
    deps.prepareQuitForUpdate(discards)
    nativeInstallPending = true
    deps.armUpdateQuitTimers()
    quitAndInstall()
  }

  return {
    async installUpdate(): Promise<void> {
      if (question.bringForward() || requestUnderWay) return
      if (board.progress().state !== 'ready' || nativeInstallPending) return
      requestUnderWay = true
      try {
        await runRequest()
      } finally {
        requestUnderWay = false
      }
    },

    /** Turns a bad installer away right after its download, where the native updater asks. */
    async rejectInstaller(filePath: string): Promise<string | null> {
      const check = await verifyPendingArtifact(filePath)
      return check.ok ? null : check.reason
    },

    isNativeInstallPending: () => nativeInstallPending,

    /** A Mac prepares the update for a minute or more, in which Kelo stays in use. */
    mayStillQuit: () =>
      nativeInstallPending &&
      (mayLoseRecording() || !isRecordingAtRisk()) &&
      !board.refuses('installUpdate'),

    markNativeInstallSettled(): void {
      nativeInstallPending = false
    },
  }
}
