/*
 * Checks, through the actions of a started app, which tab, pending seek and calendar date the
 * navigation leaves in the state. The tests share one list of meetings, in which each entry stands
 * for a different case.
 */
import { expect, test } from 'vitest'
import { aMeeting } from '../../../../../test/support/builders.ts'
import { startApp } from '../../../../../test/support/page/startApp.tsx'
import { DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'

const meetings = [
  aMeeting({ id: DEMO_MEETING_ID, summaryGenerated: true }),
  aMeeting({ id: 'summed', summaryGenerated: true, startedAtUtc: '2026-09-10T07:15:00Z' }),
  aMeeting({ id: 'plain', date: '2026-09-08', time: '14:30–15:00' }),
  aMeeting({ id: 'document', kind: 'note', date: '2026-09-08', time: '25:00' }),
  aMeeting({ id: 'undated', date: '2026-02-31' }),
]

// Position 0 is a real position and leads to the transcript. Only a missing one lets the meeting
// choose its first tab.
test.each([
  [DEMO_MEETING_ID, undefined, 'audio'],
  ['summed', undefined, 'summary'],
  ['summed', 0, 'transcript'],
  ['plain', undefined, 'transcript'],
])('%s with the position %s opens on its %s tab, silently', async (id, seconds, meetingTab) => {
  const { actions, state } = await startApp({ state: { meetings } })
  // Leaves a seek that would play, which opening the meeting has to replace.
  actions.seekMeetingAudio(10)
  actions.openMeeting(id, seconds)
  expect(state()).toMatchObject({
    meetingTab,
    pendingSeekSeconds: seconds ?? null,
    pendingSeekPlay: false,
  })
})

test('a document has no notes tab', async () => {
  const { actions, state } = await startApp({ state: { meetings, selectedMeetingId: 'document' } })
  actions.setMeetingTab('notes')
  expect(state().meetingTab).toBe('transcript')
})

// The exact UTC start of `summed` is used as it is. `plain` starts at the local 14:30 of its
// range, `document` falls back to local midnight, and 31 February gives no start, so the calendar
// stays closed.
test.each([
  ['summed', '2026-09-10T07:15:00.000Z'],
  ['plain', new Date(2026, 8, 8, 14, 30).toISOString()],
  ['document', new Date(2026, 8, 8).toISOString()],
  ['undated', undefined],
])('the calendar opens for %s at %s', async (id, dateIso) => {
  const { actions, state } = await startApp({ state: { meetings } })
  actions.openInCalendar(id)
  expect(state().calendarNav?.dateIso).toBe(dateIso)
})
