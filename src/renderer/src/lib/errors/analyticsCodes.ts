// A message can hold a path or the service's own words, so statistics get one of these codes only.

import type { AnalyticsEventParams } from '@kelo/validation'
import { messageOf } from './ipcError.ts'
import { hasHttpStatus } from './network.ts'
import {
  extractErrorCode,
  isQuotaErrorCode,
  QUOTA_INSUFFICIENT_FOR_REQUEST,
} from './refusalCode.ts'

/**
 * Taken from the event's own parameters, so that a code unknown there does not compile.
 */
type TranscriptionErrorCode = AnalyticsEventParams['transcription_failed']['error_code']
type AgentErrorCode = AnalyticsEventParams['agent_query_failed']['error_code']
type SummaryResult = AnalyticsEventParams['summary_generated']['result']

/** The first that matches decides. */
const TRANSCRIPTION_FAILURES: [TranscriptionErrorCode, RegExp][] = [
  ['out_of_memory', /out of memory|bad_alloc|ENOMEM|ERR_WORKER_OUT_OF_MEMORY|heap/i],
  ['no_audio', /no audio captured|нет звуковой дорожки|no audio track/i],
  ['diarization', /diariz|sortformer/i],
  ['decode', /ffmpeg|decode|\bwav\b|fmt chunk/i],
  ['asr', /\basr\b|parakeet|sherpa|recogni|transcri/i],
]

/**
 * Compared with the whole message, not searched for in it.
 */
const BROKEN_STREAM = ['agent_stream_interrupted', 'unexpected_tool_calls']
const NO_CONNECTION = /fetch|network|ECONN|ENOTFOUND|ETIMEDOUT|timed? ?out|offline|socket/i

export function transcriptionErrorCode(error: unknown): TranscriptionErrorCode {
  const message = messageOf(error)
  // `ffmpeg exited 1: out of memory` also fits `decode`, but `out_of_memory` stands earlier in the
  // list.
  return TRANSCRIPTION_FAILURES.find(([, pattern]) => pattern.test(message))?.[0] ?? 'other'
}

export function agentErrorCode(error: unknown): AgentErrorCode {
  const code = extractErrorCode(error)
  const message = messageOf(error)

  // Has to come before the next line, because `isQuotaErrorCode` holds for this code too.
  if (code === QUOTA_INSUFFICIENT_FOR_REQUEST) return 'quota_insufficient'
  if (isQuotaErrorCode(code)) return 'quota_exceeded'
  if (code === 'model_not_allowed') return 'model_unavailable'
  if (BROKEN_STREAM.includes(message)) return 'stream_interrupted'
  // Asked before the check for other codes, so `HTTP 504 [timeout]` is `server` despite its code.
  if (/HTTP 5\d\d/.test(message)) return 'server'
  // The wording below counts only where there is no code. Otherwise `network_policy` would pass
  // for a lost connection.
  if (code !== undefined) return 'other'

  const neverAnswered = !hasHttpStatus(error) && NO_CONNECTION.test(message)
  // `fetch` rejects with a TypeError when it gets no response, so that type is enough whatever the
  // message says.
  return neverAnswered || error instanceof TypeError ? 'network' : 'other'
}

export function summaryFailureResult(error: unknown): Exclude<SummaryResult, 'ok'> {
  // A balance too small for this one request is reported as `quota_exceeded` too, unlike for the
  // agent.
  return isQuotaErrorCode(extractErrorCode(error)) ? 'quota_exceeded' : 'error'
}
