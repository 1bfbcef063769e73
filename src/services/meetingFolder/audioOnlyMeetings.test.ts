/*
 * Takes stores on temporary folders through the life of meetings saved without a transcript: a
 * late transcription, the cleanup of those whose audio never came, and starts without the meetings
 * folder. Opening another store on the same `dbDir` plays a restart, so what it knows must come
 * from the disk.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { audioSource, listTree, openTestStore } from '../../../test/support/archive/testStores.ts'
import { aMeeting, aSegment, aSpeaker } from '../../../test/support/builders.ts'
import { tempDir } from '../../../test/support/tempDir.ts'
import type { RealMeetingStore } from './realMeetingStore.ts'

const transcriptOf = (text: string) => ({
  segments: [aSegment({ text })],
  speakers: [aSpeaker()],
  durationMin: 7,
})

function addAudioOnly(store: RealMeetingStore, id = 'm1') {
  const meeting = aMeeting({ id, speakers: [], segments: [], transcriptStatus: 'none' })
  // The raw transcript is written once, so the empty one must not take its place.
  return store.add(meeting, { writeRaw: false })
}

test('the first transcription that succeeds writes the raw transcript for good', async () => {
  const store = openTestStore()
  const folder = store.meetingDir(addAudioOnly(store))
  const read = (name: string) => fs.readFileSync(path.join(folder, name), 'utf8')
  // Finishes the pending writes, so that the one rejected rename below falls to the transcript.
  await store.flush()

  vi.spyOn(fs.promises, 'rename').mockRejectedValueOnce(new Error('disk full'))
  await expect(store.completeDeferredTranscript('m1', transcriptOf('Ноль'))).rejects.toThrow(
    'disk full',
  )
  expect(store.get('m1')).toMatchObject({ transcriptStatus: 'error', segments: [] })
  // The failed attempt leaves neither a raw transcript nor a temporary file behind.
  expect(listTree(folder)).toEqual(['meeting.md'])

  expect(await store.completeDeferredTranscript('m1', transcriptOf('Раз'))).toMatchObject({
    ...transcriptOf('Раз'),
    transcriptStatus: 'done',
    participantIds: ['s1'],
  })
  // Reaches `meeting.md` only. The raw file keeps the first text that was written.
  await store.completeDeferredTranscript('m1', transcriptOf('Два'))
  await store.flush()
  expect(read('transcript.raw.md')).toMatch(/\[00:00\] Спикер 1: Раз$/)
  expect(read('meeting.md')).toMatch(/\[00:00\] Спикер 1: Два$/)
})

test('removes only an untranscribed meeting whose audio never arrived', async () => {
  const dbDir = tempDir()
  const first = openTestStore({ dbDir })
  const ghostFolder = first.meetingDir(addAudioOnly(first, 'ghost'))
  addAudioOnly(first, 'failed')
  first.setTranscriptStatus('failed', 'error')
  first.add(aMeeting({ id: 'transcribed' }))
  addAudioOnly(first, 'audio-deleted')
  await first.attachAudio('audio-deleted', audioSource())
  await first.deleteMeetingAudio('audio-deleted')
  const copiedJustBeforeCrash = first.meetingDir(addAudioOnly(first, 'copied'))
  // Puts the file in place without a note in the database, as a stop between the copy and
  // `markAudioArrived` would.
  fs.cpSync(audioSource(), path.join(copiedJustBeforeCrash, 'audio.wav'))
  await first.close()

  const second = openTestStore({ dbDir })
  addAudioOnly(second, 'copying')
  // Not awaited, so the cleanup meets a copy under way and has to wait for that meeting's queue.
  void second.attachAudio('copying', audioSource())
  // `copied` is kept because its file is found, and `audio-deleted` because its audio had once
  // arrived.
  expect(await second.removeUntranscribedGhosts()).toBe(1)
  expect(second.get('ghost')).toBeUndefined()
  expect(fs.existsSync(ghostFolder)).toBe(false)

  // The first cleanup noted the audio of `copied` as arrived, so the change of folder does not
  // make it a ghost.
  second.setStorageDir(tempDir())
  expect(await second.removeUntranscribedGhosts()).toBe(0)
})

test('two starts without the meetings folder lose no recording', async () => {
  const dbDir = tempDir()
  const first = openTestStore({ dbDir })
  addAudioOnly(first)
  addAudioOnly(first, 'ghost')
  await first.attachAudio('m1', audioSource())
  await first.close()

  const baseDir = path.join(tempDir(), 'unmounted')
  expect(await openTestStore({ dbDir, baseDir }).removeUntranscribedGhosts()).toBe(0)
  // The folder exists by this second start, but without the audio. The ghost goes, while `m1`
  // stays because its audio is on record as arrived.
  await openTestStore({ dbDir, baseDir }).removeUntranscribedGhosts()
  expect(openTestStore({ dbDir }).list()).toMatchObject([{ id: 'm1', hasAudio: true }])
})
