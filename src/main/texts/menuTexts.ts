/*
 * Gives the menu texts of a locale; the Russian catalog sets the required keys.
 */
import en from '../../locales/en/menu.json' with { type: 'json' }
import ru from '../../locales/ru/menu.json' with { type: 'json' }
import type { Locale } from '../../shared/locale.ts'

const CATALOGS: Record<Locale, typeof ru> = { ru, en }

export const menuTexts = (locale: Locale) => CATALOGS[locale]
