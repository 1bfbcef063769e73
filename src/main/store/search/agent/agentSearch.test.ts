/*
 * Pins down what `searchForAgent` sends for a question: which meetings, in what order, and which
 * of their turns. Most tests build a small library with `saying`, ask it through `agentOver` and
 * compare ids or texts. Those about nearness in meaning pass an embedder and index the vectors
 * before they ask. The clock is set to January 2027 for words such as «вчера», while `daysAgo`
 * counts from a fixed day in June 2026, so the two must not be mixed up.
 */
import type { Meeting, SearchHit } from '@kelo/shared-types'
import type { SearchRequest } from '@kelo/validation'
import fc from 'fast-check'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import {
  embedByAngle,
  idsOf,
  libraryOf,
  project,
  saying,
  textsOf,
} from '../../../../../test/support/archive/searchLibrary.ts'
import { aSegment, aSpeaker } from '../../../../../test/support/builders.ts'
import { addDays } from '../../../../shared/localDays.ts'
import { formatDate } from '../../../../shared/meetings/meetingDate.ts'

// Early in a year, when most months that are named without one were in the last.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date(2027, 0, 4, 9) }))
afterEach(() => void vi.useRealTimers())

/**
 * Counts back from 2 June 2026 and not from the faked clock: `daysAgo(0)` is that day and
 * `daysAgo(9)` is 24 May.
 */
const daysAgo = (days: number) => formatDate(addDays(new Date(2026, 5, 2), -days))

/**
 * Builds the store once, so several questions can be put to the same library. Fields in `more` win
 * over the default project.
 */
function agentOver(meetings: Meeting[]) {
  const store = libraryOf(meetings)
  return (query: string, more: Partial<SearchRequest> = {}) =>
    store.searchForAgent({ query, project, ...more })
}

/** The meetings with a passage that fits most of the question. One alone is named as the source. */
function sourcesOf(hits: SearchHit[]): string[] {
  // A fragment without a fit counts as 0, so it cannot make its meeting a source beside one that
  // does fit.
  const fitOf = ({ fragments }: SearchHit) => Math.max(...fragments.map(({ fit = 0 }) => fit))
  // Meetings that tie for the best fit are kept together: fits of 0.8, 0.8 and 0.5 give two
  // sources. That is how a test can tell that no single one stands out.
  const most = Math.max(...hits.map(fitOf))
  return idsOf(hits.filter((hit) => fitOf(hit) === most))
}

/**
 * Both fields are needed, as the agent reads a summary as empty unless it is marked as generated.
 */
const summarized = (summaryMd: string) => ({ summaryGenerated: true, summaryMd })

describe('matching', () => {
  // The quoted rows differ just in word order: a phrase in quotes has to occur as it stands. The
  // last row has nothing but common words and finds nothing. Others cover inflected forms, ё
  // written as е, and a NUL character inside the query.
  test.each([
    ['бюджет апрель', ['budget']],
    ['что с бюджетом\0решили', ['budget']],
    ['deployments', ['deploy']],
    ['CI/CD', ['deploy']],
    ['«бюджету на»', ['budget']],
    ['«на бюджету»', []],
    ['отчет', ['titled']],
    ['Отчётами', ['titled']],
    ['daily hiring', ['titled']],
    ['какой pricing', ['titled']],
    ['что и как', []],
  ])('answers %j with %j', async (query, ids) => {
    // The third meeting says nothing but «да», so it can be found only by its title, its tag or
    // its summary. The row with `daily hiring` needs two of these together.
    const ask = agentOver([
      saying('budget', ['обсудили бюджету на апреле']),
      saying('deploy', ['the deployment через ci/cd']),
      saying('titled', ['да'], {
        title: 'Отчёт. Daily',
        tags: ['Hiring'],
        ...summarized('Pricing'),
      }),
    ])
    expect(idsOf(await ask(query))).toEqual(ids)
  })

  test('lets no text make either search fail', async () => {
    const store = libraryOf([saying('m1', ['бюджет'], { tags: ['(а'], ...summarized('[') })])
    // Pieces that mean something in a full-text query, such as quotes, brackets and operators,
    // beside a NUL and half a surrogate pair. Spreading the string makes each character a piece of
    // its own, while the words stay whole.
    const pieces = [...'"«»%*()[]{}:^+-\\\0 \ud800ᦰ', 'NEAR', 'OR', 'text', 'бюджет', 'май 2026']
    // There is nothing to compare: the property fails if either search throws. The fixed seed
    // gives the same 500 queries on each run, so a failure can be repeated.
    await fc.assert(
      fc.asyncProperty(fc.string({ unit: fc.constantFrom(...pieces) }), async (query) => {
        store.search({ query, project })
        await store.searchForAgent({ query, project })
      }),
      { seed: 1, numRuns: 500 },
    )
  })

  test('finds the one title with all words, however many have one of them', async () => {
    // Fifty-five titles share one word with the question. The one with both words must come out on
    // top by fit and not get lost in the crowd.
    const titled = Array.from({ length: 55 }, (_, n) => saying(`m${n}`, ['да'], { title: 'Смета' }))
    const ask = agentOver([saying('both', ['да'], { title: 'Новая смета офиса' }), ...titled])
    expect(idsOf(await ask('смета офиса'))[0]).toBe('both')
  })
})

describe('an ordinary question', () => {
  // Russian and English meetings side by side, several with words that could mislead, such as a
  // version number that looks like a date. The four at the end bear the default title, and their
  // one turn must not turn up in an answer.
  const library = [
    saying('goats', ['What?', 'What else?', 'What then?', 'Goats chew through cables.'], {
      speakers: [aSpeaker({ name: 'Zoë' })],
    }),
    saying('demo', ['Демо для Альфы будет в пятницу.', 'The demo is on Friday.']),
    saying('launch', ['Запускаем пятого января.']),
    saying('later', ['In March we move.', 'На 2031 заложили миллион.']),
    saying('server', ['Там Ubuntu 24.04.']),
    saying('news', ['По Альфе новое одно: акт подписан.']),
    saying('vacation', ['Отпуск с понедельника.']),
    saying('tagged', ['Заявление готово.'], { tags: ['отпуск'] }),
    saying('concert', ['We saw The Who.']),
    ...[1, 2, 3, 4].map((n) => saying(`unnamed${n}`, ['Слышно?'], { title: 'Новая встреча' })),
  ]

  // Each question is paired with the exact turn that has to be sent. Some share few words in the
  // same form with it: «5 января» has to find «пятого января», and «The Who» consists of words
  // that are common elsewhere.
  test.each([
    ['Что у нас в пятницу?', 'Демо для Альфы будет в пятницу.'],
    ['What happens on Friday?', 'The demo is on Friday.'],
    ['Что будет 5 января?', 'Запускаем пятого января.'],
    ['What happens in March 2031?', 'In March we move.'],
    ['Какой бюджет на 2031 год?', 'На 2031 заложили миллион.'],
    ['Что с 24.04?', 'Там Ubuntu 24.04.'],
    ['Что нового по Альфе?', 'По Альфе новое одно: акт подписан.'],
    ['What did Zoë say about goats?', 'Goats chew through cables.'],
    ['Когда отпуск?', 'Отпуск с понедельника.'],
    ['What about The Who?', 'We saw The Who.'],
    ['А что там?', 'Там Ubuntu 24.04.'],
  ])('finds what was said: %s', async (question, answer) => {
    // The turns of all hits are pooled, so this checks that the answer is sent and not where it
    // ranks.
    const texts = (await agentOver(library)(question)).flatMap((hit) => textsOf(hit) ?? [])
    expect(texts).toContain(answer)
    expect(texts).not.toContain('Слышно?')
  })
})

test.each([
  ['Что с Сергеем?', 'Сергей заболел'],
  ['Что с Артемом?', 'Артём уволился'],
  ['Что решили по Ростову?', 'Ростов откроем в мае'],
  ['Что с Анной?', 'Анна в отпуске'],
  ['Куда едет Лев?', 'Льва ждут в Казани'],
])('a name is found in another case, and no word like it: %s', async (question, answer) => {
  // Each text serves as the id of its meeting too, so the ids found can be compared with the
  // answer directly.
  const names = ['Сергей заболел', 'Артём уволился', 'Ростов откроем в мае', 'Анна в отпуске']
  // «Рост» and «Артель» begin like «Ростов» and «Артём» but must not be found for them. «Льва» is
  // itself an answer, as the form in which «Лев» loses its vowel.
  const others = ['Льва ждут в Казани', 'Рост продаж', 'Артель сдала отчёт', 'А мы?']
  const hits = await agentOver([...names, ...others].map((text) => saying(text, [text])))(question)
  // An exact match, so one lookalike beside the answer fails the test.
  expect(idsOf(hits)).toEqual([answer])
})

test('a busy day that is named is sent whole, beside what was said about that day', async () => {
  // Nothing said in these six meetings names the day, so their date is all that can bring them in.
  // The thirty others do say it, in three turns each.
  const day = [1, 2, 3, 4, 5, 6].map((n) =>
    saying(`day${n}`, Array(9).fill('привет'), { date: '2026-05-29' }),
  )
  const others = Array.from({ length: 30 }, (_, n) =>
    saying(`m${n}`, Array(3).fill('сдаём 29 мая')),
  )
  const ids = idsOf(await agentOver([...day, ...others])('Что было 29 мая 2026?'))
  expect(ids.filter((id) => id.startsWith('day'))).toHaveLength(6)
  // The six must not use up the whole answer: something said about the day elsewhere is expected
  // too.
  expect(ids.length).toBeGreaterThan(6)
})

describe('a month', () => {
  // Dated 1 to 8 October. The zero is part of the template, so more than nine meetings would give
  // malformed dates.
  const october = Array.from({ length: 8 }, (_, n) =>
    saying(`october${n}`, ['Решили подождать', 'Акт готовим', 'Счёт сверяем'], {
      date: `2026-10-0${n + 1}`,
    }),
  )
  // The answer names neither the paper nor the month. Both stand in the turn before it, in a
  // meeting held in November, so a search kept to October would miss it.
  const answer = 'Обе стороны подписали'
  const turns = ['Что с актом за октябрь?', answer, 'Акт на столе', 'Акт убрали']
  const ask = (question: string) =>
    agentOver([...october, saying('later', turns, { date: '2026-11-09' })])(question)

  // These ask for a paper that belongs to October, whenever it was spoken of.
  test.each(['Подписан ли акт за октябрь?', 'Что с октябрьским актом?', 'Акт октября подписали?'])(
    'may have a paper that was spoken of later: %s',
    async (question) => {
      expect((await ask(question)).flatMap((hit) => textsOf(hit) ?? [])).toContain(answer)
    },
  )

  // These ask what happened in October, so its own meetings have to fill most of the answer: at
  // least six of the eight.
  test.each(['Что решили в октябре?', 'Сводка за октябрь', 'Что с актом в октябре?'])(
    'is told by its meetings: %s',
    async (question) => {
      const ids = idsOf(await ask(question))
      expect(ids.filter((id) => id.startsWith('october')).length).toBeGreaterThan(5)
    },
  )
})

test('a month is summed up from its own meetings, and one that is titled after it', async () => {
  // `held` took place in April, and `titled` is from May but bears the month in its title. `aside`
  // merely mentions April in a turn, which is not enough for a summary of the month.
  const ask = agentOver([
    saying('held', ['Стена готова'], { date: '2026-04-10' }),
    saying('titled', ['Построили стену'], { title: 'Итоги апреля', date: '2026-05-02' }),
    saying('aside', ['Счёт за апрель оплатили'], { date: '2026-05-20' }),
  ])
  expect(idsOf(await ask('Подведи итоги апреля'))).toEqual(['held', 'titled'])
})

test('sends of a long turn the passage in which most of the words meet', async () => {
  // About 32,000 characters on either side of the answer, and all through them the word «бюджет»,
  // so finding that word does not tell where the answer is.
  const filler = 'Потом обсудили бюджет и разное. '.repeat(1000)
  const answer = 'На маркетинг утвердили бюджет в три миллиона.'
  const ask = agentOver([saying('lecture', [`${filler}${answer} ${filler}`], { tags: ['бюджет'] })])
  const [text = ''] = textsOf((await ask('Какой бюджет утвердили на маркетинг?'))[0]) ?? []
  // Lets just whole words stand around the sentence, so a passage cut in the middle of a word or
  // of the sentence fails.
  expect(text).toMatch(/^(\S+ )*На маркетинг утвердили бюджет в три миллиона\.( \S+)*$/)
  // The passage has to be an unchanged piece of the turn, with nothing added or joined.
  expect(`${filler}${answer} ${filler}`).toContain(text)
  expect(text.length).toBeLessThan(1500)
})

test('a long turn that alone has a word is sent, though many short ones have the others', async () => {
  const filler = 'Потом говорили о разном. '.repeat(1000)
  // The two words stand among some 8,000 others in a single turn, while 120 short meetings have
  // one of them near at hand.
  const lecture = saying('lecture', [`${filler}Бюджет конференции мал. ${filler}`])
  const daily = Array.from({ length: 120 }, (_, n) =>
    saying(`m${n}`, ['бюджет отдела', 'раз', 'два'], { title: 'Созвон' }),
  )
  expect(idsOf(await agentOver([...daily, lecture])('бюджет конференции'))).toContain('lecture')
})

test('the turn with all words of a question is sent, though many have one of them', async () => {
  // These have both words of the question too, but in separate turns. `decision` has them in one,
  // which must put it first.
  const talk = Array.from({ length: 15 }, (_, n) =>
    saying(`m${n}`, ['Решили подумать', 'По Альфе тихо', 'Альфа ждёт']),
  )
  const decision = saying('decision', ['Значит, по Альфе решили оставить один склад до осени'])
  expect(idsOf(await agentOver([...talk, decision])('Что решили по Альфе?'))[0]).toBe('decision')
})

test('an old meeting of a daily series is found by what was said only there', async () => {
  // `daily0` is the oldest, 60 days back, and alone speaks of the leave. `daily59` is the newest
  // and matches by the name of the series. Both are expected.
  const series = Array.from({ length: 60 }, (_, n) =>
    saying(`daily${n}`, ['Начинаем планёрку', n === 0 ? 'Отпуск с пятого' : 'Работаем'], {
      title: 'Планёрка',
      date: daysAgo(60 - n),
    }),
  )
  // Four hundred matching turns in another project. They must neither be sent nor crowd out the
  // one that counts.
  const elsewhere = saying('hr', Array(400).fill('Отпуск'), { project: 'Кадры' })
  const ids = idsOf(await agentOver([...series, elsewhere])('Что решили на планёрке про отпуск?'))
  expect(ids).toEqual(expect.arrayContaining(['daily0', 'daily59']))
})

test('of many meetings that report on the same, the newest are sent', async () => {
  // The newer a meeting, the longer its turn: `week29` repeats the aside 29 times and `week0` has
  // none. A ranking that favours short texts would thus send the oldest.
  const weekly = Array.from({ length: 30 }, (_, n) =>
    saying(`week${n}`, [`Готовность ${n} процентов${', если не считать мелочей'.repeat(n)}`], {
      date: daysAgo(7 * (30 - n)),
    }),
  )
  const ids = idsOf(await agentOver(weekly)('Какая сейчас готовность?'))
  expect(ids).toEqual(expect.arrayContaining(['week29', 'week28']))
})

describe('hints', () => {
  const anna = (id: string) => aSpeaker({ id, name: 'Анна Орлова' })
  const oleg = aSpeaker({ name: 'Олег' })
  const secondSpeaker = [aSegment({ speakerId: 's2', text: 'наша общая смета' })]
  // In `silent` Anna is listed but has no turn, so her name alone must not find it. In `may` the
  // one turn is hers, and it has the word «смета» as well.
  const library = [
    saying('silent', ['смета', 'смета'], { speakers: [oleg, anna('s2')], date: '2026-05-02' }),
    saying('april', ['привет'], { speakers: [anna('s1')], date: '2026-04-30' }),
    saying('may', [], {
      speakers: [oleg, anna('s2')],
      segments: secondSpeaker,
      date: '2026-05-01',
    }),
  ]

  // A date or a name moves meetings up and shuts out none that match otherwise. With «апрель 2026»
  // the April meeting overtakes the one from May, and a month without meetings still leaves both
  // that say «смета».
  test.each([
    ['Анна', ['may', 'april']],
    ['Анна апрель 2026', ['april', 'may']],
    ['Орлова смета', ['may', 'silent', 'april']],
    ['смета январь 2020', ['silent', 'may']],
  ])('lift or supply meetings, and exclude none: %s', async (query, ids) => {
    expect(idsOf(await agentOver(library)(query))).toEqual(ids)
  })
})

test('the meetings of a named day are sent, whatever matches elsewhere', async () => {
  // Twelve meetings with the question's verb in the title and in three turns each, against two
  // that match by nothing but their month.
  const busy = Array.from({ length: 12 }, (_, n) =>
    saying(`busy${n}`, ['решили', 'решили', 'решили'], { date: '2026-06-01', title: 'Решили' }),
  )
  const day = { date: '2026-03-03' }
  const quiet = [saying('quiet1', ['привет'], day), saying('quiet2', ['пока'], day)]
  const embedder = { embedQuery: embedByAngle, embedPassage: embedByAngle }
  const store = libraryOf([...busy, ...quiet], { embedder })
  // Vectors have to be indexed before the question, or the search by meaning would have nothing to
  // find.
  await store.indexPendingVectors(64)
  const hits = await store.searchForAgent({ query: 'Что решили в марте?', project })
  // No year is named, and the clock stands in January 2027, so the March that is meant is that of
  // 2026.
  expect(idsOf(hits).slice(0, 2)).toEqual(['quiet1', 'quiet2'])
  // The busy meetings hold 36 turns, so 20 is where the answer is cut off and not all there was to
  // send.
  expect(hits.flatMap((hit) => hit.fragments)).toHaveLength(20)
})

test('«вчера» is the day before today, and not before the day on which it was said', async () => {
  const speakers = [aSpeaker({ name: 'Павел' })]
  // Nine meetings in which the same person says the very word «вчера», the latest of them in June
  // 2026. The word has to be read as a date, or they would win.
  const before = Array.from({ length: 9 }, (_, n) =>
    saying(`before${n}`, ['Вчера я болел'], { speakers, date: daysAgo(n) }),
  )
  // Taken from the faked clock, unlike the dates above: 3 January 2027.
  const yesterday = formatDate(addDays(new Date(), -1))
  const ask = agentOver([
    ...before,
    saying('asked', ['Сдаём в мае'], { speakers, date: yesterday }),
  ])
  expect(idsOf(await ask('Что вчера сказал Павел?'))[0]).toBe('asked')
})

describe('who is asked about comes first with what that person said', () => {
  const speakers = [aSpeaker({ name: 'Олег' }), aSpeaker({ id: 's2', name: 'Анна' })]
  /** Anna has the last word. */
  function talk(texts: string[], meeting: Partial<Meeting> = {}) {
    // The speakers are set last, so that a case cannot replace them and the reassignment below has
    // an `s2` to point at.
    const said = saying('talk', texts, { ...meeting, speakers })
    const segments = said.segments.map((one, n) =>
      n === texts.length - 1 ? { ...one, speakerId: 's2' } : one,
    )
    return { ...said, segments }
  }
  // Repeats Anna's name and the subject in one turn, so it fits the words of the question better
  // than what she says herself.
  const reported = saying('reported', ['Анна сказала, бюджет урежем'], { speakers })

  // In each case other turns have more of the question's words than Anna's own. Hers must still
  // come first, also when her turn names the subject only through the title, or when the report is
  // in another meeting.
  test.each([
    ['Что сказала Анна?', [talk(['А бюджет, Анна?', 'Да, бюджет', 'Бюджет урежем на треть'])]],
    [
      'Что Анна сказала про бюджет?',
      [talk(['Бюджет мал', 'Бюджет?', 'А бюджет, Анна?', 'Да, бюджет', 'Бюджет урежем на треть'])],
    ],
    // A title tells what all in its meeting is about.
    [
      'Что Анна говорила о бюджете?',
      [talk(['Кто считал бюджет?', 'Спасибо, Анна', 'Урежем на треть'], { title: 'Бюджет' })],
    ],
    // Others report it later.
    [
      'Что Анна думает про бюджет?',
      [reported, talk(['Привет', 'Бюджет урежем на треть'], { date: daysAgo(9) })],
    ],
  ])('%s', async (question, meetings) => {
    const [hit] = await agentOver(meetings)(question)
    // «на треть» occurs in Anna's turns alone, so the report cannot pass for them. The case is
    // ignored because some of her turns begin with the verb.
    expect(textsOf(hit)?.[0]).toMatch(/урежем на треть/i)
  })
})

describe('what is asked about a project itself', () => {
  // The ids are the days gone by, so newest first reads `1`, `2`, `3`. Nothing said or written in
  // them has a word of the questions.
  const calls = [1, 2, 3].map((days) =>
    saying(`${days}`, ['Договор подписан'], { title: 'Созвон', date: daysAgo(days) }),
  )

  test.each(['Какие новости по релизу?', 'Расскажи про проект «Релиз»', 'Какой статус у релиза?'])(
    'is answered by its newest meetings, also if only an old one says its name: %s',
    async (question) => {
      expect(idsOf(await agentOver(calls)(question))).toEqual(['1', '2', '3'])
      // Older than the rest, but it says the name. It comes first and must not push the newest
      // ones out.
      const named = saying('named', ['Релиз в мае'], { date: daysAgo(9) })
      const hits = await agentOver([...calls, named])(question)
      expect(idsOf(hits)).toEqual(['named', '1', '2', '3'])
      // So no single one of them is the source.
      expect(sourcesOf(hits)).toEqual(['named', '1', '2', '3'])
    },
  )

  test('is answered by its newest meetings in whatever case it is named', async () => {
    // Moves the calls to a project whose name the question inflects. The same name goes into the
    // request, in place of the default project.
    const inRostov = calls.map((call) => ({ ...call, project: 'Ростов' }))
    const hits = await agentOver(inRostov)('Что нового по Ростову?', { project: 'Ростов' })
    expect(idsOf(hits)).toEqual(['1', '2', '3'])
  })

  test('brings no recordings that nobody has named along, unless there is nothing else', async () => {
    // The newest of the two, so by date it would lead. Its default title is what keeps it out
    // while a named meeting is there.
    const unnamed = saying('unnamed', ['Алло'], { title: 'Новая встреча', date: daysAgo(0) })
    const named = saying('named', ['Релиз в мае'], { date: daysAgo(9) })
    expect(idsOf(await agentOver([unnamed, named])('Что нового по релизу?'))).toEqual(['named'])
    expect(idsOf(await agentOver([unnamed])('Что нового по релизу?'))).toEqual(['unnamed'])
  })

  test('comes after what is asked about a thing in it', async () => {
    // The oldest meeting here, yet it must lead: the question is about the estimate, and the
    // project's name just says where.
    const thing = saying('thing', ['Смета готова'], { date: daysAgo(9) })
    expect(idsOf(await agentOver([...calls, thing])('Какая смета у релиза?'))[0]).toBe('thing')
  })
})

test.each([
  'О чём договорились на последнем созвоне?',
  'Чем закончился последний звонок?',
  'О чём была последняя встреча?',
  'What did we agree on in the last meeting?',
])('the last meeting is sent, though only others have the words: %s', async (question) => {
  // Number 0 is the newest and has no word of the questions. The 24 older ones have the verb in
  // both languages, so what is said would lead away from the right one.
  const calls = Array.from({ length: 25 }, (_, n) =>
    saying(`${n}`, [n === 0 ? 'Берём' : 'Договорились, we agree'], { date: daysAgo(40 + n) }),
  )
  expect(idsOf(await agentOver(calls)(question))).toContain('0')
})

test.each([
  ['Что нового по релизу?', 'Релиз большой'],
  ['Что решили 29 мая 2026?', 'Решили подумать'],
])('of a meeting that is asked about, other turns are sent too: %s', async (question, aside) => {
  // Shares no word with either question. It can be sent only as part of a meeting that was chosen
  // for its other turn or for its date.
  const answer = 'Директор хочет всё остановить до осени'
  const friday = saying('friday', [aside, 'Угу', answer], { date: '2026-05-29' })
  const [hit] = await agentOver([friday])(question)
  expect(textsOf(hit)).toContain(answer)
})

test('the last meeting with somebody is the source, not a newer one without that person', async () => {
  const speakers = [aSpeaker({ name: 'Анна' })]
  // Numbers 4 to 8 have Anna, and 4 is the newest of these. The verb of the question is missing
  // there, while the four newer meetings without her have it.
  const calls = Array.from({ length: 9 }, (_, n) =>
    saying(`${n}`, [n === 4 ? 'Берём' : 'Договорились'], {
      date: daysAgo(n),
      ...(n >= 4 && { speakers }),
    }),
  )
  const hits = await agentOver(calls)('О чём договорились на последнем созвоне с Анной?')
  // One source exactly: the meetings that have just the person or just the words must not tie with
  // it.
  expect(sourcesOf(hits)).toEqual(['4'])
})

test('what somebody said of a thing is sent from each meeting, before their greetings', async () => {
  const speakers = [aSpeaker({ name: 'Анна' })]
  // The first ten calls have greetings but no word on the budget, so the newest that answers is
  // `call10`.
  const calls = Array.from({ length: 30 }, (_, n) =>
    saying(`call${n}`, ['Всем привет', n < 10 ? 'Обсудим' : `Бюджет ${n}`, 'До свидания'], {
      speakers,
      date: daysAgo(n),
    }),
  )
  const hits = await agentOver(calls)('Что сказала Анна про бюджет?')
  const texts = hits.flatMap((hit) => textsOf(hit) ?? [])
  // The first ten turns come from ten meetings, newest first, with no greeting of the same person
  // between them.
  expect(texts.slice(0, 10)).toEqual(Array.from({ length: 10 }, (_, n) => `Бюджет ${n + 10}`))
})

test('what is asked of somebody is sent, also if another turn has the word for it', async () => {
  // One turn has the word for a task but concerns someone else. The other gives Viktor his task
  // without calling it one.
  const texts = ['Беру задачу на себя', 'Ясно', 'Виктор, составь отчёт', 'Ладно', 'До завтра']
  const meeting = saying('talk', texts, { speakers: [aSpeaker({ name: 'Анна' })] })
  // Makes Viktor known as a speaker of the library, although he does not speak in the meeting that
  // matters.
  const speakers = [aSpeaker({ name: 'Виктор' })]
  const ask = agentOver([meeting, saying('other', ['Алло'], { speakers })])
  const [hit] = await ask('Какие задачи у Виктора?')
  expect(textsOf(hit)?.slice(0, 2)).toEqual(['Беру задачу на себя', 'Виктор, составь отчёт'])
})

test('what is asked of somebody with a full name is sent beside what that person says', async () => {
  // The first four turns are Viktor's own small talk. The fifth, given to Anna below, calls him by
  // first name while the speaker list has his full name.
  const texts = ['Привет', 'Доброе утро', 'Слышу', 'Пока', 'Виктор, составь отчёт']
  const speakers = [aSpeaker({ name: 'Виктор Орлов' }), aSpeaker({ id: 's2', name: 'Анна' })]
  const meeting = saying('talk', texts, { speakers })
  const segments = meeting.segments.map((one, n) => (n === 4 ? { ...one, speakerId: 's2' } : one))
  const [hit] = await agentOver([{ ...meeting, segments }])('Какие задачи у Виктора?')
  expect(textsOf(hit)).toContain('Виктор, составь отчёт')
})

test('what others say of somebody by surname is sent', async () => {
  const speakers = [aSpeaker({ name: 'Давид Орлов' })]
  // Here the man himself speaks but says nothing that answers. The decision stands in the other
  // meeting, where he is absent and is called by an inflected surname.
  const ask = agentOver([
    saying('interview', ['Здравствуйте', 'Спасибо'], { speakers, date: daysAgo(1) }),
    saying('later', ['Привет', 'Орлову вежливо откажем', 'Пока'], { speakers: [aSpeaker()] }),
  ])
  expect((await ask('Что решили по Орлову?')).flatMap(textsOf)).toContain('Орлову вежливо откажем')
})

test('what was asked in the meeting, too, is sent with its answer', async () => {
  const texts = ['Привет', 'Коллеги, где корпоратив?', 'Боулинг на Ленина', 'Хорошо, пока']
  const [hit] = await agentOver([saying('talk', texts)])('Где корпоратив?')
  // The question is sent with the turn after it, which shares no word with it. The greeting and
  // the farewell around them stay out.
  expect(textsOf(hit)).toEqual(['Коллеги, где корпоратив?', 'Боулинг на Ленина'])
})

test('a word of two letters, or an English one, is not taken for the beginning of others', async () => {
  // Titles and turns that begin with the same letter as «ИИ», or that have `Tom` and `break` as
  // the beginning of a longer word.
  const others = ['Итоги', 'Игра', 'Breakfast tomorrow'].map((title) =>
    saying(title, ['исправили'], { title }),
  )
  const ask = agentOver([
    ...others,
    saying('ai', ['внедряем ИИ']),
    saying('named', [], { title: 'ИИ' }),
  ])
  // Sorted, since the order of the two does not matter here.
  expect(idsOf(await ask('что по ИИ?')).sort()).toEqual(['ai', 'named'])
  expect(await ask('What did Tom break?')).toEqual([])
})

test.each(['Подведи итоги последней встречи', 'Write a summary of the last meeting'])(
  'a summary is made of the last meeting, whatever the other summaries are called: %s',
  async (question) => {
    const ask = agentOver([
      saying('last', ['Берём'], { date: daysAgo(1) }),
      saying('before', ['Ждём'], {
        date: daysAgo(2),
        summaryGenerated: true,
        summaryMd: '## Итоги\n\n## Summary',
      }),
    ])
    expect(idsOf(await ask(question))[0]).toBe('last')
  },
)

test.each([
  'Что обсуждали на встрече 3 марта 2026?',
  'Что было на встрече с Вектором?',
  'What shall we do next with Вектор?',
  'How did the meeting with Вектор go?',
])('a meeting is not told by its farewell: %s', async (question) => {
  // The last two turns have the words for a meeting that the questions use, while the first, which
  // tells what it was about, has none of them.
  const texts = [
    'Начнём с пилота на два месяца',
    'До следующей встречи!',
    'See you at the next meeting',
  ]
  const ask = agentOver([
    saying('asked', texts, { title: 'Вектор', date: '2026-03-03' }),
    saying('other', ['До встречи!'], { title: 'Новая встреча' }),
  ])
  const [hit] = await ask(question)
  // Checks the leading fragment of the leading meeting, so a farewell may be sent later but not
  // first.
  expect([hit?.meetingId, hit?.fragments[0]?.text]).toEqual(['asked', texts[0]])
})

test('the newest meetings of a title that the question names are sent, whatever matches elsewhere', async () => {
  const series = Array.from({ length: 5 }, (_, n) =>
    saying(`planning${n}`, ['привет'], { date: `2026-03-0${n + 1}`, title: 'Планёрка' }),
  )
  // Twelve meetings with 36 turns that repeat the verb of the question, against five that match by
  // title alone.
  const busy = Array.from({ length: 12 }, (_, n) =>
    saying(`busy${n}`, Array(3).fill('решили'), { title: 'Созвон' }),
  )
  const ids = idsOf(await agentOver([...series, ...busy])('Что решили на планерках?'))
  // Looks at the series by itself, so other meetings may stand between. The question has the title
  // in the plural and with е for ё.
  expect(ids.filter((id) => id.startsWith('planning')).slice(0, 3)).toEqual([
    'planning4',
    'planning3',
    'planning2',
  ])
})

test('a question about a day is about that day, also if its words are tags or names elsewhere', async () => {
  // What answers comes at the end of the meeting, after small talk, so the fragments cannot simply
  // follow the order of speech.
  const small = ['привет', 'раз', 'два', 'Анна решила', 'бюджет решили урезать']
  const ask = agentOver([
    saying('day', small, { date: '2026-03-03' }),
    saying('tagged', ['решили'], { tags: ['бюджет'], speakers: [aSpeaker({ name: 'Анна' })] }),
  ])
  for (const [question, answer] of [
    ['Что решили 3 марта 2026 по бюджету?', 'бюджет решили урезать'],
    ['Что было у Анны 3 марта 2026?', 'Анна решила'],
  ]) {
    const [hit] = await ask(String(question))
    expect([hit?.meetingId, hit?.fragments[0]?.text]).toEqual(['day', answer])
  }
})

describe('scope', () => {
  // The same title, tags and date for all four, so whatever a query matches, just the scope can
  // keep a meeting out. `audio` has no finished transcript and `foreign` lies in another project.
  const alike = { title: 'Смета', tags: ['офис', 'новая смета'], date: '2026-04-10' }
  const library = [
    saying('a', ['смета'], alike),
    saying('b', ['смета'], alike),
    saying('audio', [], { ...alike, transcriptStatus: 'none' }),
    saying('foreign', ['смета'], { ...alike, ...summarized('смета'), project: 'Найм' }),
  ]

  // The last row has no query at all: selected tags suffice to find meetings, whatever their case.
  test.each([
    ['words', 'смета', undefined],
    ['a named tag', 'офис', undefined],
    ['a date', 'апрель 2026', undefined],
    ['selected tags', '', ['Офис']],
  ])('holds for a search by %s', async (_by, query, tags) => {
    const ask = agentOver(library)
    expect(idsOf(await ask(query, { tags })).sort()).toEqual(['a', 'b'])
    expect(idsOf(await ask(query, { tags, meetingId: 'b' }))).toEqual(['b'])
    // Naming a meeting by id does not open another project: both conditions have to hold.
    expect(await ask(query, { tags, meetingId: 'foreign' })).toEqual([])
    expect(await ask(query, { tags: ['другой'] })).toEqual([])
  })
})

describe('fragments', () => {
  test('fit the question better with their speaker, their title and their day', async () => {
    const speakers = [aSpeaker({ name: 'Анна' })]
    const day = { date: daysAgo(0) }
    // All four say the same, so a difference in fit can come only from what surrounds the turn.
    // From `elsewhere` up, one thing is added at a time: the speaker, then the day, then the
    // title.
    const ask = agentOver([
      saying('elsewhere', ['Отпуск с пятого']),
      saying('hers', ['Отпуск с пятого'], { speakers }),
      saying('titled', ['Отпуск с пятого'], { ...day, title: 'Планёрка', speakers }),
      saying('then', ['Отпуск с пятого'], { ...day, speakers }),
    ])
    const hits = await ask('Когда 2 июня 2026 на планёрке Анна обещала отпуск?')
    // The hits are put in order of fit here, so the test does not depend on the order in which
    // they were sent.
    const fitOf = ({ fragments }: SearchHit) => fragments[0]?.fit ?? 0
    expect(idsOf(hits.sort((a, b) => fitOf(b) - fitOf(a)))).toEqual([
      'titled',
      'then',
      'hers',
      'elsewhere',
    ])
  })

  test('are the matching turns, one for each timecode, else the longest', async () => {
    // Two turns share `00:01`, so the second is left out. Of the four timecodes that remain, the
    // first three are sent.
    const turns = ['00:01', '00:01', '00:03', '00:04', '00:05'].map((tc, n) =>
      aSegment({ id: `g${n}`, tc, text: `смета ${n}` }),
    )
    const hits = await agentOver([
      saying('spoken', [], { segments: turns }),
      saying('titled', ['Привет', 'Слышно?', 'Берём второй вариант', 'Да, слышно'], {
        title: 'Смета',
      }),
    ])('смета')
    const texts = Object.fromEntries(hits.map((hit) => [hit.meetingId, textsOf(hit)]))
    expect(texts).toEqual({
      spoken: ['смета 0', 'смета 2', 'смета 3'],
      titled: ['Берём второй вариант', 'Да, слышно', 'Привет'],
    })
  })

  test('of a meeting found by meaning are its nearest turns', async () => {
    const questions: string[] = []
    // Notes what reaches the embedder, which shows that a question is embedded once and without
    // the spaces around it.
    const embedQuery = (text: string) => {
      questions.push(text)
      return embedByAngle(text)
    }
    const meeting = saying('m1', ['у40', 'у30', 'у170', 'у20', 'у10'], { date: '' })
    const store = libraryOf([meeting], { embedder: { embedQuery, embedPassage: embedByAngle } })
    await store.indexPendingVectors(64)

    const [hit] = await store.searchForAgent({ query: ' Что с деньгами? ', project })
    // Ordered by nearness and not by their place in the meeting, where the nearest turn is the
    // last.
    expect(textsOf(hit)).toEqual(['у10', 'у20', 'у30'])
    expect(questions).toEqual(['Что с деньгами?'])
  })

  test('have the nearest in meaning among them, however many turns have the words', async () => {
    const spoken = Array(3).fill('Деньги, деньги 100')
    const others = Array.from({ length: 30 }, (_, n) => saying(`m${n}`, spoken))
    const embedder = { embedQuery: embedByAngle, embedPassage: embedByAngle }
    // The one turn near in meaning has no word of the question. Its meeting is also the oldest by
    // far, so being recent cannot help it.
    const near = saying('near', [...spoken, 'Прибыль 10'], { date: daysAgo(400) })
    const store = libraryOf([...others, near], { embedder })
    await store.indexPendingVectors(200)

    const hits = await store.searchForAgent({ query: 'Что с деньгами?', project })
    expect(hits.flatMap((hit) => textsOf(hit) ?? [])).toContain('Прибыль 10')
  })

  test('come from the one meeting that is asked about, even if another is nearer in meaning', async () => {
    const embedder = { embedQuery: embedByAngle, embedPassage: embedByAngle }
    const store = libraryOf([saying('asked', ['у30']), saying('nearer', ['у10'])], { embedder })
    await store.indexPendingVectors(64)

    // The id has to limit the search by meaning as well, since no word of the question is said in
    // either meeting.
    const request = { query: 'Что с деньгами?', project, meetingId: 'asked' }
    expect(idsOf(await store.searchForAgent(request))).toEqual(['asked'])
  })
})
