import type { CoachKey } from './sequences.ts'

export type CoachOrigin = 'user' | 'narration'

/** The running guided sequence. */
export interface CoachValues {
  /** Its current step. */
  coach: CoachKey | null
  coachOrigin: CoachOrigin | null
  /** The user has done a step of it. */
  coachEngaged: boolean
  /** The step at which it began. */
  coachFirst: CoachKey | null
  /** The step is out of sight, and its sequence still armed. */
  coachHidden: boolean
}

export const NO_SEQUENCE: CoachValues = {
  coach: null,
  coachOrigin: null,
  coachEngaged: false,
  coachFirst: null,
  coachHidden: false,
}

/** The checklist's flags, kept in the settings under the same names. */
export interface FirstStepsFlags {
  agentAsked: boolean
  demoSeeded: boolean
  demoOpened: boolean
  checklistClosed: boolean
  recordMarked: boolean
  firstStepsAutoShown: boolean
}
