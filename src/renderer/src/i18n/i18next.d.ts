/*
 * Checks translation keys against the Russian catalog by extending i18next's own option types.
 */
import 'i18next'
import type { catalogs } from '../../../locales/index.ts'

declare module 'i18next' {
  interface CustomTypeOptions {
    resources: typeof catalogs.ru
    defaultNS: 'validation'
    returnEmptyString: true
    strictKeyChecks: true
  }
}
