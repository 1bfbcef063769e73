/*
 * Offers the language and the theme as two rows. The language lives in i18n and is also stored for
 * later, while the theme is read from and set through the shared app state, so neither row keeps a
 * copy of its own.
 */
import { useTranslation } from 'react-i18next'
import { toLocale } from '../../../../../shared/locale.ts'
import { Select } from '../../../components/select/Select.tsx'
import { storeLocale } from '../../../lib/browser/language.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { Row } from '../Row.tsx'

/**
 * Each entry is both the option's value and its translation key, so a new language needs a label
 * under `account.language`.
 */
const LANGUAGES = ['ru', 'en'] as const
const THEMES = ['light', 'dark', 'system'] as const

export function LanguageRow() {
  const { t, i18n } = useTranslation('settings', { keyPrefix: 'account.language' })

  function choose(language: string) {
    // Stored first, so the choice is kept whether or not the language change, whose promise is
    // dropped, succeeds.
    storeLocale(toLocale(language))
    void i18n.changeLanguage(language)
  }

  return (
    <Row title={t('label')}>
      <Select
        className="chip"
        align="end"
        ariaLabel={t('label')}
        options={LANGUAGES.map((language) => ({ value: language, label: t(language) }))}
        value={toLocale(i18n.language)}
        onChange={choose}
      />
    </Row>
  )
}

export function ThemeRow() {
  const { t } = useTranslation('settings', { keyPrefix: 'account.theme' })
  const { setTheme } = useAppActions()
  const theme = useAppState((state) => state.theme)

  return (
    <Row title={t('label')}>
      <div className="segmented">
        {THEMES.map((mode) => (
          <button
            key={mode}
            type="button"
            aria-pressed={mode === theme}
            onClick={() => setTheme(mode)}
          >
            {t(mode)}
          </button>
        ))}
      </div>
    </Row>
  )
}
