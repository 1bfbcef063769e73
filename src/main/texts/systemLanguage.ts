import type { Locale } from '../../shared/locale.ts'

const NAME_RU = 'Кело'
const NAME_LATIN = 'Kelo'

/** The language of a first run, from the system's display languages, most preferred first. */
export function initialUiLocaleForLanguages(languages: readonly string[]): Locale {
  const subtag = languages[0]?.split('-')[0]
  return subtag?.toLowerCase() === 'ru' ? 'ru' : 'en'
}

/** The name follows the system, not the language chosen in Kelo, so the two may differ. */
export function displayNameForLanguages(languages: readonly string[]): string {
  return initialUiLocaleForLanguages(languages) === 'ru' ? NAME_RU : NAME_LATIN
}
