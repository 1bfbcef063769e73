import type { NoteType } from '@kelo/shared-types'
import { i18n } from '../../i18n/i18n.ts'

/** As it stands in front of an exported note. */
export function noteTypeWord(type: NoteType): string {
  return i18n.t(`notes:type.${type}`).toLocaleLowerCase(i18n.language)
}
