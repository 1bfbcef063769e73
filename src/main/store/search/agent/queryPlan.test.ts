/*
 * Pins how a question in Russian or English is split into a date range, terms, phrases and the
 * people it names. A small wrapper fixes the day of asking and fills in the rest of the context,
 * so a table row needs little more than a question and what is expected of it. The tables go from
 * periods and weekdays to times that may be a subject of their own, then to phrases, names and
 * asking words.
 */
import { describe, expect, test } from 'vitest'
import { stemFirstName } from '../text/tokenize.ts'
import { buildQueryPlan, type QueryPlanContext } from './queryPlan.ts'

/**
 * Months count from 0, so this is 15 April 2026, in local time. So close to midnight, UTC is
 * already at the 16th wherever local time is an hour or more behind it.
 */
const WEDNESDAY = new Date(2026, 3, 15, 23, 30)

/**
 * The context is spread last, so a test replaces just the defaults that it names.
 */
function plan(question: string, context: Partial<QueryPlanContext> = {}) {
  return buildQueryPlan(question, {
    knownParticipants: [],
    today: WEDNESDAY,
    hasMeetingIn: () => true,
    ...context,
  })
}

const participant = (nameLc: string) => ({ nameLc, nameStem: stemFirstName(nameLc) })

describe('dates', () => {
  // Weeks run from Monday to Sunday, so last week is 6 to 12 April, while «за неделю» counts back
  // from today, 8 to 15 April. A day without a year is the latest one past: «28 декабря» falls in
  // 2025. A month alone stays in the current year even if it is ahead, as «декабрьский отчёт»
  // does. «Вчера и сегодня» gives only the 15th, but «с 02.03 по 05.03» spans both dates.
  test.each([
    ['что было на прошлой неделе', '2026-04-06', '2026-04-12', []],
    ['На этой неделе', '2026-04-13', '2026-04-19', []],
    ['в прошлом месяце', '2026-03-01', '2026-03-31', []],
    ['в этом месяце', '2026-04-01', '2026-04-30', []],
    ['за неделю', '2026-04-08', '2026-04-15', []],
    ['отчёт в 2024 за месяц', '2026-03-16', '2026-04-15', ['отчет', '2024']],
    ['вчера и сегодня', '2026-04-15', '2026-04-15', []],
    ['на вчерашней встрече', '2026-04-14', '2026-04-14', []],
    ['позавчерашний план', '2026-04-13', '2026-04-13', ['план']],
    ['a plan of the day before yesterday', '2026-04-13', '2026-04-13', ['plan']],
    ['в прошлый четверг', '2026-04-09', '2026-04-09', ['прошл', 'четверг']],
    ['plans made last Wednesday', '2026-04-08', '2026-04-08', ['plan', 'made', 'wednesdai']],
    ['во вторник, 3 марта', '2026-03-03', '2026-03-03', ['вторник', 'март']],
    ['решения 12 марта', '2026-03-12', '2026-03-12', ['решен', '12', 'март']],
    ['что решили 3 марта', '2026-03-03', '2026-03-03', ['решил', 'март']],
    ['решения 03.03 и 05.03.2025', '2026-03-03', '2026-03-03', ['решен', '03', '05', '2025']],
    ['с 02.03 по 05.03', '2026-03-02', '2026-03-05', ['02', '03', '05']],
    ['что было 5.12.2025', '2025-12-05', '2025-12-05', ['12', '2025']],
    ['budget on 12.03', '2026-03-12', '2026-03-12', ['budget', '12', '03']],
    ['решения 20 числа', '2026-03-20', '2026-03-20', ['решен', '20', 'числ']],
    ['2 дня назад', '2026-04-13', '2026-04-13', []],
    ['the plan from three days ago', '2026-04-12', '2026-04-12', ['plan']],
    ['что было неделю назад', '2026-04-06', '2026-04-12', []],
    ['план две недели назад', '2026-03-30', '2026-04-05', ['план']],
    ['on a call a week ago', '2026-04-06', '2026-04-12', ['call']],
    ['на той неделе', '2026-04-06', '2026-04-12', []],
    ['созвон 12.03.25', '2025-03-12', '2025-03-12', ['созвон', '12', '03', '25']],
    ["Monday's plan", '2026-04-13', '2026-04-13', ['mondai', 'plan']],
    ['ready by Friday, as said on the 3rd', '2026-04-03', '2026-04-03', ['readi', 'fridai', '3rd']],
    ['on the 3rd of March', '2026-03-03', '2026-03-03', ['3rd', 'march']],
    ['Dec 5, 2025, with Jan', '2025-12-05', '2025-12-05', ['dec', 'jan']],
    ['28 декабря', '2025-12-28', '2025-12-28', ['28', 'декабр']],
    ['March 25, 2025', '2025-03-25', '2025-03-25', ['march', '25']],
    ['с 13 по 15 марта', '2026-03-01', '2026-03-31', ['13', '15']],
    ['12 мартовских встреч', '2026-03-01', '2026-03-31', ['12']],
    ['в апреле на прошлой неделе', '2026-04-06', '2026-04-12', []],
    ['в марте 2025 года', '2025-03-01', '2025-03-31', ['год']],
    ['итоги прошлой недели', '2026-04-06', '2026-04-12', []],
    ['итоги недели', '2026-04-08', '2026-04-15', []],
    ['A summary of the week', '2026-04-08', '2026-04-15', []],
    ['в марте прошлого года', '2025-03-01', '2025-03-31', []],
    ["last year's plan", '2025-01-01', '2025-12-31', ['plan']],
    ['в мае 2025 и в июне', '2025-05-01', '2025-05-31', []],
    ['Январь, заказ 120260', '2026-01-01', '2026-01-31', ['заказ', '120260', 'январ']],
    ['перед мартом у Мартина', '2026-03-01', '2026-03-31', ['мартин', 'март']],
    ['декабрьский отчёт', '2026-12-01', '2026-12-31', ['отчет', 'декабр']],
    ['февраль и длинный план 2024', '2026-02-01', '2026-02-28', ['длин', 'план', '2024', 'феврал']],
    ['встреча 2024 и 2025', '2024-01-01', '2024-12-31', []],
    ['«отчёт за месяц» готов', '2026-03-16', '2026-04-15', ['гот']],
    ["Yesterday's budget", '2026-04-14', '2026-04-14', ['budget']],
    ['What’s new?', '2026-03-16', '2026-04-15', []],
    ['Привет! Подскажи, что нового?', '2026-03-16', '2026-04-15', []],
    ['Новости?', '2026-03-16', '2026-04-15', []],
    ['О чём была последняя встреча?', '2026-03-16', '2026-04-15', []],
    ['What was the last meeting about?', '2026-03-16', '2026-04-15', []],
    ['budget today', '2026-04-15', '2026-04-15', ['budget']],
    ['last week', '2026-04-06', '2026-04-12', []],
    ['over the last week', '2026-04-08', '2026-04-15', ['over']],
    ['This month and last month', '2026-03-01', '2026-03-31', []],
    ['budget of December 2025', '2025-12-01', '2025-12-31', ['budget', 'decemb', '2025']],
    ['may it change in may', '2026-05-01', '2026-05-31', ['chang']],
    ['the May budget', '2026-05-01', '2026-05-31', ['budget']],
  ])('reads "%s" as %s to %s', (question, from, to, terms) => {
    // The other fields of the plan may be anything, but the terms are compared as a whole list:
    // order and length count, and [] accepts no leftover word.
    expect(plan(question)).toMatchObject({ terms, dateRange: { from, to } })
  })

  // Sunday 19 April still belongs to the week that began on the 13th, and the month before January
  // lies in the year before.
  test.each([
    ['на этой неделе', new Date(2026, 3, 19), '2026-04-13', '2026-04-19'],
    ['в прошлом месяце', new Date(2026, 0, 31), '2025-12-01', '2025-12-31'],
  ])('reads "%s" at the edge of its period', (question, today, from, to) => {
    expect(plan(question, { today }).dateRange).toEqual({ from, to })
  })

  // A bare weekday can lie on either side of today. «Что решили» asks about what has happened and
  // gets Friday 10 April; «Во сколько созвон» asks about what is to come and gets no start date,
  // not even the 17th.
  test.each([
    ['Что решили в пятницу?', 'latest'],
    ['Какие итоги в пятницу?', 'latest'],
    ['Созвон в пятницу', 'latest'],
    ['What did we say on Friday?', 'latest'],
    ["What is in Friday's plan?", 'latest'],
    ['Что у нас в пятницу?', 'ahead'],
    ['Привет! Напомни, что у нас в пятницу?', 'ahead'],
    ['Во сколько созвон в пятницу?', 'ahead'],
    ['What do we need on Friday?', 'ahead'],
  ])('takes the day in "%s" for the %s one', (question, day) => {
    expect(plan(question).dateRange?.from).toBe(day === 'latest' ? '2026-04-10' : undefined)
  })

  // A time can say when something was discussed, or which report or invoice is meant. The act for
  // October may be talked about in November, so asking whether it is signed sets times, while
  // asking what was decided in October does not.
  test.each([
    ['Подписан ли акт за октябрь?', true],
    ['Что с октябрьским счётом?', true],
    ['Отправили отчёт за прошлую неделю?', true],
    ["Where is last week's report?", true],
    ['Where is the report from last week?', true],
    ['Did we pay the October invoice?', true],
    ['Что решили в октябре по акту?', false],
    ['Какие акты подписали за октябрь?', false],
    ['Итоги октября', false],
    ['Что было с 13 по 15 марта?', false],
    ['Что со вчерашним отчётом?', false],
    ['What did we say about the budget last week?', false],
    ['What did we decide in early October?', false],
  ])('tells what may be of a time from what was said then: %s', (question, isOfTime) => {
    expect(plan(question).times !== undefined).toBe(isOfTime)
  })

  // «Что нового?» alone falls back to the last 30 days, 16 March to 15 April. Once a subject is
  // named, that fallback must not apply.
  test.each([
    ['Что нового по бюджету?', 'бюджет'],
    ['Any news on hiring?', 'hire'],
    ["What's the latest on pricing?", 'price'],
    ['Hi, any news on pricing, please?', 'price'],
    ['Последние новости по найму', 'найм'],
    ['Что было на последней планёрке?', 'планерк'],
  ])('what is new about one thing is not what is new: %s', (question, thing) => {
    expect(plan(question).terms).toEqual([thing])
    expect(plan(question).dateRange).toBeUndefined()
  })

  test('finds no date inside another word and leaves that word whole', () => {
    expect(plan('May we say what may change').dateRange).toBeUndefined()
    // 24.04 also reads as a day and month, yet both numbers have to stay among the terms.
    expect(plan('Ubuntu 24.04').terms).toEqual(['ubuntu', '24', '04'])
    // «Самая», «занимает», «смартфон» and «послезавтра» contain «мая», «мае», «март» and «завтра»;
    // «маяк», «Мартин» and «Майя» begin like a month. The whole plan is compared, so a range would
    // fail here.
    expect(plan('самая занимает смартфон послезавтра маяк Мартин Майя')).toEqual({
      terms: ['сам', 'занимает', 'смартфон', 'послезавтр', 'маяк', 'мартин', 'май'],
      phrases: [],
      participants: [],
    })
  })
})

// Quoted spans come before acronyms wherever they stand: CI/CD is written first and listed second.
// Spans are trimmed, and a blank one is dropped. Phrases may repeat, as MVP does, while the small
// letter at its end keeps APIs among the terms. With nothing but stop words, the last two are
// joined, and each is also sought alone.
test.each([
  ['CI/CD и " Kubernetes deployment "', ['Kubernetes deployment', 'CI/CD'], []],
  ['решение по «бюджету Q2»', ['бюджету Q2'], ['решен']],
  ['планMVP, MVP', ['MVP', 'MVP'], ['план']],
  ['Что говорили о проекте MVP?', ['MVP'], []],
  ['Что нового по проекту Альфа?', [], ['альф']],
  ['Расскажи о проекте', [], ['проект']],
  ['на 1:1 в 9:30', ['1:1'], ['30']],
  ['k8s и K8S, APIs', ['K8S'], ['k8s', 'api']],
  ['бюджет " " бюджета “план”', [], ['бюджет', 'план']],
  ['что и как', ['что как', 'что', 'как'], []],
])('splits "%s" into phrases and terms', (question, phrases, terms) => {
  expect(plan(question)).toEqual({ phrases, terms, participants: [] })
})

// Either part of a full name is enough. Some names lose a vowel in other cases, so «Павлу» and
// «Льва» do not even begin with the known «павел» and «лев».
test.each([
  ['анна орлова', 'Что решили с Анной?'],
  ['анна орлова', 'план Орловой'],
  ['сергей', 'планы с Сергеем'],
  ['павел', 'что обещали Павлу'],
  ['лев', 'у Льва'],
])('knows %s in "%s"', (name, question) => {
  const knownParticipants = [participant(name)]
  expect(plan(question, { knownParticipants }).participants).toEqual(knownParticipants)
})

test('takes the first names of people out of the terms, unless nothing else is asked', () => {
  const ivan = participant('иван петров')
  const oleg = participant('олег сидоров')
  const knownParticipants = [ivan, oleg]
  // «Марк» stays a term, since nobody known has that name. The surname stays too, but behind the
  // rest. People come in the order of the question, not of the known list.
  expect(plan('Сидоров с Иваном и Марком: план', { knownParticipants })).toEqual({
    terms: ['марк', 'план', 'сидор'],
    phrases: [],
    participants: [oleg, ivan],
  })
  expect(plan('Что с Иваном?', { knownParticipants }).terms).toEqual(['иван'])
})

// «Такой» is part of the asking in «Кто такой Рустам?», but is kept in «Что это такое?», where no
// other term is left. Asking who somebody is also brings in the rest of a known name: «Орлов» adds
// «давид», whereas «Что сказал Орлов?» leaves no term.
test.each([
  ['Кто такой Рустам?', ['руст']],
  ['Привет! Кто такой Рустам?', ['руст']],
  ['Кто такой Рустам и чем он занят?', ['занят', 'руст']],
  ['Кто такой Орлов?', ['давид', 'орл']],
  ['Что сказал Орлов?', []],
  ['Что такое ретро?', ['ретр']],
  ['Что такое MVP?', []],
  ['Что это такое?', ['тако']],
  ['Что не так с отчётом?', ['так', 'отчет']],
])('takes no «такой» for what is asked about, unless nothing else is: %s', (question, terms) => {
  const knownParticipants = [participant('рустам'), participant('давид орлов')]
  expect(plan(question, { knownParticipants }).terms).toEqual(terms)
})
