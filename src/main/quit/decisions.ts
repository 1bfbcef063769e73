/** The phase that the page last reported; absent before its first report. */
type ReportedPhase = string | null | undefined

/** Closing the window only hides it, unless a quit is under way. */
export function closeAction(isQuitting: boolean): 'hide' | 'destroy' {
  return isQuitting ? 'destroy' : 'hide'
}

/** While "processing", the audio may still be only with the page, which a quit closes. */
export function isDataAtRisk(phase: ReportedPhase): boolean {
  return phase === 'recording' || phase === 'paused' || phase === 'processing'
}

export function quitGuardDecision(
  recordingInProgress: boolean,
  discardAlreadyConfirmed: boolean,
  updateQuitApproved: boolean,
): 'quit' | 'confirm' {
  if (discardAlreadyConfirmed || updateQuitApproved) return 'quit'
  return recordingInProgress ? 'confirm' : 'quit'
}

export function updateInstallDecision(phase: ReportedPhase): 'ask' | 'proceed' {
  return isDataAtRisk(phase) ? 'ask' : 'proceed'
}
