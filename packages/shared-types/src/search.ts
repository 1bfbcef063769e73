import type { MeetingKind } from './meeting.ts'

export interface SearchHit {
  meetingId: string
  title: string
  project: string
  date: string
  /** Higher is better. The scale belongs to the search that made the hit. */
  score: number
  /** At most three matching passages. */
  fragments: SearchFragment[]
  kind?: MeetingKind
}

export interface SearchFragment {
  tc: string
  speakerName: string
  text: string
  /** How much of the question it fits. The passage that fits most is named as the source. */
  fit?: number
}
