import type { FullResult, Reporter, TestCase } from '@playwright/test/reporter'

/** Ends the run in the same line of totals as `npm test`. */
export default class TotalsReporter implements Reporter {
  private readonly outcomes = new Map<TestCase, boolean>()

  onTestEnd(test: TestCase): void {
    this.outcomes.set(test, test.ok())
  }

  onEnd({ status }: FullResult): void {
    const passed = [...this.outcomes.values()].filter(Boolean).length
    // A run can fail outside any test, for instance for want of an Electron.
    const failed = Math.max(this.outcomes.size - passed, Number(status !== 'passed'))
    console.log(`\n${passed} passed, ${failed} failed`)
  }
}
