import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import { buildDemoMeeting, DEMO_MEETING_ID } from '../../../shared/demo/demoMeeting.ts'
import { errorName } from '../../../shared/errors.ts'
import type { Settings } from '../../settings/settings.ts'

interface DemoDeps {
  store: Pick<RealMeetingStore, 'list' | 'add' | 'attachAudio'>
  settings: Settings
  audioPath: string
}

/** Tells whether the demo is now in the library. It is still worth having without its audio. */
async function seedDemo({ store, audioPath }: DemoDeps): Promise<boolean> {
  try {
    store.add(buildDemoMeeting())
  } catch (error) {
    console.error('Kelo: demo meeting seeding failed; not retried', error)
    return false
  }
  await store
    .attachAudio(DEMO_MEETING_ID, audioPath)
    .catch((error) => console.error('Kelo: demo audio attach failed:', errorName(error)))
  return true
}

/** Puts the demo into an empty library, once for each installation: a deleted one stays deleted. */
export async function decideDemoOnce(deps: DemoDeps): Promise<void> {
  const { store, settings } = deps
  try {
    if (settings.read().demoDecided) return
    const meetings = store.list()
    // An earlier launch may have added the demo and then failed to record that.
    const demoSeeded =
      meetings.length === 0
        ? await seedDemo(deps)
        : meetings.some(({ id }) => id === DEMO_MEETING_ID)
    settings.patch({ demoDecided: true, demoSeeded })
  } catch (error) {
    console.error('Kelo: demo meeting decision failed; will retry next launch', error)
  }
}
