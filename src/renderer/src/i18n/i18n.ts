import { createInstance, type Namespace, type ParseKeys } from 'i18next'
import { initReactI18next } from 'react-i18next'
import { catalogs } from '../../../locales/index.ts'
import { type Locale, toLocale } from '../../../shared/locale.ts'

type CatalogName = keyof typeof catalogs.ru

/** A key of the given namespace without its prefix, for tables that map states to texts. */
export type TextKeyOf<Name extends Namespace> = ParseKeys<Name>

/** Any key, with the prefix of its namespace. */
export type TextKey = { [Name in CatalogName]: `${Name}:${TextKeyOf<Name>}` }[CatalogName]

/** The page's one catalog, which `useTranslation` reads too. `startLanguage` picks its language. */
export const i18n = createInstance()

void i18n.use(initReactI18next).init({
  resources: catalogs,
  ns: Object.keys(catalogs.ru),
  defaultNS: 'validation',
  lng: 'ru',
  fallbackLng: 'ru',
  initAsync: false,
  returnEmptyString: true,
  // React escapes what it draws.
  interpolation: { escapeValue: false },
})

export function currentLocale(): Locale {
  return toLocale(i18n.language)
}

/** The tag to hand to `Intl` for dates and numbers in the given interface language. */
export function formatLocale(language: string = i18n.language): 'en-US' | 'ru-RU' {
  return language === 'en' ? 'en-US' : 'ru-RU'
}
