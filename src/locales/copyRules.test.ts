/*
 * Flattens the catalogs once, at load, into a list of entries and a map from language and key to
 * text, which the tests below share. Each copy rule is a predicate that says whether an entry
 * breaks it, and a table test turns each rule into a test of its own. The remaining tests look up
 * particular keys in the map, to pin exact wording or to prove that a key exists or is absent.
 */
import { VALIDATION_MESSAGE_KEYS } from '@kelo/validation'
import { expect, test } from 'vitest'
import { catalogs } from './index.ts'

interface Entry {
  language: string
  namespace: string
  /** With its namespace, and with its plural suffix if it has one. */
  key: string
  text: string
}

/**
 * Recurses to the strings and joins the names on the way with dots: `{ a: { b: 'x' } }` gives
 * `[['a.b', 'x']]`. Each step copies the path, so siblings do not see each other's names.
 */
function flatten(node: string | object, path: string[] = []): [string, string][] {
  if (typeof node === 'string') return [[path.join('.'), node]]
  return Object.entries(node).flatMap(([name, child]) => flatten(child, [...path, name]))
}

const entries: Entry[] = Object.entries(catalogs).flatMap(([language, namespaces]) =>
  Object.entries(namespaces).flatMap(([namespace, catalog]) =>
    flatten(catalog).map(([path, text]) => ({
      language,
      namespace,
      key: `${namespace}:${path}`,
      text,
    })),
  ),
)
/**
 * The lookups below must build the same form: language, one space, then the key with its
 * namespace, as in `en notes:placeholderMac`.
 */
const texts = new Map(entries.map(({ language, key, text }) => [`${language} ${key}`, text]))

/**
 * Has no `g` flag, so `test` keeps no position from one entry to the next.
 */
const PLURAL_SUFFIX = /_(zero|one|two|few|many|other)$/
/**
 * The forms that must exist. A Russian `_other` still counts as a plural key, but its absence is
 * no breach.
 */
const PLURAL_FORMS = { ru: ['one', 'few', 'many'], en: ['one', 'other'] }
/**
 * The abbreviation must be a word of its own: «5 мин.» matches, while «снег.» does not, although
 * it ends in «г.».
 */
const ABBREVIATION_AT_END = /(^|[\s«(])(дн|мин|сек|ч|тыс|млн|руб|г|т\. ?[дп])\.$/
const PLAIN_PUNCTUATION = ['recording', 'settings', 'sidebar', 'common', 'login']
/**
 * The first two alternatives admit whole namespaces; the last two end in `$` and admit a single
 * key each.
 */
const ABOUT_LIVE_NOTES =
  /^(recording:|notes:|common:consentBody$|validation:validation\.notesOverBudget$)/

const baseKey = (key: string) => key.replace(PLURAL_SUFFIX, '')
const otherLanguage = (language: string) => (language === 'ru' ? 'en' : 'ru')
/**
 * Sorted and without repeats, so word order may differ between languages: `{{b}} {{a}} {{b}}`
 * gives `{{a}},{{b}}`. Without a match the set is empty and the result is an empty string.
 */
const placeholders = (text: string) => [...new Set(text.match(/\{\{.*?\}\}/g))].sort().join()

/** The same text in the other language; any plural form stands for the others. */
function twinOf({ language, key }: Entry): string | undefined {
  // `one` is the form that both languages require, so `ru x_few`, which has no English
  // counterpart, is compared with `en x_one`.
  const twin = PLURAL_SUFFIX.test(key) ? `${baseKey(key)}_one` : key
  return texts.get(`${otherLanguage(language)} ${twin}`)
}

/**
 * Looks at the whole group, so when one form is missing, each form that does exist is reported.
 */
function lacksPluralForm({ language, key }: Entry): boolean {
  const forms = PLURAL_FORMS[language === 'ru' ? 'ru' : 'en']
  return forms.some((form) => !texts.has(`${language} ${baseKey(key)}_${form}`))
}

/**
 * Trimming comes first, or a space after the final period would look like the start of a second
 * sentence. "Saved." counts; "Saved. Done.", "Wait..." and «5 мин.» do not.
 */
function isOneSentenceWithPeriod(text: string): boolean {
  const trimmed = text.trim()
  return !/[.!?…]\s/.test(trimmed) && /[^.]\.$/.test(trimmed) && !ABBREVIATION_AT_END.test(trimmed)
}

/** Each rule says whether an entry breaks it. */
const RULES: Record<string, (entry: Entry) => boolean> = {
  'both languages have the same keys': (entry) => twinOf(entry) === undefined,
  'both languages use the same placeholders': (entry) =>
    placeholders(entry.text) !== placeholders(twinOf(entry) ?? entry.text),
  'a plural text has every form of its language': (entry) =>
    PLURAL_SUFFIX.test(entry.key) && lacksPluralForm(entry),
  'a text is one line, and its only markup is one bold span': ({ text }) =>
    /[\n\r<>]/.test(text.replace(/<b>([^<>]+)<\/b>/, '$1')),
  'only the end of the consent line is empty': ({ key, text }) =>
    text.trim() === '' && key !== 'login:consent.suffix',
  'English texts hold no Russian': ({ language, key, text }) =>
    language === 'en' && /[а-яё]/i.test(text) && key !== 'settings:account.language.ru',
  'calendar texts have no long dash and no final period': ({ namespace, text }) =>
    namespace === 'calendar' && /[–—]|\.\s*$/.test(text),
  'the main controls have no em dash and no period after a lone sentence': ({ namespace, text }) =>
    PLAIN_PUNCTUATION.includes(namespace) && (text.includes('—') || isOneSentenceWithPeriod(text)),
  'Russian writes «Кело» and never declines it': ({ language, key, text }) =>
    language === 'ru' &&
    (/Кело[а-яё]/i.test(text) || (/Kelo/.test(text) && key !== 'calendar:connections.deviceNote')),
  'only live notes are called notes; imported text is a document': ({ key, text }) =>
    !ABOUT_LIVE_NOTES.test(key) && /замет|\bnotes?\b/i.test(text),
  'nothing speaks of importing notes': ({ text }) =>
    /импорт[а-яё]* заметок|\bnotes? import/i.test(text),
  'share texts hold no link or domain': ({ namespace, key, text }) =>
    namespace === 'share' &&
    /:\/\/|[\p{L}\d]\.\p{L}{2,}/u.test(text) &&
    !(key.endsWith('.mailru') && text === 'Mail.ru'),
  'the e-mail draft is translated': (entry) =>
    entry.key.startsWith('main:share') && entry.text === twinOf(entry),
}

test.each(Object.entries(RULES))('%s', (_rule, isBrokenBy) => {
  // Collects the offenders instead of stopping at the first, so that one failure names them all.
  const broken = entries.filter(isBrokenBy).map(({ language, key }) => `${language} ${key}`)
  expect(broken).toEqual([])
})

test.each([
  ['ru', 'Mac', 'Enter начинает новую заметку, ⌘Enter переносит строку'],
  ['ru', 'Win', 'Enter начинает новую заметку, Ctrl+Enter переносит строку'],
  ['en', 'Mac', 'Enter starts a new note, ⌘Enter adds a new line'],
  ['en', 'Win', 'Enter starts a new note, Ctrl+Enter adds a new line'],
])('both notes editors teach the same keys in %s on %s', (language, platform, text) => {
  expect(texts.get(`${language} notes:placeholder${platform}`)).toBe(text)
  expect(texts.get(`${language} recording:notesPlaceholder${platform}`)).toBe(text)
})

test.each([
  ['ru', 'Время ставится по первому символу'],
  ['en', 'The time is set by the first character'],
])('the notes panel explains its times in %s', (language, text) => {
  expect(texts.get(`${language} recording:notesEmptyHint`)).toBe(text)
  // This key must stay absent from both languages.
  expect(texts.has(`${language} recording:notesInputAria`)).toBe(false)
})

test.each(['ru', 'en'])('every validation message has a text in %s', (language) => {
  // Driven by the list of the validation package, so a message added there fails here until both
  // languages have a text for it.
  const missing = VALIDATION_MESSAGE_KEYS.filter(
    (key) => !texts.has(`${language} validation:${key}`),
  )
  expect(missing).toEqual([])
})
