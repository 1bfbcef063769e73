/*
 * Checks how a transcript that is loaded on demand joins a listed meeting. Each test starts with
 * one meeting without segments and holds the answer of `getTranscript`, so that failures, edits or
 * a deletion can come before it.
 */
import type { Meeting } from '@kelo/shared-types'
import { expect, test } from 'vitest'
import { aMeeting, aSegment } from '../../../../../test/support/builders.ts'
import { push } from '../../../../../test/support/page/fakePage.ts'
import { lateAnswers } from '../../../../../test/support/page/lateAnswers.ts'
import { settle, startApp } from '../../../../../test/support/page/startApp.tsx'

const saying = (text: string, changes: Partial<Meeting> = {}) =>
  aMeeting({ segments: [aSegment({ text })], ...changes })

/** The application with a meeting whose transcript is on its way. */
async function openListed() {
  // Without its segments the meeting counts as not whole, which is what makes `withTranscript` ask
  // for them.
  const { segments: _, ...listed } = aMeeting({ project: 'Альфа' })
  const app = await startApp({ api: { listMeetings: async () => [listed] } })
  const transcripts = lateAnswers(app.kelo.getTranscript)
  const shown = () => app.state().meetings[0]
  return { ...app, listed, transcripts, shown }
}

test('a transcript is asked for once by all who need it, and again after a failure', async () => {
  const { actions, kelo, listed, transcripts } = await openListed()
  // Two callers, one queue: the first request is refused and rejects only for the first caller,
  // and the second caller then sends its own.
  const [screen, question] = [actions.withTranscript(listed), actions.withTranscript(listed)]
  await Promise.all([expect(screen).rejects.toThrow('locked'), transcripts.refuse(0, 'locked')])
  await transcripts.answer(1, saying('бюджет'))

  expect((await question).segments).toMatchObject([{ text: 'бюджет' }])
  // The stale `listed` is passed again, but the list now holds the whole meeting, so the count
  // stays at two.
  await actions.withTranscript(listed)
  expect(kelo.getTranscript).toHaveBeenCalledTimes(2)
})

type App = Awaited<ReturnType<typeof openListed>>

// Each row gives a label, the text expected in the end and the change made meanwhile. The first
// three bring a whole meeting, which wins with 'новое'; a rename brings no transcript, so the late
// 'старое' is still filled in.
test.each<[string, string, (app: App, newer: Meeting) => unknown]>([
  [
    'an edit',
    'новое',
    ({ kelo, actions }, newer) => {
      kelo.editSegment.mockResolvedValue(newer)
      return actions.editSegment('m1', 'g1', 'новое')
    },
  ],
  [
    'a split by speakers',
    'новое',
    ({ kelo, actions }, newer) => {
      kelo.diarize.mockResolvedValue(newer)
      actions.diarizeMeeting('m1')
    },
  ],
  ['a meeting that was stored', 'новое', (_, newer) => push('kelo:meetingStored', newer)],
  [
    'a new name of its project',
    'старое',
    ({ kelo, actions }) => {
      kelo.renameProject.mockResolvedValue(['Бета'])
      return actions.renameProject('Альфа', 'Бета')
    },
  ],
])('a late transcript undoes nothing newer: %s', async (_, text, change) => {
  const app = await openListed()
  const opened = app.actions.withTranscript(app.listed)
  // The request must be out before the change, or there would be no late answer to test.
  await settle()
  await change(app, saying('новое', { project: 'Бета' }))
  await app.transcripts.answer(0, saying('старое'))

  // The very object in the list, not a copy built from the late answer.
  expect(await opened).toBe(app.shown())
  expect(app.shown()).toMatchObject({ project: 'Бета', segments: [{ text }] })
})

test('a meeting that is deleted on the way does not come back', async () => {
  const { actions, state, listed, transcripts } = await openListed()
  const opened = expect(actions.withTranscript(listed)).rejects.toThrow('m1')
  await actions.deleteMeeting('m1')
  // The answer finds no entry to fill, and the look at the list after it throws an error with the
  // id.
  await transcripts.answer(0, saying('старое'))
  await opened
  expect(state().meetings).toEqual([])
})
