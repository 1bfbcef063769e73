import { type Meeting, type Speaker, usedSpeakers } from '@kelo/shared-types'
import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import { DEFAULT_SPEAKER_NAME } from '../../../shared/meetings/nextSpeaker.ts'
import {
  attributeSpeakerNames,
  describeAttribution,
  normalizeSpeakerName,
} from './speakerNameAttribution.ts'

type SpeakerNameOp =
  | { kind: 'rename'; speakerId: string; name: string }
  | { kind: 'merge'; fromId: string; intoId: string }

type NamedSpeaker = Pick<Speaker, 'id' | 'name'>

const isDefaultName = (name: string) => DEFAULT_SPEAKER_NAME.test(name)

/**
 * Gives speakers the names in `assigned`, which is keyed by their ids. A name that the user gave is
 * never replaced, and speakers who would end up with one name are one person.
 */
export function planSpeakerNameOps(
  speakers: readonly NamedSpeaker[],
  assigned: ReadonlyMap<string, string>,
): SpeakerNameOp[] {
  const newNameOf = ({ id, name }: NamedSpeaker) => {
    const offered = assigned.get(id)?.trim()
    return isDefaultName(name) && offered && !isDefaultName(offered) ? offered : undefined
  }
  const bearers = speakers.filter((speaker) => newNameOf(speaker) === undefined)
  const ops: SpeakerNameOp[] = []

  for (const speaker of speakers) {
    const name = newNameOf(speaker)
    if (name === undefined) continue
    const key = normalizeSpeakerName(name)
    const namesake = bearers.find((bearer) => normalizeSpeakerName(bearer.name) === key)
    if (namesake) {
      ops.push({ kind: 'merge', fromId: speaker.id, intoId: namesake.id })
    } else {
      ops.push({ kind: 'rename', speakerId: speaker.id, name })
      bearers.push({ id: speaker.id, name })
    }
  }
  return ops
}

/** Gives `names` to those speakers of the meeting whom its transcript shows to bear them. */
export function nameSpeakers(
  store: Pick<RealMeetingStore, 'renameSpeaker' | 'mergeSpeakers'>,
  meeting: Meeting,
  names: string[],
): Meeting {
  const speakers = usedSpeakers(meeting)
  const attribution = attributeSpeakerNames(meeting.segments, names)
  const ops = planSpeakerNameOps(speakers, attribution.assigned)

  const unnamed = speakers.filter(({ name }) => isDefaultName(name))
  console.info(
    `Kelo: summary speaker names — ${speakers.length} speakers (${unnamed.length} default), ` +
      `${describeAttribution(attribution, names.length)}, applying ${ops.length}`,
  )

  let named = meeting
  for (const op of ops) {
    named =
      op.kind === 'rename'
        ? store.renameSpeaker(meeting.id, op.speakerId, op.name)
        : store.mergeSpeakers(meeting.id, op.fromId, op.intoId)
  }
  return named
}
