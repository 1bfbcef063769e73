import type { Route } from '../appState.ts'
import type { State } from '../appStore.ts'
import { findMeeting } from '../meetings/meetingList.ts'

const RETURNABLE_ROUTES: readonly Route[] = ['library', 'meeting', 'search', 'calendar']

/** The screen to come back to after a recording that is started on `route`, if there is one. */
export function originOf(route: Route): Route | null {
  return RETURNABLE_ROUTES.includes(route) ? route : null
}

export function resolveOriginRoute(state: State, origin: Route | null): Route {
  const isGone = origin === 'meeting' && !findMeeting(state, state.selectedMeetingId)
  return origin === null || isGone ? 'library' : origin
}
