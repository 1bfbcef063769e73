/*
 * Checks over two launches, through the bridge alone, that the demo meeting is seeded with its
 * audio and noted in the settings, so that deleting it leaves the next launch an empty list.
 */
import { DEMO_MEETING_ID } from '../../src/shared/demo/demoMeeting.ts'
import { expect, test } from './support/test.ts'

test('a fresh profile gets the demo once, and a deleted demo stays deleted', async ({ kelo }) => {
  const first = await kelo.launch({ settings: 'first run' })
  expect(await first.bridge.kelo.listMeetings()).toMatchObject([
    { id: DEMO_MEETING_ID, hasAudio: true },
  ])
  expect(await first.bridge.kelo.getSettings()).toMatchObject({ demoSeeded: true })
  await first.bridge.kelo.deleteMeeting(DEMO_MEETING_ID)
  await first.quit()

  const second = await kelo.launch()
  expect(await second.bridge.kelo.listMeetings()).toEqual([])
})
