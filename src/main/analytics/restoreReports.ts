/** Lets each kind of failed session check be reported once, however often the user retries. */
export function createRestoreReports() {
  return {
    shouldReportAuthRestoreTimeout: trueOnce(),
    shouldReportAuthRestoreUnavailable: trueOnce(),
  }
}

function trueOnce(): () => boolean {
  let calls = 0
  return () => ++calls === 1
}
