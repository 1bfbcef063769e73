import type { ListedMeeting } from '@kelo/shared-types'
import { type RefObject, useEffect, useEffectEvent, useState } from 'react'
import { formatTranscriptWithSpeakers } from '../../../../../shared/meetings/transcriptText.ts'
import { prefersReducedMotion } from '../../../lib/browser/reducedMotion.ts'
import { findNearestSegmentId } from '../../../lib/meetings/nearestSegment.ts'
import { say } from '../../../lib/speech.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'

const SEEK_HIGHLIGHT_FADE_MS = 1800

interface TranscriptSeekOptions {
  meeting: ListedMeeting
  page: RefObject<HTMLElement | null>
  speakerName: (speakerId: string) => string
  /** False while a pending seek is the audio player's, or has to wait for the transcript. */
  active: boolean
}

function findTurn(page: HTMLElement | null, segmentId: string) {
  const turns = page?.querySelectorAll<HTMLElement>('[data-segment-id]') ?? []
  return [...turns].find((turn) => turn.dataset.segmentId === segmentId)
}

function isOnScreen(turn: HTMLElement): boolean {
  const { top, bottom } = turn.getBoundingClientRect()
  return bottom >= 0 && top <= window.innerHeight
}

/** Takes a pending seek to its turn of the transcript. Without a turn on screen it is dropped. */
export function useTranscriptSeek(options: TranscriptSeekOptions) {
  const { page, speakerName, active } = options
  const { segments = [] } = options.meeting
  const { clearPendingSeek } = useAppActions()
  const seconds = useAppState((s) => (active ? s.pendingSeekSeconds : null))
  const [found, setFound] = useState<{ turn: HTMLElement | undefined }>()

  const seek = useEffectEvent((target: number) => {
    const segmentId = findNearestSegmentId(segments, target)
    const segment = segments.find(({ id }) => id === segmentId)
    const turn = segment && findTurn(page.current, segment.id)
    setFound({ turn })
    // The focus stays where the citation is.
    say(turn && formatTranscriptWithSpeakers([segment], speakerName))
    clearPendingSeek()
  })
  useEffect(() => {
    if (seconds !== null) seek(seconds)
  }, [seconds])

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
