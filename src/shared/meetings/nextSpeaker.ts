import { type Meeting, type Speaker, usedSpeakers } from '@kelo/shared-types'
import { MAX_PARTICIPANTS } from '@kelo/validation'
import { PALETTE, paletteColor } from './palette.ts'

/** As Kelo calls a speaker until somebody says who it is. */
export const DEFAULT_SPEAKER_NAME = /^Спикер (\d+)$/

/** Hidden speakers leave their colours and places free, but their numbers are never given again. */
export function nextSpeaker(meeting: Meeting): Speaker {
  if (meeting.kind === 'note') throw new Error(`createSpeaker: meeting ${meeting.id} is a note`)
  const used = usedSpeakers(meeting)
  if (used.length >= MAX_PARTICIPANTS) {
    throw new Error(`createSpeaker: meeting ${meeting.id} already has ${MAX_PARTICIPANTS} speakers`)
  }
  const nextNumber = (field: 'id' | 'name', pattern: RegExp) => {
    const taken = meeting.speakers.map((speaker) => Number(pattern.exec(speaker[field])?.[1] ?? 0))
    return Math.max(0, ...taken) + 1
  }
  const freeColor = PALETTE.find((color) => used.every((speaker) => speaker.color !== color))
  return {
    id: `s${nextNumber('id', /^s(\d+)$/)}`,
    name: `Спикер ${nextNumber('name', DEFAULT_SPEAKER_NAME)}`,
    color: freeColor ?? paletteColor(used.length),
  }
}
