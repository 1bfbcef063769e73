/*
 * Checks how several speaker splits share the card, the limit on work in flight, and what is
 * spoken as they start and end. `lateAnswers` holds the split requests open, and its index is the
 * order of the calls, so the tests can settle them out of turn.
 */
import { expect, test } from 'vitest'
import { aMeeting } from '../../../../../test/support/builders.ts'
import { lateAnswers } from '../../../../../test/support/page/lateAnswers.ts'
import { startApp } from '../../../../../test/support/page/startApp.tsx'
import { speech } from '../../lib/speech.ts'
import { allJobs } from './slots.ts'

const IDS = ['m1', 'm2', 'm3', 'm4', 'm5', 'm6']

test('speaker splits share one card, at most five at a time, and each leaves on its own', async () => {
  const meetings = IDS.map((id) => aMeeting({ id, diarizationStatus: 'none' }))
  const { kelo, actions, state } = await startApp({ api: { listMeetings: async () => meetings } })
  const splits = lateAnswers(kelo.diarize)
  const cards = () => allJobs(state()).map(({ meetingId }) => meetingId)

  // Seven calls make five jobs: the repeated 'm1' and 'm2' already have a split and return before
  // capacity is checked. The next, 'm6', finds five in flight, which is not below five, and raises
  // the alert.
  for (const id of ['m1', 'm2', 'm1', 'm2', 'm3', 'm4', 'm5']) actions.diarizeMeeting(id)
  expect(state().importBusyAlert).toBe(false)
  actions.diarizeMeeting('m6')
  expect(state().importBusyAlert).toBe(true)
  expect(kelo.diarize).toHaveBeenCalledTimes(5)

  await splits.answer(2, aMeeting({ id: 'm3' }))
  await splits.refuse(3, 'the worker crashed')
  expect(cards()).toEqual(['m1', 'm2', 'm5'])
  actions.cancelImportJob()

  // The cancel reaches only the job on the card, 'm1', and the oldest one waiting, 'm2', moves up
  // at once.
  expect(kelo.cancelDiarization.mock.calls).toEqual([['m1']])
  expect(state().importJob?.meetingId).toBe('m2')
  expect(state().diarizationProgress).toEqual({ m2: 0, m5: 0 })
  // In order: cancelled, running, done, failed, running, never started.
  expect(
    state()
      .meetings.map((meeting) => meeting.diarizationStatus)
      .join(),
  ).toBe('none,running,done,none,running,none')
})

test('the start and the end of a split are said at once, also behind the card of another', async () => {
  const meetings = IDS.map((id) => aMeeting({ id, title: id, diarizationStatus: 'none' }))
  const { kelo, actions } = await startApp({ api: { listMeetings: async () => meetings } })
  const splits = lateAnswers(kelo.diarize)
  // Empties the list as it reads, so each check sees only what was said since the last one.
  function heard() {
    const { sentences } = speech.get()
    speech.set({ sentences: [] })
    return sentences.map(({ text }) => text)
  }

  heard()
  for (const id of ['m1', 'm2', 'm3']) actions.diarizeMeeting(id)
  expect(heard()).toEqual(['m1', 'm2', 'm3'].map((id) => `${id} · Разбиваем по спикерам…`))
  await splits.refuse(1, 'the worker crashed')
  // The split of a meeting that is being deleted ends without a result.
  await splits.answer(2, aMeeting({ id: 'm3', diarizationStatus: 'none' }))
  await splits.answer(0, aMeeting({ id: 'm1' }))
  expect(heard()).toEqual(['Не удалось разбить по спикерам: m2', 'Готово: m1'])

  // This is the fourth request, hence index 3 below. The cancel drops the job first, so the
  // refusal that follows finds no job to speak of and adds no sentence.
  actions.diarizeMeeting('m2')
  actions.cancelImportJob()
  await splits.refuse(3, 'cancelled')
  expect(heard()).toEqual(['m2 · Разбиваем по спикерам…'])
})
