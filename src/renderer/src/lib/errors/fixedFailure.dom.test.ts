/*
 * Checks that failures sent as fixed Russian text or raw Node errors reach the user as one plain
 * sentence.
 */
import { afterEach, expect, test } from 'vitest'
import { translate } from '../../../../main/texts/translator.ts'
import { i18n } from '../../i18n/i18n.ts'
import { addNoteFailureText, fixedFailureText } from './fixedFailure.ts'

// The language is shared by all tests here, so the switch to English has to be undone before the
// Russian patterns below are matched.
afterEach(() => i18n.changeLanguage('ru'))

test.each([
  ['Нет соединения с интернетом', 'No internet connection'],
  ['Не удалось скачать. Попробуйте снова', 'Failed to download. Try again'],
])('says "%s" in the language of the interface', async (sent, english) => {
  // In Russian the looked-up text equals the sent one.
  expect(fixedFailureText(sent)).toBe(sent)
  await i18n.changeLanguage('en')
  expect(fixedFailureText(sent)).toBe(english)
})

test.each([
  ["ENOENT: no such file or directory, stat '/a.md'", /его нет на прежнем месте$/],
  ['EISDIR: illegal operation on a directory, read', /^Не удалось добавить документ$/],
  [translate('ru', 'noteEncodingError'), /^Файл не в кодировке UTF-8/],
])('a document that fails with "%s" gets one plain sentence', (message, text) => {
  expect(addNoteFailureText(new Error(message))).toMatch(text)
})
