/*
 * Checks the starting language, the switch and the filling of placeholders against the real
 * catalogs.
 */
import { expect, test } from 'vitest'
import { createTranslator, translate } from './translator.ts'

test('speaks Russian until another language is reported', () => {
  const { t, getLocale, setLocale } = createTranslator()
  expect([getLocale(), t('saveAudioTitle')]).toEqual(['ru', 'Сохранить аудио встречи'])

  setLocale('en')
  expect([getLocale(), t('saveAudioTitle')]).toEqual(['en', 'Save meeting audio'])
})

// The second title holds a placeholder and `$&`; both must come out literally, neither filled from
// `date` nor expanded as a replacement pattern.
test.each([
  [{ title: 'Sync', date: 19 }, 'Meeting summary: “Sync” - 19'],
  [{ title: '{{date}} $&', date: 'today' }, 'Meeting summary: “{{date}} $&” - today'],
  [{ title: '' }, 'Meeting summary: “” - {{date}}'],
])('inserts %j as typed and leaves other placeholders alone', (values, text) => {
  expect(translate('en', 'shareSubject', values)).toBe(text)
})
