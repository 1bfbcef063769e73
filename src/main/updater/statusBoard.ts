import type { BusyKind, UpdaterStatus } from '@kelo/shared-types'

type BlockedOperation = 'downloadUpdate' | 'installUpdate' | 'moveToApplications'
type Progress = Omit<UpdaterStatus, 'blockedSince' | 'blockedKind'>

/** What the page says that it is doing. */
export interface BusyFlags {
  recordingBusy: boolean
  importBusy: boolean
}

/** An install is not refused because of a recording: the user is asked instead. */
function currentBlockingKindFor(
  operation: BlockedOperation,
  flags: BusyFlags,
): BusyKind | undefined {
  const recordingBusy = flags.recordingBusy && operation !== 'installUpdate'
  if (flags.importBusy) return recordingBusy ? 'both' : 'importBusy'
  return recordingBusy ? 'recordingBusy' : undefined
}

/** The one status that the page sees: how far the update is, and what holds it back since when. */
export function createStatusBoard(emit: (status: UpdaterStatus) => void) {
  const flags: BusyFlags = { recordingBusy: false, importBusy: false }
  let progress: Progress = { state: 'idle' }
  let refusal: { operation: BlockedOperation; kind: BusyKind; since: number } | null = null

  const status = (): UpdaterStatus => ({
    ...progress,
    ...(refusal && { blockedSince: refusal.since, blockedKind: refusal.kind }),
  })

  return {
    status,
    progress: () => progress,
    isRecordingBusy: () => flags.recordingBusy,

    set(next: Progress): void {
      progress = next
      emit(status())
    },

    /** True when the page is too busy for this. The refusal then shows until it no longer is. */
    refuses(operation: BlockedOperation): boolean {
      const kind = currentBlockingKindFor(operation, flags)
      if (!kind) return false
      console.warn(`Kelo: updater ${operation} blocked by ${kind}`)
      refusal = { operation, kind, since: refusal?.since ?? Date.now() }
      emit(status())
      return true
    },

    setBusy(changes: Partial<BusyFlags>): void {
      Object.assign(flags, changes)
      if (!refusal) return
      const kind = currentBlockingKindFor(refusal.operation, flags)
      if (kind === refusal.kind) return
      refusal = kind ? { ...refusal, kind } : null
      emit(status())
    },
  }
}

export type StatusBoard = ReturnType<typeof createStatusBoard>
