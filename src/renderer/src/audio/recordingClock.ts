// How long the recording has run, pauses and sleep left out, which is also a position in its audio.
// The timer only redraws and never counts, so a hidden window that throttles it loses no time.

import { useSyncExternalStore } from 'react'
import { createListeners } from '../../../shared/listeners.ts'

const REDRAW_MS = 250

interface RecordingPauseSpan {
  atActiveMs: number
  durationMs: number
}

const listeners = createListeners()
let now = () => performance.now()
let bankedMs = 0
let running: { since: number; timer: ReturnType<typeof setInterval> } | null = null
let pausedAt: number | null = null
let pauses: RecordingPauseSpan[] = []
let shownSec = 0

function refresh(): void {
  const seconds = getElapsedSec()
  if (seconds === shownSec) return
  shownSec = seconds
  listeners.emit()
}

/** Has the clock go by this time from the next reset on. It must not be running. */
export function followTime(time: () => number): void {
  now = time
}

/** The true value at this moment. A view uses `useRecordingElapsedSec`. */
export function getElapsedSec(): number {
  const runningMs = running ? now() - running.since : 0
  return Math.floor((bankedMs + runningMs) / 1000)
}

/** The pauses that have ended since the last reset, oldest first. */
export function getRecordingPauses(): readonly RecordingPauseSpan[] {
  return pauses
}

/** Back to zero; a running clock keeps running. */
export function resetElapsedSec(): void {
  bankedMs = 0
  if (running) running.since = now()
  pausedAt = null
  pauses = []
  shownSec = 0
  listeners.emit()
}

export function resumeTicking(): void {
  if (running) return
  const since = now()
  if (pausedAt !== null) {
    pauses = [...pauses, { atActiveMs: bankedMs, durationMs: since - pausedAt }]
  }
  pausedAt = null
  running = { since, timer: setInterval(refresh, REDRAW_MS) }
}

export function pauseTicking(): void {
  if (!running) return
  pausedAt = now()
  bankedMs += pausedAt - running.since
  clearInterval(running.timer)
  running = null
  refresh()
}

/** The second that the clock shows, which may trail the true value until the next redraw. */
export const getShownSec = () => shownSec
export const onShownSec = listeners.add

/** Redraws its component once a second, and nothing else. */
export function useRecordingElapsedSec(): number {
  return useSyncExternalStore(onShownSec, getShownSec)
}
