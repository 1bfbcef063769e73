import type { Meeting } from '@kelo/shared-types'
import { type RefObject, useEffect, useState } from 'react'
import { prefersReducedMotion } from '../../../lib/browser/reducedMotion.ts'
import { findNearestSegmentId } from '../../../lib/meetings/nearestSegment.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'

const SEEK_HIGHLIGHT_FADE_MS = 1800

interface TranscriptSeekOptions {
  meeting: Meeting
  page: RefObject<HTMLElement | null>
  /** False while a pending seek is the audio player's. */
  active: boolean
}

function findTurn(page: HTMLElement | null, segmentId: string | null) {
  const turns = page?.querySelectorAll<HTMLElement>('[data-segment-id]') ?? []
  return [...turns].find((turn) => turn.dataset.segmentId === segmentId)
}

function isOnScreen(turn: HTMLElement): boolean {
  const { top, bottom } = turn.getBoundingClientRect()
  return bottom >= 0 && top <= window.innerHeight
}

/** Takes a pending seek to its turn of the transcript. Without a turn on screen it is dropped. */
export function useTranscriptSeek({ meeting, page, active }: TranscriptSeekOptions) {
  const { clearPendingSeek } = useAppActions()
  const seconds = useAppState((s) => (active ? s.pendingSeekSeconds : null))
  const [found, setFound] = useState<{ turn: HTMLElement | undefined }>()

  useEffect(() => {
    if (seconds === null) return
    setFound({ turn: findTurn(page.current, findNearestSegmentId(meeting.segments, seconds)) })
    clearPendingSeek()
  }, [seconds, meeting, page, clearPendingSeek])

  useEffect(() => {
    const turn = found?.turn
    const scroller = page.current
    if (!turn || !scroller) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const fade = () => turn.classList.remove('seek-target')
    const startFading = () => {
      timer = setTimeout(fade, SEEK_HIGHLIGHT_FADE_MS)
    }

    turn.classList.add('seek-target')
    turn.scrollIntoView({
      block: 'center',
      behavior: prefersReducedMotion() ? 'instant' : 'smooth',
    })
    // The way to a distant turn takes a while, and the highlight is there to be seen on arrival.
    if (isOnScreen(turn)) startFading()
    else scroller.addEventListener('scrollend', startFading, { once: true })
    return () => {
      scroller.removeEventListener('scrollend', startFading)
      clearTimeout(timer)
      fade()
    }
  }, [found, page])
}
