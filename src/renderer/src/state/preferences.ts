/*
 * Reads and writes the user's preferences as strings in browser storage, one key each. Every read
 * goes to storage anew and supplies the default when nothing usable is stored.
 */
import { THEME_MODES, type ThemeMode } from '@kelo/shared-types'
import { DEFAULT_PROJECT_NAME } from '../../../shared/meetings/projects.ts'
import { readStored, writeStored } from '../lib/browser/storage.ts'

// The theme boot script reads this key too, by the same rule.
const THEME_KEY = 'kelo.theme'
const DEFAULT_PROJECT_KEY = 'kelo.defaultProject'
const SHOW_MY_RECORDINGS_KEY = 'kelo.calendar.showMyRecordings'
const TRANSCRIBE_ON_STOP_KEY = 'kelo.transcribeOnStop'
const IMPORT_EXPLAINER_SEEN_KEY = 'kelo.importExplainerSeen'

export const readStoredTheme = (): ThemeMode =>
  THEME_MODES.find((mode) => mode === readStored(THEME_KEY)) ?? 'dark'
export const storeTheme = (mode: ThemeMode) => writeStored(THEME_KEY, mode)

/**
 * Normalized on reading, so that a name stored in decomposed form still equals the composed names
 * that projects are given.
 */
export const readStoredDefaultProject = () =>
  (readStored(DEFAULT_PROJECT_KEY) ?? DEFAULT_PROJECT_NAME).normalize()
export const storeDefaultProject = (name: string) => writeStored(DEFAULT_PROJECT_KEY, name)

export const readShowMyRecordings = () => (readStored(SHOW_MY_RECORDINGS_KEY) ?? 'true') === 'true'
export const storeShowMyRecordings = (on: boolean) =>
  writeStored(SHOW_MY_RECORDINGS_KEY, String(on))

/**
 * On unless 'false' is stored. The two switches agree when nothing is stored, but an unexpected
 * value such as 'yes' reads as on here and as off in `readShowMyRecordings`.
 */
export const readStoredTranscribeOnStop = () => readStored(TRANSCRIBE_ON_STOP_KEY) !== 'false'
export const storeTranscribeOnStop = (on: boolean) =>
  writeStored(TRANSCRIBE_ON_STOP_KEY, String(on))

export const readImportExplainerSeen = () => Boolean(readStored(IMPORT_EXPLAINER_SEEN_KEY))
export const storeImportExplainerSeen = () => writeStored(IMPORT_EXPLAINER_SEEN_KEY, '1')
