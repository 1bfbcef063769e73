/*
 * Exercises the library through the facade: edits, speaker merges and copies saved outside the
 * archive. The first two tests start from one stored meeting with two speakers, and the last makes
 * its own recording. Results are read back through the API or from the saved files, not from the
 * store.
 */
import fs from 'node:fs'
import { expect, test } from 'vitest'
import { aMeeting, aSegment, aSpeaker } from '../../../../test/support/builders.ts'
import { testFacade, testInstallation } from '../../../../test/support/facade/testFacade.ts'

const meetingId = 'm1'

/**
 * Speakers s1 and s2 have one segment each, so a merge or a replaced transcript shows up in the
 * counts.
 */
async function twoSpeakers() {
  const installation = testInstallation()
  await installation.seed(
    aMeeting({
      speakers: [aSpeaker(), aSpeaker({ id: 's2', name: 'Спикер 2' })],
      segments: [aSegment(), aSegment({ id: 'g2', speakerId: 's2' })],
    }),
  )
  return installation.launch()
}

test('each edit reaches its own field of the meeting', async () => {
  const { api } = await twoSpeakers()
  const notes = [{ id: 'n1', text: 'после встречи' }]

  // Its first speaker no longer says anything.
  await api.saveTranscript({ meetingId, segments: [aSegment({ id: 'g3', speakerId: 's2' })] })
  // g3 exists only since the transcript was replaced, so this edit has to come after it.
  await api.editSegment({ meetingId, segmentId: 'g3', text: 'Правка' })
  await api.renameSpeaker({ meetingId, speakerId: 's2', name: 'Анна' })
  await api.renameMeeting({ meetingId, title: 'Итоги' })
  await api.setMeetingTags({ meetingId, tags: ['бюджет'] })
  await api.saveSummary({ meetingId, summaryMd: '## Итоги' })
  await api.saveNotes({ meetingId, notes })
  await api.createProject('Бета')
  await api.setMeetingProject({ meetingId, project: 'Бета' })
  // The meeting was put into the project under its old name and must follow to the new one.
  await api.renameProject('Бета', 'Гамма')

  const speakers = [{ id: 's1' }, { name: 'Анна' }]
  const [listed] = await api.listMeetings()
  // Both speakers stay listed, but only s2, who still has a segment, counts as a participant.
  expect(listed).toMatchObject({
    title: 'Итоги',
    project: 'Гамма',
    tags: ['бюджет'],
    summaryMd: '## Итоги',
    notes,
    speakers,
    participantIds: ['s2'],
  })
  // The list leaves the segments out; getTranscript supplies them.
  expect(listed).not.toHaveProperty('segments')
  expect(await api.getTranscript(meetingId)).toMatchObject({
    speakers,
    segments: [{ id: 'g3', text: 'Правка' }],
  })
})

test('a merge that would do nothing is refused', async () => {
  const { api } = await twoSpeakers()
  const { speakerId: hidden } = await api.createSpeaker({ meetingId })
  const merge = (fromId: string, intoId: string) => api.mergeSpeakers({ meetingId, fromId, intoId })

  await expect(api.createSpeaker({ meetingId: 'x' })).rejects.toThrow('Kelo: meeting not found: x')
  await expect(merge('s1', 's1')).rejects.toThrow('into itself')
  await expect(merge('s9', 's1')).rejects.toThrow('does not belong to meeting m1')
  // A speaker just created is refused as a target with the same message as the unknown s9.
  await expect(merge('s1', hidden)).rejects.toThrow('does not belong to meeting m1')

  const { segments } = await merge('s2', 's1')
  // The refused merges changed nothing, so g2 moves to s1 and joins the segment that was already
  // there.
  expect(segments.map(({ speakerId }) => speakerId)).toEqual(['s1', 's1'])
})

test('audio and texts are saved where the user says, under names that a disk accepts', async () => {
  const { api, user, aStop, scratch } = testFacade()
  const stop = aStop({ title: 'a/b\\c:d*e?f"g<h>i|j' })
  // Read before saving, so the comparison below does not depend on the source file staying in
  // place.
  const audio = fs.readFileSync(stop.wavPath)
  const { id } = await api.saveRecordingAudioOnly(stop)
  user.willAnswer('saveFile', scratch('copy.wav'))
  user.willAnswer('saveFile', scratch('copy.md'))

  expect(await api.saveMeetingAudio('absent')).toBe(false)
  expect(await api.saveMeetingAudio(id)).toBe(true)
  expect(await api.saveText({ suggestedName: 'a/b', content: 'Итоги' })).toBe(true)
  // Only two answers were queued, so this third dialog counts as cancelled and nothing is written.
  expect(await api.saveText({ suggestedName: 'Notes.MD', content: 'Отмена' })).toBe(false)

  expect(fs.readFileSync(scratch('copy.wav')).equals(audio)).toBe(true)
  expect(fs.readFileSync(scratch('copy.md'), 'utf8')).toBe('Итоги')
  // Three dialogs for four calls: the absent meeting was turned down before one opened.
  expect(user.seen().dialogs.map(({ defaultPath }) => defaultPath)).toEqual([
    'a-b-c-d-e-f-g-h-i-j.wav',
    'a-b.md',
    'Notes.MD',
  ])
})
