/*
 * Drives the agent through a test page, with the service and the desktop API under the test's
 * control, and checks what a turn leaves behind: requests, thread entries, stored messages and
 * analytics events. The first tests follow turns that succeed, the Stop group ends a turn at each
 * point where it can be waiting, and the last group makes turns fail. Timing is steered by
 * lateAnswers, which holds calls back until a test settles them by index, so a result can arrive
 * after its turn is over.
 */
import { describe, expect, test } from 'vitest'
import { aHit, aMeeting, someSettings } from '../../../../../test/support/builders.ts'
import { lateAnswers } from '../../../../../test/support/page/lateAnswers.ts'
import { startAgent, type TestAgent } from '../../../../../test/support/page/startAgent.ts'

const ON_A_MEETING = { meetings: [aMeeting()], route: 'meeting' as const, selectedMeetingId: 'm1' }
const FROM_SERVICE = [{ meetingId: 'x', title: 'От сервиса', tc: '00:05' }]

test('a question searches again, is answered, counted and stored', async () => {
  const agent = await startAgent()
  const { kelo, service } = agent
  // Each hit carries its query as meeting id and text, so the fragments in a request show which
  // search they came from.
  kelo.searchMeetingsForAgent.mockImplementation(async ({ query }) => [aHit(query, [query])])

  // The spaces around the question are gone from the entry and from the request.
  await agent.ask(' бюджет ')
  // Asked while the first turn is pending, this starts no second turn. The text stays in the
  // draft, so nothing typed is lost.
  await agent.ask('пока занят')
  await service.say('Сейчас посмотрю')
  await service.search('сроки')
  // The sentence streamed before the search has been wiped, because text that precedes a tool call
  // is not part of the answer.
  expect(agent.last()).toMatchObject({ q: 'бюджет', a: '', searching: true, pending: true })
  expect(agent.state().draft).toBe('пока занят')

  // The leading spaces do not count as a divergence: the streamed and final texts are compared
  // after trimming, and the final one is kept.
  await service.say('  Ответ')
  await service.say(' готов')
  await service.finish({ a: 'Ответ готов', citation: FROM_SERVICE, budgetNote: 'cutoff' })

  // The second request carries the new hit ahead of the one from the first round, so a later
  // search adds to the evidence instead of discarding it.
  expect(service.requests).toMatchObject([
    { query: 'бюджет', scope: 'whole-base', toolCalling: { round: 0 } },
    { toolCalling: { round: 1 }, fragments: [{ meetingId: 'сроки' }, { meetingId: 'бюджет' }] },
  ])
  expect(agent.state().thread).toMatchObject([
    { a: 'Ответ готов', pending: false, searching: false, budgetNote: 'cutoff' },
  ])
  expect(kelo.appendAgentMessage.mock.calls).toMatchObject([
    [{ question: 'бюджет', answer: 'Ответ готов', citation: FROM_SERVICE, scopeMeetingId: null }],
  ])
  // One refresh follows the round that ended in a search and one follows the finished answer.
  expect(kelo.refreshMe).toHaveBeenCalledTimes(2)
  expect(kelo.getModels).toHaveBeenCalledOnce()
  // The question is counted as sent for round 0 only, although two requests went out. The answer
  // counts as streamed because its last round came in two pieces.
  expect(agent.events()).toEqual([
    ['agent_query_sent', { model: 'swift' }],
    [
      'agent_answer_received',
      { model: 'swift', scope: 'base', search_rounds: '1', streamed: true },
    ],
  ])
})

// Both halves use the same meeting and the same hit; only the scope differs. That alone decides
// whether the local or the service's citation is preferred, and whether a timecode is given.
test('our citation wins for one meeting, and elsewhere stands in for a missing one', async () => {
  const agent = await startAgent({
    api: { searchMeetingsForAgent: async () => [aHit('m1', ['текст'])] },
    state: ON_A_MEETING,
  })
  const ours = { meetingId: 'm1', title: 'Встреча m1 · 2026-05-12' }

  await agent.ask('о встрече')
  await agent.service.answer('да', { citation: FROM_SERVICE })
  expect(agent.last()?.citations).toEqual([{ ...ours, tc: '—' }])
  // The meeting has no project of its own, so the search is given the default project name.
  expect(agent.kelo.searchMeetingsForAgent.mock.calls).toEqual([
    [{ query: 'о встрече', project: 'Без проекта', meetingId: 'm1' }],
  ])

  agent.setUsesOpenMeeting(false)
  await agent.ask('обо всём')
  await agent.service.answer('да')
  // The service sent no citation, so the local one is used, this time with the timecode of the top
  // fragment.
  expect(agent.last()?.citations).toEqual([{ ...ours, tc: '00:01' }])
})

// Without a final text the streamed one is taken as the answer. An empty final text matches an
// empty stream, so the second turn ends without an error, yet only the first is stored.
test('an older service needs no final text, and an empty answer is not stored', async () => {
  const { ask, service, state, kelo } = await startAgent()
  await ask('раз')
  await service.say('как пришло')
  await service.finish()
  await ask('два')
  await service.finish({ a: '' })

  expect(state().thread).toMatchObject([{ a: 'как пришло' }, { pending: false, error: null }])
  expect(kelo.appendAgentMessage).toHaveBeenCalledOnce()
})

describe('Stop', () => {
  /** Takes a question to some point, and gives back what lets the waiting step go on. */
  type Approach = (agent: TestAgent) => Promise<() => Promise<void>>

  // Leaves a turn waiting while the confirmed consent is being written, and returns the held write
  // so that the caller decides whether it succeeds.
  async function duringRecording({ kelo, ask, confirmConsent }: TestAgent) {
    kelo.getSettings.mockResolvedValueOnce(someSettings())
    const write = lateAnswers(kelo.setCloudConsent)
    await ask('вопрос')
    confirmConsent()
    return write
  }

  // In each expectation, rounds is the number of requests sent even after the held step has gone
  // on, phase is what the stop event reports, and isOpen marks a request that has to be cancelled.
  // Without a phase no stop event is expected, as for a turn that never got past the consent.
  const APPROACHES: [string, Approach, { rounds: number; phase?: string; isOpen?: true }][] = [
    [
      'the consent check',
      async ({ kelo, ask }) => {
        const check = lateAnswers(kelo.getSettings)
        await ask('вопрос')
        return () => check.answer(0, someSettings())
      },
      { rounds: 0 },
    ],
    [
      'a consent that is then recorded',
      async (agent) => {
        const write = await duringRecording(agent)
        return () => write.answer(0, undefined)
      },
      { rounds: 0 },
    ],
    [
      'a consent that then fails',
      async (agent) => {
        const write = await duringRecording(agent)
        return () => write.refuse(0, 'fetch failed')
      },
      { rounds: 0 },
    ],
    [
      'the first search',
      async ({ kelo, ask }) => {
        const search = lateAnswers(kelo.searchMeetingsForAgent)
        await ask('вопрос')
        return () => search.answer(0, [])
      },
      { rounds: 0, phase: 'searching' },
    ],
    ...(['answer', 'refuse'] as const).map((outcome): (typeof APPROACHES)[number] => [
      `a later search that goes on to ${outcome}`,
      async ({ kelo, ask, service }) => {
        await ask('вопрос')
        // Held back only after the question has been asked, so the first search completes and just
        // the later one waits.
        const search = lateAnswers(kelo.searchMeetingsForAgent)
        await service.search('ещё')
        return () => (outcome === 'answer' ? search.answer(0, []) : search.refuse(0, 'locked'))
      },
      { rounds: 1, phase: 'searching' },
    ]),
    [
      'the wait for a later round',
      async ({ ask, service }) => {
        await ask('вопрос')
        await service.search('ещё')
        // The second request is already out, hence two rounds and an open stream. The refusal
        // reaches a request that is no longer registered, so it must not park the turn behind the
        // consent dialog.
        return () => service.refuse('CONSENT_REQUIRED')
      },
      { rounds: 2, phase: 'searching', isOpen: true },
    ],
    [
      'the stream',
      async ({ ask, service }) => {
        await ask('вопрос')
        return () => service.search('ещё')
      },
      { rounds: 1, phase: 'answering', isOpen: true },
    ],
  ]

  test.each(APPROACHES)('during %s ends the turn for good', async (_, approach, expected) => {
    const agent = await startAgent()
    const goOn = await approach(agent)
    agent.stop()
    const stopped = agent.last()
    expect(stopped).toMatchObject({ stopped: true, pending: false, searching: false, error: null })

    await goOn()
    const { requests } = agent.service
    // Compared by identity: any later change to the entry would have put a new object in the
    // thread, even one with equal fields.
    expect(agent.last()).toBe(stopped)
    expect(agent.state().parkedTurnId).toBeNull()
    expect(requests).toHaveLength(expected.rounds)
    // Only a request that is still streaming is cancelled, and by its own id; a local search is
    // left to run out and its result ignored.
    expect(agent.kelo.cancelAgentStream.mock.calls).toEqual(
      expected.isOpen ? [[requests.at(-1)?.requestId]] : [],
    )
    expect(agent.events().filter(([name]) => name !== 'agent_query_sent')).toEqual(
      expected.phase ? [['agent_turn_stopped', { scope: 'base', phase: expected.phase }]] : [],
    )
  })

  test('lets the next question overtake the search of the stopped one', async () => {
    const { kelo, ask, stop, service } = await startAgent()
    const search = lateAnswers(kelo.searchMeetingsForAgent)
    await ask('первый')
    stop()
    await ask('второй')
    // Index 1 is the second question's search. It finishes first, and the stopped question's
    // result then arrives without causing a request. The stopped question still appears in the
    // history of the next.
    await search.answer(1, [])
    await search.answer(0, [])
    expect(service.requests).toMatchObject([{ query: 'второй', history: [{ q: 'первый' }] }])
  })

  test('is implied when the panel goes away', async () => {
    const { kelo, ask, service, unmount } = await startAgent()
    await ask('вопрос')
    const search = lateAnswers(kelo.searchMeetingsForAgent)
    await service.search('ещё')
    // Leaving the panel aborts the open turn, so the search result that follows must not lead to a
    // second request.
    unmount()
    await search.answer(0, [])
    expect(service.requests).toHaveLength(1)
  })
})

describe('a failure', () => {
  const NO_ANSWER = 'Не удалось получить ответ. Попробуйте ещё раз'

  // Each row gives a name, the way to fail, the message shown to the user and the error code that
  // is counted.
  test.each<[string, (agent: TestAgent) => Promise<void>, string, string]>([
    [
      'a final text that is not what was streamed',
      ({ service }) => service.answer('abc', { a: 'xyz' }),
      'Ответ прервался. Попробуйте спросить ещё раз',
      'stream_interrupted',
    ],
    ['a search for nothing', ({ service }) => service.search(), NO_ANSWER, 'stream_interrupted'],
    [
      'a fourth search',
      async ({ service }) => {
        // The four searches arrive at round indexes 0, 1, 2 and 3, and the last must meet the cap
        // instead of starting another round.
        for (const query of ['1', '2', '3', '4']) await service.search(query)
      },
      NO_ANSWER,
      'stream_interrupted',
    ],
    [
      'a local search that fails',
      ({ kelo, service }) => {
        // Set after the question has been asked, so the rejection hits the follow-up search and
        // not the first one.
        kelo.searchMeetingsForAgent.mockRejectedValueOnce(new Error('database is locked'))
        return service.search('ещё')
      },
      'Что-то пошло не так, попробуйте ещё раз',
      'other',
    ],
    [
      'a spent quota',
      ({ service }) => service.refuse('Kelo backend: HTTP 402 [quota_exceeded_monthly]'),
      'Вопросы агенту в этом периоде закончились',
      'quota_exceeded',
    ],
  ])('by %s is shown and counted, and leaves no trace', async (_, fail, text, code) => {
    const agent = await startAgent()
    await agent.ask('вопрос')
    await fail(agent)
    expect(agent.last()).toMatchObject({ pending: false, searching: false })
    expect(agent.last()?.error?.text()).toBe(text)
    // The slice skips the event for the sent question, which precedes the failure.
    expect(agent.events().slice(1)).toEqual([['agent_query_failed', { error_code: code }]])
    expect(agent.kelo.createAgentConversation).not.toHaveBeenCalled()

    await agent.ask('следующий')
    // A failed entry is filtered out of the history, so the next question goes out as if it were
    // the first.
    expect(agent.service.requests.at(-1)).toMatchObject({ query: 'следующий', history: [] })
  })

  // With the scope fixed to one meeting, a tool call is unexpected even in round 0 and with a
  // valid query.
  test('follows a search that was asked for about one meeting', async () => {
    const { ask, service, last } = await startAgent({ state: ON_A_MEETING })
    await ask('вопрос')
    await service.search('ещё')
    expect(last()?.error?.text()).toBe(NO_ANSWER)
  })

  test('of a retired model brings back the default and a new list, and sends nothing', async () => {
    const { app, kelo, ask, service, selectModel, state, events } = await startAgent()
    selectModel('deep')
    await ask('вопрос')
    // The new list has lost the model that was picked, as it would once that model is retired.
    kelo.getModels.mockResolvedValue(app.state().agentModels.slice(0, 1))
    await service.refuse('Kelo backend: HTTP 400 [model_not_allowed]')

    expect(state().selectedModelId).toBeNull()
    expect(app.state().agentModels).toMatchObject([{ id: 'swift' }])
    // Still a single request: the question is not sent again with the default model.
    expect(service.requests).toMatchObject([{ model: 'deep' }])
    expect(events()).toEqual([
      ['agent_model_selected', { model: 'deep' }],
      ['agent_query_sent', { model: 'deep' }],
      ['agent_query_failed', { error_code: 'model_unavailable' }],
    ])
  })

  test('of the model list is not remembered', async () => {
    const agent = await startAgent({
      api: { getModels: () => Promise.reject(new Error('fetch failed')) },
    })
    await agent.ask('раз')
    expect(agent.last()?.error?.text()).toBe(
      'Не удалось связаться с ассистентом. Проверьте интернет',
    )
    // The second question asks for the list again rather than reusing the rejection. An empty list
    // is no obstacle, since the budget then falls back to its fixed size.
    agent.kelo.getModels.mockResolvedValue([])
    await agent.ask('два')
    expect(agent.service.requests).toMatchObject([{ query: 'два' }])
  })

  test('over outdated terms reads the account again, and opens no dialog', async () => {
    const { kelo, ask, service, state } = await startAgent()
    await ask('вопрос')
    await service.refuse('Kelo backend: HTTP 403 [pdn_consent_outdated]')
    expect(kelo.refreshMe).toHaveBeenCalledOnce()
    expect(state()).toMatchObject({ parkedTurnId: null, thread: [{ pending: false }] })
  })
})
