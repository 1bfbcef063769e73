import type { ListedMeeting } from '@kelo/shared-types'
import { DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'
import { meetingStartMs } from '../../lib/meetings/meetingStart.ts'
import { teardownOf } from '../../lib/teardown.ts'
import type { MeetingTab, Route, StoredState } from '../appState.ts'
import type { State } from '../appStore.ts'
import { findMeeting } from '../meetings/meetingList.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { storeShowMyRecordings } from '../preferences.ts'
import { layoutOf } from './layout.ts'

const NO_SEEK = { pendingSeekSeconds: null, pendingSeekPlay: false }

export type Screen = Exclude<Route, 'login' | 'onboarding'>

/** The routes of the gates stay behind once the user is through, and then mean the library. */
export function screenOf({ route }: StoredState): Screen {
  return route === 'login' || route === 'onboarding' ? 'library' : route
}

/** Closes the agent where it covers the screen. Beside the screen it stays. */
export function uncovered(state: State): Pick<StoredState, 'agentOpen'> {
  return { agentOpen: layoutOf(window.innerWidth, state).withRail }
}

/** A change to a screen that the user asks for. Each visit closes the dialogs that were open. */
export const inView =
  (change: Partial<StoredState>) =>
  (state: State): Partial<StoredState> => ({
    importsAside: true,
    ...change,
    visits: state.visits + 1,
    ...uncovered(state),
  })

/** The change that shows a meeting on the given tab. */
export function meetingScreen(id: string, meetingTab: MeetingTab): Partial<StoredState> {
  return { route: 'meeting', selectedMeetingId: id, meetingTab, ...NO_SEEK }
}

function firstTab(id: string, meeting: ListedMeeting | undefined): MeetingTab {
  if (id === DEMO_MEETING_ID) return 'audio'
  return meeting?.summaryGenerated ? 'summary' : 'transcript'
}

/** Which screen shows, and what it is asked to bring into view. */
export function createNavigation({ store }: Pick<ModuleDeps, 'store'>) {
  /** The user has clicked a notification, or a meeting in the tray. */
  function openFromOutside(id: string): void {
    if (typeof id !== 'string' || id === '') return
    store.set(inView(meetingScreen(id, 'transcript')))
  }

  const actions = {
    go: (route: Route) => store.set(inView({ route })),

    /** With a position, opens the transcript there. */
    openMeeting(id: string, seekSeconds: number | null = null): void {
      const tab = seekSeconds === null ? firstTab(id, findMeeting(store.get(), id)) : 'transcript'
      store.set(inView({ ...meetingScreen(id, tab), pendingSeekSeconds: seekSeconds }))
    },

    setMeetingTab(tab: MeetingTab): void {
      const state = store.get()
      const isDocument = findMeeting(state, state.selectedMeetingId)?.kind === 'note'
      store.set({ meetingTab: isDocument && tab === 'notes' ? 'transcript' : tab })
    },

    /** Plays the open meeting from a position. */
    seekMeetingAudio: (seconds: number) =>
      store.set({ meetingTab: 'audio', pendingSeekSeconds: seconds, pendingSeekPlay: true }),
    clearPendingSeek: () => store.set(NO_SEEK),

    /** Null shows all projects. */
    openProject: (name: string | null) =>
      store.set(inView({ route: 'library', projectFilter: name })),

    searchTag: (tag: string) => store.set(inView({ route: 'search', pendingTag: tag })),
    clearPendingTag: () => store.set({ pendingTag: null }),

    openInCalendar(id: string): void {
      const meeting = findMeeting(store.get(), id)
      const startMs = meeting ? meetingStartMs(meeting) : null
      if (startMs === null) return
      const dateIso = new Date(startMs).toISOString()
      store.set(inView({ route: 'calendar', calendarNav: { dateIso, highlightMeetingId: id } }))
    },
    clearCalendarNav: () => store.set({ calendarNav: null }),

    setShowMyRecordings(showMyRecordings: boolean): void {
      storeShowMyRecordings(showMyRecordings)
      store.set({ showMyRecordings })
    },
  }

  return { actions, start: () => teardownOf(window.keloCapture?.onOpenMeeting(openFromOutside)) }
}
