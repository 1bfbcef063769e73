/*
 * Checks how the starting language is chosen and how a later change spreads. The i18n instance and
 * local storage are shared between the cases, so both are reset after each.
 */
import { act, render, screen } from '@testing-library/react'
import { useTranslation } from 'react-i18next'
import { afterEach, expect, test, vi } from 'vitest'
import { i18n } from '../../i18n/i18n.ts'
import { startLanguage, storeLocale } from './language.ts'

afterEach(() => {
  // `startLanguage` does not take its listener off, so earlier bridges would go on being called.
  // Without a handler, this drops every listener of the event.
  i18n.off('languageChanged')
  localStorage.clear()
})

function bridgeOn(systemLocale: string | undefined) {
  return { systemLocale, setLocale: vi.fn(async () => {}) }
}

function CancelButton() {
  const { t } = useTranslation('common')
  return <button type="button">{t('cancel')}</button>
}

test.each([
  ['en', 'ru', 'en'],
  ['ru', 'en', 'ru'],
  [null, 'en', 'en'],
  ['de', 'en', 'en'],
  [null, 'de', 'ru'],
  [null, undefined, 'ru'],
])('with %s stored on a system in %s, starts at once in %s', (stored, system, expected) => {
  if (stored) localStorage.setItem('kelo.locale', stored)
  const bridge = bridgeOn(system)

  startLanguage(bridge)

  // Nothing is awaited before this, since the language has to be in place when `startLanguage`
  // returns.
  expect([i18n.language, document.documentElement.lang]).toEqual([expected, expected])
  // The choice is reported even if it was in use already, as in the last row, which follows
  // another `ru`.
  expect(bridge.setLocale.mock.calls).toEqual([[expected]])
  // A language taken from the system is not written down, or it would later count as an explicit
  // choice.
  expect(localStorage.getItem('kelo.locale')).toBe(stored)
})

test('a change reaches mounted texts, the document, the main process and the next start', async () => {
  const bridge = bridgeOn('ru')
  startLanguage(bridge)
  render(<CancelButton />)
  expect(screen.getByRole('button').textContent).toBe('Отмена')

  storeLocale('en')
  await act(() => i18n.changeLanguage('en'))

  expect(screen.getByRole('button').textContent).toBe('Cancel')
  expect([document.documentElement.lang, document.title]).toEqual(['en', 'Kelo'])
  expect(bridge.setLocale.mock.calls).toEqual([['ru'], ['en']])
  expect(localStorage.getItem('kelo.locale')).toBe('en')
})

test('works with storage that throws and without a bridge', async () => {
  for (const method of ['getItem', 'setItem'] as const) {
    vi.spyOn(Storage.prototype, method).mockImplementation(() => {
      throw new DOMException('denied', 'SecurityError')
    })
  }

  // The failed read counts as nothing stored and no bridge names a system language, which leaves
  // `ru`.
  startLanguage(undefined)
  expect(i18n.language).toBe('ru')

  storeLocale('en')
  await i18n.changeLanguage('en')
  expect([i18n.t('common:cancel'), document.documentElement.lang]).toEqual(['Cancel', 'en'])
})
