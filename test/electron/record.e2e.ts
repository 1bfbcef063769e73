/*
 * Plays one voice as the computer's sound and the other into the microphone, then checks the
 * stored transcript and the playback of the recording.
 */
import { meetingScreen } from '../e2e/meeting/screen.ts'
import { openMeeting } from '../e2e/support/meetings.ts'
import {
  pressRecord,
  recordingScreen,
  stopRecording,
  waitForMeeting,
} from '../e2e/support/recording.ts'
import { SAMPLE_SCRIPT, writeSpeechWav } from '../support/generatedModels/speechWav.ts'
import { expect, test } from './support/test.ts'

test('a call is recorded from both ends, told apart by its speakers, and played from a time', async ({
  desktop,
  kelo,
}) => {
  const spokenBy = (voice: number) => SAMPLE_SCRIPT.filter((line) => line.voice === voice)
  const theirs = writeSpeechWav(kelo.scratch('theirs.wav'), spokenBy(0))
  const ours = writeSpeechWav(kelo.scratch('ours.wav'), spokenBy(1))
  const app = await kelo.launch()
  const { page } = app

  await pressRecord(page)
  await expect(recordingScreen(page)).toBeVisible()
  // Both ends sound at once, and each `play` ends with its file, so recording stops after the
  // longer one.
  await Promise.all([desktop.play(theirs, 'meeting'), desktop.play(ours, 'room')])
  await stopRecording(page)

  const meeting = await waitForMeeting(app, { title: 'Новая встреча', diarizationStatus: 'done' })
  // Voice 0 must come back as `s1` and voice 1 as `s2`, in the order of the script.
  expect(meeting.segments).toMatchObject(
    SAMPLE_SCRIPT.map(({ voice, text }) => ({ speakerId: `s${voice + 1}`, text })),
  )

  await openMeeting(page, app, meeting)
  const { button, tab } = meetingScreen(page)
  await tab('Аудио').click()
  const scrubber = page.getByRole('slider', { name: 'позиция воспроизведения' })
  const position = async () => Number(await scrubber.inputValue())
  await button('играть').click()
  await scrubber.fill('6')
  // A slider that merely took the jump would stay at 6, so passing 7 proves that playback goes on
  // from there.
  await expect.poll(position).toBeGreaterThan(7)
})
