/** The page's global function through which the menu bar starts a recording. */
export const TRAY_START_ENTRY = '__keloTrayStartRecording'

/** What the user has picked in the tray for the next, or the running, recording. */
export interface TrayRecordingOptions {
  project: string
  /** Null means automatic. */
  participantCount: number | null
}
