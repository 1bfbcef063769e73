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
  /** One of the best meetings of the day, the tag or the person that the question names. */
  fitsHints?: boolean
}

export interface SearchFragment {
  tc: string
  speakerName: string
  text: string
  /** How many of the question's words it holds, or the meeting's title, names aside. */
  matches?: number
}
