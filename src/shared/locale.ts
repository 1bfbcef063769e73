export type Locale = 'ru' | 'en'

export function isLocale(value: unknown): value is Locale {
  return value === 'ru' || value === 'en'
}

/** Anything that is not exactly English is Russian. */
export function toLocale(value: unknown): Locale {
  return value === 'en' ? 'en' : 'ru'
}
