export type FirstStepKey = 'demo' | 'agent' | 'record'
export type LinkChainKey = 'templates' | 'search' | 'import' | 'calendar'

/** A step of a guided sequence, and the `data-coach` mark of the control that it points at. */
export type CoachKey =
  | FirstStepKey
  | LinkChainKey
  | 'demo-play'
  | 'agent-questions'
  | 'record-stop'
  | 'calendar-menu'
  | 'support'
  | 'support-more'
  | 'support-contacts'
  | 'templates-settings'
  | 'templates-tab'

export type CoachOrigin = 'user' | 'narration'

/** The running guided sequence. */
export interface CoachValues {
  coach: CoachKey | null
  coachOrigin: CoachOrigin | null
  /** The user has done a step of it. */
  coachEngaged: boolean
  /** The step at which it began. */
  coachFirst: CoachKey | null
  /** The step is out of sight, and its sequence still armed. */
  coachHidden: boolean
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
