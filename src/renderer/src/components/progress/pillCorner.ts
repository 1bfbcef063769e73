import { useState } from 'react'
import { readStored, writeStored } from '../../lib/browser/storage.ts'

const CORNERS = ['br', 'bl', 'tr', 'tl'] as const
type PillCorner = (typeof CORNERS)[number]

const STORAGE_KEY = 'kelo.pillCorner'

function storedCorner(): PillCorner {
  const stored = readStored(STORAGE_KEY)
  // By default a card keeps clear of the agent's toggle at the top right.
  return CORNERS.find((corner) => corner === stored) ?? 'br'
}

/** The corner where the user last put any card, as of the moment this one came on screen. */
export function usePillCorner() {
  const [corner, moveTo] = useState(storedCorner)
  function setCorner(next: PillCorner) {
    writeStored(STORAGE_KEY, next)
    moveTo(next)
  }
  return [corner, setCorner] as const
}

export function nearestCorner(
  centerX: number,
  centerY: number,
  windowW: number,
  windowH: number,
): PillCorner {
  return `${centerY > windowH / 2 ? 'b' : 't'}${centerX > windowW / 2 ? 'r' : 'l'}`
}
