/** What holds an update back. */
export type BusyKind = 'recordingBusy' | 'importBusy' | 'both'

/** A field that does not apply is absent. */
export interface UpdaterStatus {
  /** "blocked": this copy cannot be replaced where it lies, and has to be moved first. */
  state: 'idle' | 'checking' | 'available' | 'blocked' | 'downloading' | 'ready' | 'error'
  /** The version on offer. */
  version?: string
  progressPct?: number
  errorKind?: 'signature' | 'other'
  /** Since when, in epoch milliseconds, update work has been refused because Kelo is busy. */
  blockedSince?: number
  blockedKind?: BusyKind
}
