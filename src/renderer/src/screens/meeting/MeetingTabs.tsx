/*
 * Draws the tab bar and the panel below it, and keeps the open tab one that the item really has.
 * The choice lives in the application state, not here, so it carries over from one item to the
 * next. useActiveTab reads and corrects it, its result is passed to both components, and clicks
 * and keys write it back through setMeetingTab.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { type KeyboardEvent, type ReactNode, useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { isDocument } from '../../lib/meetings/meetingFacts.ts'
import type { MeetingTab } from '../../state/appState.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'

const SUMMARY = { tab: 'summary', label: 'tabSummary', coach: 'tab-summary' } as const
const TEXT = { tab: 'transcript', label: 'tabNote', coach: 'tab-transcript' } as const
/**
 * A document has no notes or audio tab, and its text tab keeps the tabNote label that a meeting
 * overrides below.
 */
const DOCUMENT_TABS = [SUMMARY, TEXT] as const
const MEETING_TABS = [
  SUMMARY,
  { ...TEXT, label: 'tabTranscript' },
  { tab: 'notes', label: 'notes:tab', coach: undefined },
  { tab: 'audio', label: 'tabAudio', coach: undefined },
] as const

const PANEL_ID = 'meeting-panel'
const tabId = (tab: MeetingTab) => `meeting-tab-${tab}`
const tabsOf = (meeting: ListedMeeting) => (isDocument(meeting) ? DOCUMENT_TABS : MEETING_TABS)

/** The application's one meeting tab, corrected when it is left over from an item that had it. */
export function useActiveTab(meeting: ListedMeeting): MeetingTab {
  const { setMeetingTab } = useAppActions()
  const chosen = useAppState((s) => s.meetingTab)
  // With 'audio' left over from a meeting, a document finds no such tab: this render already gets
  // 'transcript', and the effect then stores it, because state must not be set while rendering.
  const exists = tabsOf(meeting).some(({ tab }) => tab === chosen)
  useEffect(() => {
    if (!exists) setMeetingTab('transcript')
  }, [exists, setMeetingTab])
  return exists ? chosen : 'transcript'
}

export function MeetingTabs({ meeting, active }: { meeting: ListedMeeting; active: MeetingTab }) {
  const { t } = useTranslation(['meetingDetail', 'notes'])
  const { setMeetingTab } = useAppActions()
  const tabs = tabsOf(meeting)

  function moveByKey(event: KeyboardEvent) {
    const at = tabs.findIndex(({ tab }) => tab === active)
    // The right arrow wraps by remainder: from the last of four tabs, (3 + 1) % 4 is 0. The left
    // arrow from the first gives -1, which at() reads as the last. Another key gives undefined and
    // keeps its default action.
    const index = { ArrowRight: (at + 1) % tabs.length, ArrowLeft: at - 1, Home: 0, End: -1 }[
      event.key
    ]
    const next = index === undefined ? undefined : tabs.at(index)
    if (!next) return
    // The same keys would scroll the screen.
    event.preventDefault()
    // Focus moves by hand, since only the active tab has tabIndex 0. A button with -1 still
    // accepts focus from script.
    document.getElementById(tabId(next.tab))?.focus()
    setMeetingTab(next.tab)
  }

  return (
    <div className="meeting-tabs">
      <div role="tablist" className="tabs" onKeyDown={moveByKey}>
        {tabs.map(({ tab, label, coach }) => (
          <button
            key={tab}
            id={tabId(tab)}
            type="button"
            role="tab"
            tabIndex={tab === active ? 0 : -1}
            aria-selected={tab === active}
            aria-controls={PANEL_ID}
            data-coach={coach}
            onClick={() => setMeetingTab(tab)}
          >
            {t(label)}
          </button>
        ))}
      </div>
    </div>
  )
}

export function TabPanel({ tab, children }: { tab: MeetingTab; children: ReactNode }) {
  return (
    <div id={PANEL_ID} role="tabpanel" className="meeting-panel" aria-labelledby={tabId(tab)}>
      {children}
    </div>
  )
}
