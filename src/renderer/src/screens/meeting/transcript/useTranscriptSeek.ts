import type { Meeting } from '@kelo/shared-types'
import { type RefObject, useEffect, useState } from 'react'
import { prefersReducedMotion } from '../../../lib/browser/reducedMotion.ts'
import { findNearestSegmentId } from '../../../lib/meetings/nearestSegment.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'

const SEEK_HIGHLIGHT_FADE_MS = 1800

export interface Seek {
  meetingId: string
  seconds: number
}

interface TranscriptSeekOptions {
  meeting: Meeting
  page: RefObject<HTMLElement | null>
  lastSeek: RefObject<Seek | null>
  /** False while a pending seek is the audio player's. */
  active: boolean
}

function findTurn(page: HTMLElement | null, segmentId: string | null) {
  const turns = page?.querySelectorAll<HTMLElement>('[data-segment-id]') ?? []
  return [...turns].find((turn) => turn.dataset.segmentId === segmentId)
}

/** Takes a pending seek to its turn of the transcript. Without a turn on screen it is dropped. */
export function useTranscriptSeek({ meeting, page, lastSeek, active }: TranscriptSeekOptions) {
  const { clearPendingSeek } = useAppActions()
  const seconds = useAppState((s) => (active ? s.pendingSeekSeconds : null))
  const [found, setFound] = useState<{ turn: HTMLElement | undefined }>()

  useEffect(() => {
    if (seconds === null) return
    if (lastSeek.current?.meetingId !== meeting.id || lastSeek.current.seconds !== seconds) {
      lastSeek.current = { meetingId: meeting.id, seconds }
      setFound({ turn: findTurn(page.current, findNearestSegmentId(meeting.segments, seconds)) })
    }
    clearPendingSeek()
  }, [seconds, meeting, page, lastSeek, clearPendingSeek])

  useEffect(() => {
    const turn = found?.turn
    if (!turn) return
    turn.scrollIntoView({
      block: 'center',
      behavior: prefersReducedMotion() ? 'instant' : 'smooth',
    })
    turn.classList.add('seek-target')
    const fade = () => turn.classList.remove('seek-target')
    const timer = setTimeout(fade, SEEK_HIGHLIGHT_FADE_MS)
    return () => {
      clearTimeout(timer)
      fade()
    }
  }, [found])
}
