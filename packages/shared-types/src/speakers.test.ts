/*
 * One shared meeting, varied per case, shows which speakers are hidden and which participant ids
 * survive.
 */
import { expect, test } from 'vitest'
import { aMeeting, aSegment, aSpeaker } from '../../../test/support/builders.ts'
import { usedParticipantIds, usedSpeakers } from './speakers.ts'

/**
 * s2 owns no segment and x names no speaker, so the same data holds both a hidden participant and
 * an unknown id.
 */
const meeting = aMeeting({
  speakers: ['s1', 's2', 's3'].map((id) => aSpeaker({ id })),
  segments: [aSegment({ id: 'g1', speakerId: 's3' }), aSegment({ id: 'g2', speakerId: 's1' })],
  participantIds: ['s1', 's2', 'x'],
})

// The segments name s3 before s1, yet s1 is expected first: the result follows the order of the
// speakers.
test.each([
  ['a meeting hides speakers without segments', meeting, ['s1', 's3']],
  ['a meeting without segments hides nobody', { ...meeting, segments: [] }, ['s1', 's2', 's3']],
  ['a document hides nobody', { ...meeting, kind: 'note' as const }, ['s1', 's2', 's3']],
])('%s', (_name, given, ids) => {
  expect(usedSpeakers(given).map((speaker) => speaker.id)).toEqual(ids)
})

test('participants lose hidden speakers but keep ids that name nobody', () => {
  expect(usedParticipantIds(meeting)).toEqual(['s1', 'x'])
})
