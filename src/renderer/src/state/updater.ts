/*
 * Carries the updater's status into the store, and two busy flags back to `window.keloUpdater` as
 * recordings and jobs change. Both flags draw on the same job list, split by whether the source is
 * a recording. Where the bridge is absent `send` does nothing, so its callers need no check.
 * `start` returns the teardown that ends the listening and makes a late status answer void.
 */
import type { UpdaterStatus } from '@kelo/shared-types'
import type { UpdaterBridge } from '../../../shared/api/index.ts'
import { createGeneration } from '../../../shared/generation.ts'
import { teardownOf } from '../lib/teardown.ts'
import type { State } from './appStore.ts'
import { allJobs } from './jobs/slots.ts'
import type { ModuleDeps } from './moduleDeps.ts'
import { isCapturing, reportedPhase } from './recordingState.ts'

/** Waiting jobs count too: the main process already has them. */
function hasActiveJobFrom(state: State, road: 'recording' | 'other'): boolean {
  // The two comparisons must agree. For 'other', a job from a recording gives true against false
  // and is passed over, while a job without a source gives false twice and counts as an import.
  return allJobs(state).some(
    ({ phase, source }) => phase !== 'error' && (source === 'recording') === (road === 'recording'),
  )
}

export function isRecordingBusy(state: State): boolean {
  const phase = reportedPhase(state)
  if (isCapturing(phase) || phase === 'processing') return true
  // A recording's job keeps this true even when the reported phase is neither capturing nor
  // processing.
  return hasActiveJobFrom(state, 'recording')
}

export function isImportBusy(state: State): boolean {
  return hasActiveJobFrom(state, 'other')
}

/** Leaves out the progress, which changes all the time. */
function importJobSignature(state: State): string {
  // A string compares by value. A failed job `j1` without a source gives `j1:error:`, and so
  // changes the signature only when its id, phase or source does.
  return allJobs(state)
    .map((job) => `${job.jobId ?? job.meetingId ?? ''}:${job.phase}:${job.source ?? ''}`)
    .join('|')
}

/** Whatever comes of a request to the updater shows in the status that it pushes. */
function send(request: (updater: UpdaterBridge) => Promise<unknown>): void {
  if (window.keloUpdater) request(window.keloUpdater).catch(() => {})
}

/** Shows the updater's status, and tells it what an update must not interrupt. */
export function createUpdater({ store }: Pick<ModuleDeps, 'store'>) {
  const lifetime = createGeneration()
  const show = (updater: UpdaterStatus) => store.set({ updater })
  const reportRecording = () => send((to) => to.setRecordingBusy(isRecordingBusy(store.get())))
  const reportImports = () => send((to) => to.setImportBusy(isImportBusy(store.get())))

  return {
    actions: {
      checkForUpdates: () => send((updater) => updater.checkForUpdates()),
      downloadUpdate: () => send((updater) => updater.downloadUpdate()),
      installUpdate: () => send((updater) => updater.installUpdate()),
      moveToApplications: () => send((updater) => updater.moveToApplications()),
    },

    start() {
      const isAlive = lifetime.current()
      send((updater) => updater.getStatus().then((status) => isAlive() && show(status)))
      const stopListening = window.keloUpdater?.onStatus(show)
      // The updater learns the state at the start, without waiting for a first change.
      reportRecording()
      reportImports()

      // The recording report follows the jobs as well as the phase, because `isRecordingBusy`
      // depends on both.
      return teardownOf(
        stopListening,
        store.watch((state) => [reportedPhase(state), importJobSignature(state)], reportRecording),
        store.watch(importJobSignature, reportImports),
        lifetime.next,
      )
    },
  }
}
