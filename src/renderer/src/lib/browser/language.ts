import { isLocale, type Locale, toLocale } from '../../../../shared/locale.ts'
import { i18n } from '../../i18n/i18n.ts'
import { readStored, writeStored } from './storage.ts'

const STORAGE_KEY = 'kelo.locale'

interface LocaleBridge {
  systemLocale?: string | null | undefined
  setLocale(locale: Locale): Promise<unknown>
}

/** Remembers an explicit choice, which from now on wins over the system language. */
export function storeLocale(locale: Locale): void {
  writeStored(STORAGE_KEY, locale)
}

/**
 * Picks the language synchronously, so that the first frame is already in it, and from then on
 * keeps the document and the main process in step. The web demo has no bridge.
 */
export function startLanguage(bridge: LocaleBridge | undefined): void {
  i18n.on('languageChanged', (language) => {
    const locale = toLocale(language)
    document.documentElement.lang = locale
    document.title = i18n.t('common:brandName')
    // A lost report only leaves the native texts in the previous language.
    bridge?.setLocale(locale).catch(() => {})
  })

  void i18n.changeLanguage([readStored(STORAGE_KEY), bridge?.systemLocale].find(isLocale) ?? 'ru')
}
