/*
 * Checks the shared catalog in Russian and English: plural forms, fallbacks, inserted values and
 * the texts chosen for codes. The tests use the one instance that the page uses, so a language
 * change carries over unless it is undone. Tests that name no language expect Russian.
 */
import { afterEach, expect, test } from 'vitest'
import { i18n } from './i18n.ts'
import { textForCode } from './textForCode.ts'

// Without this, the test that switches to English would leave the later ones reading English
// texts.
afterEach(() => i18n.changeLanguage('ru'))

// Russian picks its form by the last digits, so 21 goes with 1 but 11 goes with 5.
test.each([
  [1, '1 участник', '1 participant'],
  [2, '2 участника', '2 participants'],
  [5, '5 участников', '5 participants'],
  [11, '11 участников', '11 participants'],
  [21, '21 участник', '21 participants'],
])('counts %i in both languages', (count, ru, en) => {
  expect(i18n.t('library:card.participants', { count })).toBe(ru)
  expect(i18n.t('library:card.participants', { count, lng: 'en' })).toBe(en)
})

test('resolves the flat validation keys with and without a count', () => {
  expect(i18n.t('validation.tooShort', { count: 8 })).toBe('Не меньше 8 символов')
  expect(i18n.t('validation.tooLong', { count: 1, lng: 'en' })).toBe('At most 1 character')
  expect(i18n.t('validation.tooShort')).toBe('Слишком короткое значение')
})

test('keeps an empty text empty', () => {
  expect(i18n.t('login:consent.suffix')).toBe('')
})

// The forked store keeps the removal inside the copy, and the shared catalog stays whole.
test('shows the Russian text of a key that English lacks', () => {
  const copy = i18n.cloneInstance({ lng: 'en', forkResourceStore: true })
  copy.removeResourceBundle('en', 'common')
  expect(copy.t('common:cancel')).toBe('Отмена')
  expect(copy.t('login:tabs.login')).toBe('Sign in')
})

// These would be altered by a second interpolation, nesting, HTML escaping or the replacement
// patterns of `String.replace`.
test.each(['{{count}}', '{{time}}', '$t(common:cancel)', '<b>R&D</b>', '$&'])(
  'inserts the title %s as typed',
  (title) => {
    const text = i18n.t('calendar:recording.label', { title, time: '09:30', count: 3 })
    expect(text).toBe(`Запись: ${title}, 09:30`)
  },
)

test('gives a code its own text, in the current language', async () => {
  await i18n.changeLanguage('en')
  expect(textForCode('agentPanel:errors', 'template_not_found')).toBe('Template not found')
  expect(textForCode('calendar:connections.errors', 'limit_reached', { count: 10 })).toContain(
    'no more than 10 calendars',
  )
})

// The empty code and the dotted one fail the pattern in `textForCode`, while the others pass it
// and are refused by the lookup.
test.each(['some_new_code', '', 'constructor', '__proto__', 'network.length'])(
  'gives the unknown code "%s" the generic text',
  (code) => {
    expect(textForCode('agentPanel:errors', code)).toBe('Что-то пошло не так, попробуйте ещё раз')
  },
)

// A missing key comes back without its namespace.
test('a misspelt key has no text and does not compile', () => {
  // @ts-expect-error: the type check is what this line tests.
  expect(i18n.t('common:cancell')).toBe('cancell')
})
