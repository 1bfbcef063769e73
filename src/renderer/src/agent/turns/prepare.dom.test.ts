// The scripted channel takes only what passes its schema, so each request here has passed it.

import { expect, test } from 'vitest'
import { aHit, aMeeting, aSegment } from '../../../../../test/support/builders.ts'
import { lateAnswers } from '../../../../../test/support/page/lateAnswers.ts'
import { startAgent } from '../../../../../test/support/page/startAgent.ts'

/**
 * The segments all have the same text, so the speech comes to turns times chars: 2000 of 90
 * letters make 180,000, as much as one segment of 180,000.
 */
const meetingOf = (turns: number, chars: number, id = 'm1') =>
  aMeeting({ id, segments: Array(turns).fill(aSegment({ text: 'я'.repeat(chars) })) })

// Each row gives the open meeting, the letters of an attached one (0 for none) and whether any
// models are on offer.
test.each([
  ['three hours, split', meetingOf(2000, 90), 0, true],
  ['three hours, not split', meetingOf(1, 180_000), 0, true],
  ['an attachment that nearly fills it', meetingOf(1, 500), 49_800, true],
  ['an attachment that fills it', meetingOf(1, 500), 60_000, true],
  ['no models and a long attachment', meetingOf(2000, 90), 47_000, false],
])('the context uses its limit and stays within it: %s', async (_, open, attached, hasModels) => {
  const agent = await startAgent({
    api: hasModels ? {} : { getModels: async () => [] },
    state: { meetings: [open], route: 'meeting', selectedMeetingId: open.id },
  })
  if (attached > 0) agent.attachMeeting(meetingOf(1, attached, 'm2'))
  await agent.ask('вопрос')
  // This is only the lower bound; a context over the limit would not get through the channel's
  // schema, and no request would be there to measure.
  expect(agent.service.requests[0]?.context?.length).toBeGreaterThan(49_800)
})

test('without models a question has a small context and no history', async () => {
  const { ask, service } = await startAgent({
    api: { getModels: async () => [] },
    state: { meetings: [meetingOf(1, 9000)], route: 'meeting', selectedMeetingId: 'm1' },
  })
  await ask('раз')
  await service.answer('да')
  await ask('два')
  // The first question was answered, so there is a turn that could have been sent as history.
  expect(service.requests[1]).toMatchObject({ history: [], model: undefined })
  // The meeting has 9000 letters, so its transcript was cut to fit.
  expect(service.requests[1]?.context).toHaveLength(6015)
})

test('forty projects of short fragments stop at the size of the index', async () => {
  const { ask, service } = await startAgent({
    api: {
      searchMeetingsForAgent: async () =>
        [...'abcdefgh'].map((id) => aHit(id, ['да', 'нет', 'ок'])),
    },
    state: { projectsExtra: Array.from({ length: 40 }, (_, at) => `Проект ${at}`) },
  })
  await ask('вопрос')
  expect(service.requests[0]?.fragments).toHaveLength(500)
  // The context must show as many fragments as the list holds, or the two would not match.
  expect(service.requests[0]?.context?.match(/^\[Fragment /gm)).toHaveLength(500)
})

test('a long conversation can go on, and a question over the limit waits to be shortened', async () => {
  const { kelo, ask, service, state } = await startAgent()
  // Seven answers of 3000 letters are 21,000 in all; only six turns go along, and the hint tells
  // the user so.
  for (let turn = 0; turn < 7; turn += 1) {
    await ask(`вопрос ${turn}`)
    await service.answer('я'.repeat(3000))
  }
  const search = lateAnswers(kelo.searchMeetingsForAgent)
  // One letter over the limit: the draft stays, and nothing is sent.
  await ask('я'.repeat(2001))
  expect(state().draft).toHaveLength(2001)
  await ask('последний')
  // The first search to be held is that of the last question, since the long one never got as far
  // as searching.
  await search.answer(0, [])

  expect(service.requests.at(-1)?.query).toBe('последний')
  expect(service.requests.at(-1)?.history).toHaveLength(6)
  expect(state().historyTruncatedHint).toBe(true)
})

test('a question waits for the transcripts that go with it', async () => {
  const [open, attached] = [meetingOf(1, 300, 'm1'), meetingOf(1, 400, 'm2')]
  // Without their segments the meetings are only listed, so both transcripts have to be fetched.
  const listed = [open, attached].map(({ segments: _, ...meeting }) => meeting)
  const { kelo, attachMeeting, ask, service, last } = await startAgent({
    state: { meetings: listed, route: 'meeting', selectedMeetingId: 'm1' },
  })
  const transcripts = lateAnswers(kelo.getTranscript)
  for (const meeting of listed.slice(1)) attachMeeting(meeting)
  await ask('вопрос')
  await transcripts.answer(0, open)
  // One transcript of two is there, and the question must not leave with half of its context.
  expect(service.requests).toEqual([])
  await transcripts.answer(1, attached)
  // The lengths differ, so each transcript can be told apart in the context.
  for (const letters of [300, 400]) {
    expect(service.requests[0]?.context).toContain(`: ${'я'.repeat(letters)}\n`)
  }

  await service.answer('да')
  // An attachment whose transcript cannot be had ends the turn with an error, rather than being
  // left out unnoticed.
  attachMeeting({ ...open, id: 'gone', segments: undefined })
  await ask('ещё')
  expect(last()?.error).not.toBeNull()
  // Still only the request of the first question.
  expect(service.requests).toHaveLength(1)
})
