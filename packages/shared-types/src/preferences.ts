export const RESOLVED_THEMES = ['light', 'dark'] as const
export const THEME_MODES = [...RESOLVED_THEMES, 'system'] as const

/** The theme in force. */
export type ResolvedTheme = (typeof RESOLVED_THEMES)[number]
/** The user's choice, which may be to follow the operating system. */
export type ThemeMode = (typeof THEME_MODES)[number]

/** The mail clients that a share can open a draft in, and that Kelo remembers. */
export const SHARE_MAIL_CLIENTS = ['yamail', 'gmail', 'mailru', 'app'] as const
export type ShareMailClient = (typeof SHARE_MAIL_CLIENTS)[number]

/** The settings as the UI reads them, with every default filled in. */
export interface AppSettings {
  storageDir: string
  /** The index database. It never lies in the meetings folder. */
  archiveFile: string
  openAtLogin: boolean
  onboardingDone: boolean
  analyticsEnabled: boolean
  /** When the signed-in account agreed to cloud processing on this device. */
  cloudConsentAt: string | null
  authSkipped: boolean
  demoSeeded: boolean
  demoOpened: boolean
  agentAsked: boolean
  checklistClosed: boolean
  recordMarked: boolean
  calendarMarked: boolean
  firstStepsAutoShown: boolean
}
