/*
 * Lays out one meeting: header, tab bar, the panel of the active tab, and the overlays that lie
 * outside it. The audio status, the transcript load and the cast are held here, above the tabs, so
 * that several parts read the same values and a tab switch does not drop them. The view also
 * remembers a scroll position for each tab and restores it when the tab changes. What has to
 * outlive this view comes in through memory.
 */
import { isWhole, type ListedMeeting, usedParticipantIds } from '@kelo/shared-types'
import type { TranscriptEditorHandle } from '@kelo/ui'
import { useLayoutEffect, useRef, useState } from 'react'
import { AnnouncementStripSlot } from '../../announcements/Announcements.tsx'
import { isDocument, isTranscribed } from '../../lib/meetings/meetingFacts.ts'
import type { MeetingTab } from '../../state/appState.ts'
import { AudioPlayer } from './audio/AudioPlayer.tsx'
import { isPlayable, useMeetingAudio } from './audio/useMeetingAudio.ts'
import { MeetingHeader } from './header/MeetingHeader.tsx'
import { MeetingTabs, TabPanel, useActiveTab } from './MeetingTabs.tsx'
import { MeetingNotesTab } from './notes/MeetingNotesTab.tsx'
import { GenerationOverlays } from './summary/GenerationOverlays.tsx'
import { SummaryTab } from './summary/SummaryTab.tsx'
import { SpeakerErrorCard } from './transcript/speakers/SpeakerErrorCard.tsx'
import { useCast } from './transcript/speakers/useCast.ts'
import { TranscriptTab } from './transcript/TranscriptTab.tsx'
import { useTranscriptLoad } from './transcript/useTranscriptLoad.ts'
import { useTranscriptSeek } from './transcript/useTranscriptSeek.ts'
import type { ScreenMemory } from './useScreenMemory.ts'

interface MeetingViewProps {
  meeting: ListedMeeting
  memory: ScreenMemory
}

/** One visit of one meeting. */
export function MeetingView({ meeting, memory }: MeetingViewProps) {
  const page = useRef<HTMLDivElement>(null)
  const transcriptEditor = useRef<TranscriptEditorHandle>(null)
  const tab = useActiveTab(meeting)
  // The transcript, notes and audio tabs share this one status, so a deletion marked in the player
  // reaches the others too.
  const audio = useMeetingAudio(meeting.id)
  const transcriptLoad = useTranscriptLoad(meeting)
  const cast = useCast(meeting)
  // Held above the tab, so that it lasts through a listen to the audio or a split that fails.
  const [splitCount, setSplitCount] = useState<number | null>(null)
  // Switched off on the audio tab, where the player takes the pending seek itself, and for a
  // meeting that is not whole.
  useTranscriptSeek({
    meeting,
    page,
    speakerName: cast.nameOf,
    active: tab !== 'audio' && isWhole(meeting),
  })

  // A tab opens where it was left, or else at its start with the tab bar where it was pressed.
  const places = useRef<Partial<Record<MeetingTab, number>>>({})
  // A layout effect runs before the browser paints, so the new tab is not seen at the old tab's
  // position first.
  useLayoutEffect(() => {
    const scroller = page.current
    if (!scroller) return
    // With a header 120 high, a page scrolled to 500 starts the new tab at 120, and one scrolled
    // to 50 stays at 50. A page without a header starts at 0.
    const start = Math.min(scroller.scrollTop, scroller.querySelector('header')?.offsetHeight ?? 0)
    // A remembered place counts only below that start: with a start of 120, a place of 300 wins,
    // while 40 or none gives 120.
    scroller.scrollTop = Math.max(start, places.current[tab] ?? 0)
  }, [tab])

  // The summary, transcript and notes are mounted only while their tab is open. The player of a
  // meeting stays mounted and is merely hidden, so a save or a deletion under way in it keeps its
  // state through a tab switch.
  return (
    <div
      ref={page}
      className="meeting screen-scroller"
      onScroll={({ currentTarget }) => {
        // Kept in a ref, so that scrolling does not render the screen again.
        places.current[tab] = currentTarget.scrollTop
      }}
    >
      <MeetingHeader
        meeting={meeting}
        participantCount={isWhole(meeting) ? cast.shown.length : usedParticipantIds(meeting).length}
        transcriptEditor={transcriptEditor}
      />
      <MeetingTabs meeting={meeting} active={tab} />
      <AnnouncementStripSlot />

      <TabPanel tab={tab}>
        {tab === 'summary' && <SummaryTab meeting={meeting} generation={memory.summary} />}
        {tab === 'transcript' && (
          <TranscriptTab
            meeting={meeting}
            transcriptLoad={transcriptLoad}
            cast={cast}
            editor={transcriptEditor}
            audioGone={audio.status === 'missing'}
            plainText={memory.plainText}
            onPlainText={memory.setPlainText}
            splitCount={splitCount}
            onSplitCount={setSplitCount}
          />
        )}
        {tab === 'notes' && (
          <MeetingNotesTab meeting={meeting} audioAvailable={isPlayable(audio.status)} />
        )}
        {!isDocument(meeting) && (
          <div hidden={tab !== 'audio'}>
            <AudioPlayer
              meetingId={meeting.id}
              audio={audio}
              active={tab === 'audio'}
              canDeleteAudio={isTranscribed(meeting)}
            />
          </div>
        )}
      </TabPanel>

      <GenerationOverlays meeting={meeting} generation={memory.summary} />
      {cast.failure && <SpeakerErrorCard failure={cast.failure} onDismiss={cast.dismissFailure} />}
    </div>
  )
}
