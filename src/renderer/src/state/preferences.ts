import { THEME_MODES, type ThemeMode } from '@kelo/shared-types'
import { DEFAULT_PROJECT_NAME } from '../../../shared/meetings/projects.ts'
import { readStored, writeStored } from '../lib/browser/storage.ts'

// The theme boot script reads this key too, by the same rule.
const THEME = 'kelo.theme'
const DEFAULT_PROJECT = 'kelo.defaultProject'
const SHOW_MY_RECORDINGS = 'kelo.calendar.showMyRecordings'
const TRANSCRIBE_ON_STOP = 'kelo.transcribeOnStop'
const IMPORT_EXPLAINER_SEEN = 'kelo.importExplainerSeen'

export const readStoredTheme = (): ThemeMode =>
  THEME_MODES.find((mode) => mode === readStored(THEME)) ?? 'dark'
export const storeTheme = (mode: ThemeMode) => writeStored(THEME, mode)

export const readStoredDefaultProject = () => readStored(DEFAULT_PROJECT) ?? DEFAULT_PROJECT_NAME
export const storeDefaultProject = (name: string) => writeStored(DEFAULT_PROJECT, name)

export const readShowMyRecordings = () => (readStored(SHOW_MY_RECORDINGS) ?? 'true') === 'true'
export const storeShowMyRecordings = (on: boolean) => writeStored(SHOW_MY_RECORDINGS, String(on))

export const readStoredTranscribeOnStop = () => readStored(TRANSCRIBE_ON_STOP) !== 'false'
export const storeTranscribeOnStop = (on: boolean) => writeStored(TRANSCRIBE_ON_STOP, String(on))

export const readImportExplainerSeen = () => Boolean(readStored(IMPORT_EXPLAINER_SEEN))
export const storeImportExplainerSeen = () => writeStored(IMPORT_EXPLAINER_SEEN, '1')
