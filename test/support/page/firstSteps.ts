import type { AppSettings, Meeting } from '@kelo/shared-types'
import { playback } from '../../../src/renderer/src/playback/playback.ts'
import { buildDemoMeeting, DEMO_MEETING_ID } from '../../../src/shared/demo/demoMeeting.ts'
import { someSettings } from '../builders.ts'
import { pageAudio } from './fakePage.ts'
import type { AppSetup } from './startApp.tsx'

/** An installation with the demo meeting and an open checklist, its automatic start used up. */
export function withFirstSteps(
  settings: Partial<AppSettings> = {},
  meetings: Meeting[] = [buildDemoMeeting()],
): AppSetup {
  const flags = { demoSeeded: true, checklistClosed: false, firstStepsAutoShown: true }
  return {
    api: {
      getSettings: async () => someSettings({ ...flags, ...settings }),
      listMeetings: async () => meetings,
    },
    state: { route: 'library' },
  }
}

export function startSound(meetingId = DEMO_MEETING_ID): void {
  playback.play(meetingId)
  pageAudio.emit('playing')
}

/** The usage events whose names match, each as its name and its values. */
export function eventLines(
  app: { events(): readonly (readonly [string, unknown?])[] },
  names: RegExp,
) {
  return app
    .events()
    .filter(([name]) => names.test(name))
    .map(([name, params]) => [name, ...Object.values(params ?? {})].join(' '))
}
