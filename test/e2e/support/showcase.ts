/*
 * Builds the state of a used installation in two stages: meetings go straight into the store on
 * disk, then calendars, links and the account go through the running application. The store is
 * filled and closed before the launch, so the application starts with the library in place. Links
 * need the id of a connected calendar, so they follow the connecting. Signing in comes last
 * because it reloads the page, which then loads with all of this present.
 */
import type { Page } from '@playwright/test'
import { calSlot } from '../../../src/renderer/src/screens/calendar/calSlot.ts'
import { openRealMeetingStore } from '../../../src/services/meetingFolder/realMeetingStore.ts'
import type { StandInBackend } from '../../support/backend/backend.ts'
import type { TestCalendars } from '../../support/calendar/testCalendars.ts'
import { writeSampleRecording } from '../../support/generatedModels/speechWav.ts'
import { PERSONAL_EVENTS, WORK_EVENTS } from '../../support/showcase/calendar.ts'
import { LAUNCH_REVIEW, SHOWCASE_MEETINGS } from '../../support/showcase/meetings.ts'
import type { Installation, LaunchOptions } from './kelo.ts'
import { signIn } from './signIn.ts'

interface Stage {
  page: Page
  kelo: Installation
  backend: StandInBackend
  calendars: TestCalendars
}

async function fillLibrary(kelo: Installation): Promise<void> {
  const store = openRealMeetingStore({ dbDir: kelo.userData, baseDir: kelo.meetingsDir })
  for (const meeting of SHOWCASE_MEETINGS) {
    store.add(meeting)
    // Awaited before the next turn, since every turn asks for a recording under the same scratch
    // name.
    await store.attachAudio(meeting.id, writeSampleRecording(kelo.scratch('showcase.wav')))
  }
  await store.close()
}

/** Launches a Kelo that has been in use for a week: an account, a library and two calendars. */
export async function launchShowcase(
  { page, kelo, backend, calendars }: Stage,
  options: LaunchOptions,
) {
  await fillLibrary(kelo)
  const app = await kelo.launch(options)
  const { keloCalendar } = app.bridge

  /** A calendar's colour follows from its random id, and every run should look the same. */
  async function connectInColor(name: string, events: string[], slot: number): Promise<string> {
    // Connects, checks the slot that the new id falls in, and starts over on a mismatch. With slot
    // 1 wanted, an id that gives 2 is disconnected and the feed connected afresh, until an id
    // gives 1. Without the disconnect, each rejected try would leave one more calendar of the same
    // name. Nothing limits the number of tries.
    const { connectionId } = await calendars.connectFeed(keloCalendar, events, { name })
    if (calSlot(connectionId) === slot) return connectionId
    await keloCalendar.disconnect({ connectionId })
    return connectInColor(name, events, slot)
  }

  const connectionId = await connectInColor('Work', WORK_EVENTS, 1)
  await connectInColor('Personal', PERSONAL_EVENTS, 2)
  for (const { id } of SHOWCASE_MEETINGS) {
    // The meeting's id is passed as the event's id too, so the sample events have to share ids
    // with the sample meetings.
    await keloCalendar.linkMeeting({ meetingId: id, connectionId, eventId: id })
  }
  await signIn(page, app, backend.addAccount({ name: 'Maya Lind', hasCloudConsent: true }))
  return app
}

/** Has the service answer the next question from the launch review, and gives that question. */
export function scriptLaunchAnswer(backend: StandInBackend): string {
  const { id: meetingId, title } = LAUNCH_REVIEW
  // The reply isn't tied to the wording of the question: it is set up here, and the caller still
  // has to ask.
  backend.agent.reply({
    answer: [
      'The launch moved from the twelfth to the **nineteenth**, because two testers lost a draft while offline.',
      '- **Daniel** gives the fix to the testers by Wednesday.\n- **Priya** tells the pilot customers today.',
    ].join('\n\n'),
    citation: ['00:41', '03:30'].map((tc) => ({ meetingId, title, tc })),
  })
  return 'Why did the launch move, and who does what?'
}
