/*
 * Checks in tables how the helpers read the same kinds of failure: the code, the category for
 * statistics, whether it counts as offline, and the words for the user. Most errors are built by
 * `over`, so the helpers have to see past the prefix of a remote call.
 */
import { expect, test } from 'vitest'
import { agentErrorCode, summaryFailureResult, transcriptionErrorCode } from './analyticsCodes.ts'
import { resolveIpcError } from './ipcError.ts'
import { failureKind } from './network.ts'
import { extractErrorCode } from './refusalCode.ts'

const over = (channel: string, message: string, kind = 'Error') =>
  new Error(`Error invoking remote method 'kelo:${channel}': ${kind}: ${message}`)

// Codes come out in lower case, and of several brackets the first is the code. A bare string has
// none, even if it looks like one.
test.each([
  [over('generateSummary', 'CONSENT_REQUIRED'), 'consent_required'],
  [
    over('askAgent', 'Kelo backend: HTTP 402 [no_money][neededSeconds=60]', 'HttpError'),
    'no_money',
  ],
  [Object.assign(new Error('connect failed'), { code: 'ECONNRESET' }), 'econnreset'],
  [over('askAgent', 'fetch failed', 'TypeError'), undefined],
  ['not_an_error', undefined],
])('the code of %s is %s', (error, code) => {
  expect(extractErrorCode(error)).toBe(code)
})

test.each([
  ['No audio captured', 'no_audio'],
  ['ffmpeg exited 1: out of memory', 'out_of_memory'],
  ['Not a WAV file: /tmp/a', 'decode'],
  ['Sortformer could not decode', 'diarization'],
  ['Parakeet recognizer failed', 'asr'],
  ['the disk is full', 'other'],
])('a transcription that fails with "%s" is reported as %s', (message, code) => {
  // The channel name itself fits the `asr` pattern through `transcri`, so `the disk is full` is
  // `other` only because the prefix is left out of the match.
  expect(transcriptionErrorCode(over('transcribe', message))).toBe(code)
})

// `HTTP 504 [timeout]` and `HTTP 403 [network_policy]` contain words of a lost connection, but a
// status means that an answer came, so neither is offline.
test.each([
  ['quota_insufficient_for_request', 'quota_insufficient', 'quota_exceeded', 'failed'],
  ['HTTP 402 [quota_exceeded_monthly]', 'quota_exceeded', 'quota_exceeded', 'failed'],
  ['HTTP 400 [model_not_allowed]', 'model_unavailable', 'error', 'failed'],
  ['agent_stream_interrupted', 'stream_interrupted', 'error', 'failed'],
  ['HTTP 504 [timeout]', 'server', 'error', 'failed'],
  ['HTTP 403 [network_policy]', 'other', 'error', 'failed'],
  ['connect ECONNREFUSED 127.0.0.1', 'network', 'error', 'offline'],
  ['The operation was aborted due to timeout', 'network', 'error', 'offline'],
  ['the secret store is unavailable', 'other', 'error', 'failed'],
])('"%s" is %s for the agent, %s for a summary, and %s', (message, ...expected) => {
  const error = over('askAgent', message)
  expect([agentErrorCode(error), summaryFailureResult(error), failureKind(error)]).toEqual(expected)
})

test('a broken validation rule is shown in words, and anything else as the fallback', () => {
  // The refusal carries a JSON list whose message is a translation key, and the user gets the text
  // behind that key.
  const refusal = over('updateTemplate', '[{ "message": "validation.templateAtLeastOneField" }]')
  expect(resolveIpcError(refusal, 'fallback')).toBe('Заполните хотя бы одно поле')
  // Resembles such a key but is not one, so it must not reach the user.
  expect(resolveIpcError('validation-tooLong', 'fallback')).toBe('fallback')
  expect(resolveIpcError(undefined, 'fallback')).toBe('fallback')
})
