import type { Locale } from '../../../shared/locale.ts'
import { translate } from '../../texts/translator.ts'
import { formatShareDate } from './when.ts'

/** In code points. */
const SUBJECT_MAX = 120

// Controls could start a new mail header, and a direction override makes a name read backwards.
const BLANKS = /[\s\p{Cc}\u202a-\u202e\u2066-\u2069]+/gu

/** A title, which may come from anybody's invitation, as one clean line. */
export function cleanTitle(title: string): string {
  return title.replace(BLANKS, ' ').trim()
}

export function firstCodePoints(text: string, count: number): string {
  return [...text].slice(0, count).join('')
}

/** Only the title is ever shortened, so the closing quote and the date always survive. */
export function buildSubject(title: string, startedAt: Date, locale: Locale): string {
  const date = formatShareDate(startedAt, locale)
  const clean = cleanTitle(title)
  if (!clean) return translate(locale, 'shareSubjectUntitled', { date })

  const subjectWith = (title: string) => translate(locale, 'shareSubject', { title, date })
  const room = SUBJECT_MAX - [...subjectWith('')].length
  const fits = [...clean].length <= room
  return subjectWith(fits ? clean : `${firstCodePoints(clean, room - 1).trimEnd()}…`)
}
