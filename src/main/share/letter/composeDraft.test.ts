/*
 * Checks a composed letter in both forms, its subject line, and the choice of the time it is
 * about. `compose` supplies a small Russian letter with neither summary, transcript line nor
 * header, and each test overrides only what it looks at. The expected strings are whole letters or
 * whole subjects, so a change to a text, a blank line or the block order shows up here.
 */
import { describe, expect, test, vi } from 'vitest'
import { type ComposeDraftInput, composeDraft } from './composeDraft.ts'
import { plannedWindow, shareStartedAt } from './when.ts'

/**
 * Months count from zero, so 9 is October. The hour is local, as are the times the letter prints.
 */
const at = (hour: number) => new Date(2026, 9, 20, hour)

const compose = (overrides: Partial<ComposeDraftInput> = {}) =>
  composeDraft({
    title: 'Планёрка',
    startedAt: at(15),
    locale: 'ru',
    recipients: ['a@example.com', 'b@example.com'],
    includeTranscript: false,
    withHeader: false,
    ...overrides,
  })

test('a full letter has its blocks in order, in both forms', () => {
  const { html, text } = compose({
    planned: { start: at(9), end: at(16) },
    summaryMd: '**Решили** всё',
    includeTranscript: true,
    withHeader: true,
  })
  expect(text).toBe(`Кому: a@example.com, b@example.com
Тема: Итоги встречи «Планёрка» - 20 октября

Коллеги, привет!

Делюсь итогами встречи

Итоги встречи «Планёрка»
20 октября 2026, с 09:00 до 16:00

Решили всё

Расшифровка встречи в приложенном файле

Подготовлено в приложении Кело

`)
  // Styles are stripped before comparing, so this pins the structure and the fallback tags but not
  // the CSS.
  expect(html.replace(/ style="[^"]+"/g, '')).toBe(`<div><p>Кому: a@example.com, b@example.com</p>
<p>Тема: Итоги встречи «Планёрка» - 20 октября</p>
<p>Коллеги, привет!</p>
<p>Делюсь итогами встречи</p>
<p><b><font size="4">Итоги встречи «Планёрка»</font></b></p>
<p><font color="#6b6b6b">20 октября 2026, с 09:00 до 16:00</font></p>
<p><strong>Решили</strong> всё</p>
<p>Расшифровка встречи в приложенном файле</p>
<hr>
<p><font size="2" color="#8a8a8a">Подготовлено в приложении Кело</font></p>
<p><br></p></div>`)
})

// The first two count as no summary at all. The third is not blank, but it is a quote with nothing
// in it, so its text comes out empty and must be dropped after rendering.
test.each([undefined, ' \n', '>'])('the summary %j leaves no gap in the text', (summaryMd) => {
  const { text } = compose({ locale: 'en', title: ' \t', summaryMd })
  expect(text.split('\n\n')).toEqual([
    'Hi all,',
    'Sharing the results of our meeting',
    'Meeting summary\nOctober 20, 2026',
    'Prepared in the Kelo app',
    '',
  ])
})

test('markup in a title is escaped in the HTML and nowhere else', () => {
  const title = `<b onclick="x">R&D's`
  const { html, text } = compose({ title, withHeader: true })
  // Three pieces mean two occurrences: one in the subject line of the header, one in the heading.
  expect(html.split('«&lt;b onclick=&quot;x&quot;&gt;R&amp;D&#39;s»')).toHaveLength(3)
  expect(text.split(`«${title}»`)).toHaveLength(3)
})

describe('the subject', () => {
  // The Russian wording takes 29 code points without a title, which leaves 91. So 91 letters fit,
  // while 89 letters, a space and two more are cut to 90, lose the trailing space and get the
  // ellipsis. The English wording takes 32 and leaves 88: 87 emoji, each one code point, and the
  // ellipsis.
  test.each([
    ['en', 'Standup', 'Meeting summary: “Standup” - October 20'],
    ['ru', ' \n\t', 'Итоги встречи - 20 октября'],
    ['ru', '{{date}}', 'Итоги встречи «{{date}}» - 20 октября'],
    ['ru', 'Пла\r\nн\0\x07  \u2028\u202eдня\t', 'Итоги встречи «Пла н дня» - 20 октября'],
    ['ru', 'я'.repeat(91), `Итоги встречи «${'я'.repeat(91)}» - 20 октября`],
    ['ru', `${'я'.repeat(89)} яя`, `Итоги встречи «${'я'.repeat(89)}…» - 20 октября`],
    ['en', '😀'.repeat(200), `Meeting summary: “${'😀'.repeat(87)}…” - October 20`],
  ] as const)('is one line of at most 120 characters (%#)', (locale, title, subject) => {
    expect(compose({ locale, title }).subject).toBe(subject)
  })
})

describe('the time of a meeting', () => {
  const [START, PLAN, NOW] = ['2026-10-19T10:00Z', '2026-10-18T10:00Z', '2026-10-25T10:00Z']

  test.each([
    ['its exact start', { startedAtUtc: START, date: '2026-10-20' }, START],
    ['local midnight', { startedAtUtc: 'nope', date: '2026-10-20' }, '2026-10-20T07:00Z'],
    ['the planned start', { date: '' }, PLAN],
    ['the present', { date: '', plannedStartUtc: undefined }, NOW],
  ])('falls back as far as %s', (_, meeting, expected) => {
    // A zone west of Greenwich tells local midnight, 07:00 UTC here, from midnight in UTC.
    vi.stubEnv('TZ', 'America/Los_Angeles')
    const startedAt = shareStartedAt({ plannedStartUtc: PLAN, ...meeting }, new Date(NOW))
    expect(startedAt).toEqual(new Date(expected))
  })

  // In turn: an end equal to the start, one before it, one that is no date, and none.
  test.each([START, PLAN, 'nope', undefined])('has no planned window that ends at %s', (end) => {
    expect(plannedWindow({ plannedStartUtc: START, plannedEndUtc: end })).toBeUndefined()
  })
})
