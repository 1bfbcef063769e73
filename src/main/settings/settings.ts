import fs from 'node:fs'
import path from 'node:path'
import { SHARE_MAIL_CLIENTS, THEME_MODES } from '@kelo/shared-types'
import { z } from 'zod'
import { errorCode } from '../../shared/errors.ts'
import { writeFileAtomicSync } from '../util/atomicFile.ts'

/** A value of the wrong type is dropped, so that it never costs the other settings. */
const lenient = <T extends z.ZodType>(schema: T) => schema.optional().catch(undefined)
const flag = lenient(z.boolean())

function keepEntries<Kept>(record: object, keep: (value: unknown) => value is Kept) {
  const kept: Record<string, Kept> = {}
  for (const [key, value] of Object.entries(record)) if (keep(value)) kept[key] = value
  return kept
}

const settingsSchema = z.object({
  storageDir: lenient(z.string()),
  onboardingDone: flag,
  analyticsEnabled: flag,
  installId: lenient(z.guid()),
  /** An account's e-mail address, to the time of its consent. */
  cloudConsentByAccount: lenient(
    z
      .record(z.string(), z.unknown())
      .transform((consents) => keepEntries(consents, (time) => typeof time === 'string')),
  ),
  authSkipped: flag,
  trayHideNoticeShown: flag,
  uiTheme: lenient(z.enum(THEME_MODES)),
  demoDecided: flag,
  demoSeeded: flag,
  demoOpened: flag,
  agentAsked: flag,
  checklistClosed: flag,
  recordMarked: flag,
  calendarMarked: flag,
  firstStepsAutoShown: flag,
  shareMailClient: lenient(z.enum(SHARE_MAIL_CLIENTS)),
})

export type PersistedSettings = z.output<typeof settingsSchema>

/** `settings.json`. Both calls are synchronous, so nothing comes between a read and its write. */
export interface Settings {
  /** Never fails: what cannot be read counts as absent. */
  read(): PersistedSettings
  patch(update: PersistedSettings): void
}

/** Where the user keeps the recordings. */
export function meetingsDirOf(settings: Pick<Settings, 'read'>, userDataDir: string): string {
  return settings.read().storageDir ?? path.join(userDataDir, 'meetings')
}

function parseSettings(text: string): PersistedSettings {
  try {
    return keepEntries(settingsSchema.parse(JSON.parse(text)), (value) => value !== undefined)
  } catch {
    // Not a JSON object, so there is nothing in it to keep.
    return {}
  }
}

export function createSettings(userDataDir: string): Settings {
  const settingsPath = path.join(userDataDir, 'settings.json')

  function load(): PersistedSettings {
    try {
      return parseSettings(fs.readFileSync(settingsPath, 'utf8'))
    } catch (error) {
      if (errorCode(error) === 'ENOENT') return {}
      throw error
    }
  }

  return {
    read() {
      try {
        return load()
      } catch {
        // Defaults will do for a reader; only `patch` must not build on them.
        return {}
      }
    },
    patch(update) {
      writeFileAtomicSync(settingsPath, JSON.stringify({ ...load(), ...update }, null, 2))
    },
  }
}
