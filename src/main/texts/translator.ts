import en from '../../locales/en/main.json' with { type: 'json' }
import ru from '../../locales/ru/main.json' with { type: 'json' }
import { createListeners, type Subscribe } from '../../shared/listeners.ts'
import type { Locale } from '../../shared/locale.ts'

export type TextKey = keyof typeof ru
type TextValues = Record<string, string | number>

const CATALOGS: Record<Locale, Record<TextKey, string>> = { ru, en }
const PLACEHOLDER = /\{\{(\w+)\}\}/g

/** Fills the placeholders in one pass, so that braces inside a value stay as they were typed. */
export function translate(locale: Locale, key: TextKey, values: TextValues = {}): string {
  return CATALOGS[locale][key].replace(PLACEHOLDER, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : placeholder,
  )
}

/** The main process's own texts, in the language that the page reported last. */
export interface Translator {
  getLocale(): Locale
  setLocale(locale: Locale): void
  onLocaleChanged: Subscribe
  t(key: TextKey, values?: TextValues): string
}

export function createTranslator(): Translator {
  const changed = createListeners()
  let current: Locale = 'ru'

  return {
    getLocale: () => current,
    setLocale(locale) {
      if (locale === current) return
      current = locale
      changed.emit()
    },
    onLocaleChanged: changed.add,
    t: (key, values) => translate(current, key, values),
  }
}
