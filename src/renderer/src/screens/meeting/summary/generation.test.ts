/*
 * Drives createSummaryGeneration with mocked application calls and checks the phases it reaches
 * through refusals, consent, cancelling and leaving. setUp gives a fresh generation whose calls
 * succeed until a test overrides one. startHeld stops it in mid-request, so that a test can act
 * before the answer comes.
 */
import { expect, test, vi } from 'vitest'
import { anAccount } from '../../../../../../test/support/builders.ts'
import { createSummaryGeneration } from './generation.ts'

const ORDER = { meetingId: 'a', templateId: 'standard', includeNotes: true }

function setUp() {
  const deps = {
    checkCloudConsent: vi.fn(async () => true),
    setCloudConsent: vi.fn(async () => {}),
    generateSummary: vi.fn(async (..._request: unknown[]) => {}),
    cancelAgentStream: vi.fn(async () => {}),
    refreshAuth: vi.fn(async () => anAccount()),
    track: vi.fn(),
    onGenerated: vi.fn(),
  }
  const generation = createSummaryGeneration(deps)

  /** Starts a generation and leaves its request unanswered. */
  async function startHeld() {
    const answer = Promise.withResolvers<void>()
    deps.generateSummary.mockReturnValueOnce(answer.promise)
    const done = generation.start(ORDER)
    // The request goes out only after the consent check resolves. A cancel before that would test
    // the check, not the request.
    await vi.waitFor(() => expect(deps.generateSummary).toHaveBeenCalled())
    return { ...answer, done }
  }
  return { ...deps, generation, startHeld }
}

// A row holds the message, the tracked result and the part of the failed phase to match.
// transcript_exceeds_model sets notesHint because ORDER includes the notes, while
// transcript_too_long sets tooLong without the hint.
test.each([
  ['Kelo backend: HTTP 402', 'error', {}],
  ['[quota_exceeded_monthly]', 'quota_exceeded', { error: { quota: true }, notesHint: false }],
  ['[transcript_too_long]', 'error', { error: { tooLong: true }, notesHint: false }],
  ['[transcript_exceeds_model]', 'error', { notesHint: true }],
  ['[pdn_consent_outdated]', 'error', { notesHint: false }],
])('shows and counts the failure "%s"', async (message, result, phase) => {
  const { generation, generateSummary, track, refreshAuth } = setUp()
  generateSummary.mockRejectedValue(new Error(message))
  await generation.start(ORDER)

  expect(generation.get()).toMatchObject({ name: 'failed', ...phase })
  expect(track.mock.calls).toEqual([['summary_generated', { result, with_notes: true }]])
  expect(refreshAuth).toHaveBeenCalledTimes(message.includes('pdn') ? 1 : 0)
})

test('a refusal for want of consent asks for it, and two presses resume the order once', async () => {
  const { generation, generateSummary, setCloudConsent, track } = setUp()
  // Refused once, so the request after the consent succeeds. The code comes wrapped in the remote
  // call's text and must still be recognized.
  generateSummary.mockRejectedValueOnce(
    new Error("Error invoking remote method 'kelo:generateSummary': Error: CONSENT_REQUIRED"),
  )
  await generation.start(ORDER)
  expect(generation.get().name).toBe('consent')

  // The first press enters busy synchronously, so the second finds no consent phase and returns.
  // That makes one recorded consent and two requests: the refused one and the resumed one.
  await Promise.all([generation.confirmConsent(), generation.confirmConsent()])
  expect(setCloudConsent).toHaveBeenCalledOnce()
  expect(generateSummary).toHaveBeenCalledTimes(2)
  expect(generateSummary).toHaveBeenLastCalledWith('a', 'standard', expect.any(String), true)
  expect(track).not.toHaveBeenCalled()
})

test('nothing is sent when the consent cannot be recorded', async () => {
  const { generation, checkCloudConsent, setCloudConsent, generateSummary } = setUp()
  checkCloudConsent.mockResolvedValue(false)
  setCloudConsent.mockRejectedValue(new Error('fetch failed'))
  await generation.start(ORDER)
  await generation.confirmConsent()
  const phase = generation.get()
  // Any phase but failed would make the value false and break the match. The text is the generic
  // one, not the raw 'fetch failed'.
  expect(phase.name === 'failed' && phase.error.text()).toMatch(/^Не удалось сгенерировать саммари/)
  expect(generateSummary).not.toHaveBeenCalled()
})

test('a cancel during the consent check sends nothing', async () => {
  const { generation, generateSummary } = setUp()
  const done = generation.start(ORDER)
  // start() is already busy here. When the check resolves, the phase is no longer that busy
  // object, so the request is skipped.
  generation.cancel()
  await done
  expect(generateSummary).not.toHaveBeenCalled()
})

test('a cancelled request leaves no trace, but a summary that came all the same is taken', async () => {
  const aborted = setUp()
  const request = await aborted.startHeld()
  aborted.generation.cancel()
  // The phase is idle by now, so this rejection is neither shown nor tracked.
  request.reject(new Error('aborted'))
  await request.done
  expect(aborted.cancelAgentStream).toHaveBeenCalledWith(aborted.generateSummary.mock.calls[0]?.[2])
  expect(aborted.generation.get().name).toBe('idle')
  expect(aborted.track).not.toHaveBeenCalled()

  const tooLate = setUp()
  const answered = await tooLate.startHeld()
  tooLate.generation.cancel()
  // onGenerated runs before the phase is compared, so a cancel that came too late doesn't hide a
  // finished summary.
  answered.resolve()
  await answered.done
  expect(tooLate.onGenerated).toHaveBeenCalledWith('a')
})

test('whoever leaves at once still gets the summary, or is told why there is none', async () => {
  const { generation, generateSummary } = setUp()
  generateSummary.mockRejectedValueOnce(new Error('[quota_exceeded_monthly]'))
  const refused = generation.start(ORDER)
  // leave() resets the consent phase alone, so a busy generation runs on to its failure.
  generation.leave()
  await refused
  expect(generation.get()).toMatchObject({ name: 'failed', error: { quota: true } })
  // visit() keeps the order but reduces the error to its text, so the quota mark no longer holds
  // back a retry.
  generation.visit()
  expect(generation.get()).toMatchObject({ name: 'failed', order: ORDER })
  expect(generation.get()).not.toHaveProperty('error.quota')
})

test('whoever leaves the question for consent has declined', async () => {
  const { generation, checkCloudConsent } = setUp()
  checkCloudConsent.mockResolvedValue(false)
  await generation.start(ORDER)
  generation.leave()
  expect(generation.get().name).toBe('idle')
})
