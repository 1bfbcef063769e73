import fs from 'node:fs'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { SHARE_MAIL_CLIENTS, THEME_MODES } from '@kelo/shared-types'
import { z } from 'zod'
import { errorCode, errorMessage } from '../../shared/errors.ts'
import { jsonParse } from '../../shared/json.ts'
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
  /** Fails only until the file has been read once: what it holds is unknown then, not absent. */
  read(): PersistedSettings
  patch(update: PersistedSettings): void
}

const READ_ATTEMPTS = 10
const READ_RETRY_DELAY_MS = 200

export class SettingsUnreadableError extends Error {
  readonly file: string

  constructor(file: string, cause: unknown) {
    super(`cannot read the settings: ${errorMessage(cause)}`, { cause })
    this.file = file
  }
}

/** Gives a program that holds the file, such as a virus scanner, a moment to let go of it. */
export async function untilReadable({ read }: Pick<Settings, 'read'>): Promise<void> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      read()
      return
    } catch (error) {
      if (attempt === READ_ATTEMPTS) throw error
      await delay(READ_RETRY_DELAY_MS)
    }
  }
}

/** Where the user keeps the recordings. */
export function meetingsDirOf(settings: Pick<Settings, 'read'>, userDataDir: string): string {
  return settings.read().storageDir ?? path.join(userDataDir, 'meetings')
}

/**
 * Stands for a file that holds no JSON object. It was not the first start that left it, and nothing
 * in it says that anything may be sent.
 */
const DAMAGED: PersistedSettings = { analyticsEnabled: false, demoDecided: true }

/** Undefined for a damaged file. A missing one means the defaults. */
function readStored(file: string): PersistedSettings | undefined {
  try {
    const stored = settingsSchema.safeParse(jsonParse(fs.readFileSync(file, 'utf8')))
    return stored.success ? keepEntries(stored.data, (value) => value !== undefined) : undefined
  } catch (error) {
    if (errorCode(error) !== 'ENOENT') throw new SettingsUnreadableError(file, error)
    return {}
  }
}

export function createSettings(userDataDir: string): Settings {
  const settingsPath = path.join(userDataDir, 'settings.json')
  /** As last read. Nobody else writes the file, so it still holds while that cannot be read. */
  let known: PersistedSettings | undefined
  let isDamaged = false

  function load(): PersistedSettings {
    const stored = readStored(settingsPath)
    isDamaged = !stored
    known = stored ?? DAMAGED
    return known
  }

  return {
    read() {
      try {
        return load()
      } catch (error) {
        if (known) return known
        throw error
      }
    },
    patch(update) {
      const stored = load()
      // It may be all that still tells where the user's recordings are.
      if (isDamaged) fs.copyFileSync(settingsPath, `${settingsPath}.damaged`)
      const changed = { ...stored, ...update }
      writeFileAtomicSync(settingsPath, JSON.stringify(changed, null, 2), { flush: true })
      known = changed
    },
  }
}
