/*
 * Shows the screen of the current route and closes it to pointer, keyboard and screen readers
 * while the compact agent covers it. The screen comes from the app state, the open dialogs from
 * the modal stack.
 */
import { classNames } from '@kelo/ui'
import { memo, type ReactNode, useSyncExternalStore } from 'react'
import { openModals, subscribeModals } from '../components/overlay/modalStack.ts'
import { Calendar } from '../screens/calendar/Calendar.tsx'
import { Library } from '../screens/library/Library.tsx'
import { MeetingDetail } from '../screens/meeting/MeetingDetail.tsx'
import { Recording } from '../screens/recording/Recording.tsx'
import { Search } from '../screens/search/Search.tsx'
import type { State } from '../state/appStore.ts'
import { useAppState } from '../state/useApp.ts'
import { type Screen, screenOf } from '../state/window/navigation.ts'

/**
 * Created once, so a redraw of the view passes React the same elements. The calendar is left out
 * because it needs a prop.
 */
const SCREENS: Record<Exclude<Screen, 'calendar'>, ReactNode> = {
  library: <Library />,
  recording: <Recording />,
  search: <Search />,
  meeting: <MeetingDetail />,
}

/** Notes are typed in a narrow window beside the call, so they shrink with it. */
function showsNotes({ route, meetingTab }: State): boolean {
  return route === 'recording' || (route === 'meeting' && meetingTab === 'notes')
}

/**
 * Returns a plain boolean, so the view redraws only when the answer changes and not with every
 * modal.
 */
const hasDialog = () => openModals().some((dialog) => dialog.closest('.main-viewport'))

interface MainViewProps {
  /** The compact agent lies over it, but not over its dialogs. */
  covered: boolean
  onAddCalendar: () => void
}

export const MainView = memo(function MainView({ covered, onAddCalendar }: MainViewProps) {
  const screen = useAppState(screenOf)
  const compactNotes = useAppState(showsNotes)
  // A dialog inside the viewport would become inert with it, so an open one keeps the view active
  // even when covered.
  const hidden = !useSyncExternalStore(subscribeModals, hasDialog) && covered

  return (
    <div
      className={classNames('main-viewport', compactNotes && 'notes-viewport')}
      aria-hidden={hidden}
      inert={hidden}
    >
      <main key={screen} className="main" data-screen={screen}>
        {screen === 'calendar' ? <Calendar onAddCalendar={onAddCalendar} /> : SCREENS[screen]}
      </main>
    </div>
  )
})
