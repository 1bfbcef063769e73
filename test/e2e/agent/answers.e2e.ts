import { expectAccessible } from '../support/accessibility.ts'
import { openMeeting, seedDocument, seedMeeting } from '../support/meetings.ts'
import { signIn } from '../support/signIn.ts'
import { expect, test } from '../support/test.ts'
import { usageEvents } from '../support/usageEvents.ts'
import { agentPanel, followCitation, roundsSeenBy, STREAM } from './panel.ts'

test('a meeting, a project and the library are asked about, and a citation leads to its moment', async ({
  page,
  kelo,
  backend,
}) => {
  const app = await kelo.launch()
  const planning = await seedMeeting(kelo, app, { title: 'Планёрка', project: 'Альфа' })
  const retro = await seedMeeting(kelo, app, { title: 'Ретро', project: 'Бета' })
  await signIn(page, app, backend.addAccount({ hasCloudConsent: true }))
  const panel = agentPanel(page)
  await panel.open()

  await panel.ask('Когда релиз?')
  await expect(panel.last).toContainText('Ответ на вопрос «Когда релиз?».')
  expect(await followCitation(panel.button('Планёрка · 00:04'))).toContain('релиз будет в пятницу')

  // Following the citation has opened «Планёрка», so this question is about that meeting alone
  // without the scope having been chosen.
  await panel.ask('Что с бюджетом?')
  // The name ends in a dash where the earlier citation had 00:04: this source is given without a
  // moment.
  await expect(panel.last.getByRole('button', { name: /^Планёрка · .+ · —$/ })).toBeVisible()

  await page.getByRole('button', { name: 'Бета', exact: true }).click()
  await panel.ask('Какие сроки?')
  await expect(panel.last.getByRole('button', { name: 'Ретро · 00:07' })).toBeVisible()

  // A set counts several fragments of one meeting once and ignores their order.
  const rounds = roundsSeenBy(backend).map(({ scope, meetingId, fragments, history }) => ({
    scope,
    meetingId,
    sources: fragments && new Set(fragments.map((fragment) => fragment.meetingId)),
    earlier: history?.length,
  }))
  // `toEqual` treats an undefined property as absent, so an entry without `sources` says that the
  // round had no fragments, and one without `meetingId` that it named no meeting. `earlier` grows
  // by one with each turn already answered.
  expect(rounds).toEqual([
    { scope: 'whole-base', sources: new Set([planning.id, retro.id]), earlier: 0 },
    { scope: 'meeting', meetingId: planning.id, earlier: 1 },
    { scope: 'project', sources: new Set([retro.id]), earlier: 2 },
  ])
  // A question about one meeting carries its transcript in `context`, with speaker names, in place
  // of fragments.
  expect(roundsSeenBy(backend)[1]?.context).toContain('Спикер 2: да релиз будет в пятницу')

  // Waits until no answer is still being written out, so that the check sees the finished panel.
  await expect(panel.rail.locator('[aria-busy=true]')).toHaveCount(0)
  await expectAccessible(panel.rail)
})

test('a question searches again three times, can be stopped, and is never reported by its words', async ({
  page,
  kelo,
  backend,
}) => {
  const pageLog: string[] = []
  // Listens from before the launch, so that lines logged during the start are searched too.
  page.on('console', (line) => pageLog.push(line.text()))
  const app = await kelo.launch()
  // Twelve documents of three paragraphs, each paragraph over 840 characters, come to more than
  // 30,000. That is well above the 20,000 allowed for a context below, so the limit is really put
  // to work.
  for (const project of ['А', 'Б', 'В', 'Г']) {
    for (const topic of ['бюджет', 'договор', 'релиз']) {
      const text = [1, 2, 3].map((n) => `${topic} ${n} ${'подробности '.repeat(70)}`).join('\n\n')
      await seedDocument(kelo, app, { title: `${project} ${topic}`, text, project })
    }
  }
  await signIn(page, app, backend.addAccount({ hasCloudConsent: true }))
  const panel = agentPanel(page)
  await panel.open()

  // Each of these replies asks for another search, so one question makes four rounds. The fourth
  // is answered by the live stream, which leaves time to see the panel searching.
  backend.agent.reply(...['договор', 'релиз', 'бюджет'].map((query) => ({ search: [query] })))
  const lastRound = backend.agent.live()
  await panel.ask('Какой бюджет?')
  await backend.waitForRequest(STREAM, 4)
  await expect(panel.last).toContainText('Ищу ещё…')
  await expectAccessible(panel.last)
  lastRound.send({ delta: 'Секретный ' }, { delta: 'итог' }, { done: true, citation: [] })
  await expect(panel.last).toContainText('Секретный итог')

  const rounds = roundsSeenBy(backend)
  expect(rounds.map(({ toolCalling }) => toolCalling?.round)).toEqual([0, 1, 2, 3])
  // The first round is left out. In the others the headers in the context have to agree with the
  // list of fragments in number, title, order and length, as `toMatchObject` compares the length
  // of arrays too.
  for (const { context = '', fragments = [] } of rounds.slice(1)) {
    const headers = [...context.matchAll(/^\[Fragment (\d+) — Note: (.+)]$/gm)]
    expect(headers.map(([, n, title]) => ({ n: Number(n), title }))).toMatchObject(
      fragments.map(({ n, title }) => ({ n, title })),
    )
    expect(context.length).toBeLessThanOrEqual(20_000)
  }
  // The lower bound shows that the context was filled up to near its limit, and did not stay below
  // it for lack of finds.
  expect(rounds.at(-1)?.context?.length).toBeGreaterThan(18_000)

  // This stream never sends `done`, so the turn is still being answered when it is stopped.
  const stalled = backend.agent.live()
  await panel.ask('А договор?')
  stalled.send({ delta: 'Начало ответа' })
  await expect(panel.last).toContainText('Начало ответа')
  await panel.button('Остановить').click()
  await expect(panel.last).toContainText('Остановлено пользователем')
  // Stopping has to end the connection itself, not merely the display of the answer.
  await (await backend.waitForRequest(STREAM, 5)).closed

  // The pattern leaves out events that begin with `agent_panel`. The four that remain are one
  // question sent and answered, and one sent and stopped.
  await expect
    .poll(() => usageEvents(backend, /^agent_(?!panel)/))
    .toEqual([
      'agent_query_sent swift',
      'agent_answer_received swift base 3 true',
      'agent_query_sent swift',
      'agent_turn_stopped base answering',
    ])
  expect(backend.requests(STREAM)).toHaveLength(5)
  // The words cover the questions, the searches, the document titles and the answer. None may turn
  // up in usage events, the page's console or the app's log.
  expect(JSON.stringify([backend.events(), pageLog, kelo.log()])).not.toMatch(
    /бюджет|договор|релиз|Секретный/i,
  )
})

for (const locale of ['ru', 'en'] as const) {
  test(`every failure has its text and leaves nothing behind (${locale})`, async ({
    page,
    kelo,
    backend,
  }) => {
    const app = await kelo.launch({ locale })
    await signIn(page, app, backend.addAccount({ hasCloudConsent: true }))
    const panel = agentPanel(page, locale)
    const { errors } = panel.texts
    await panel.open()

    // Gives back a function, so that the refusal is set up just before the question it is meant
    // for.
    const refusal = (code: string) => () => backend.once(STREAM).answer(402, { code })
    // Leaves out codes that a bare refusal does not show under their own text.
    // `device_free_pool_exhausted`, for one, appears here in its `_unknown` wording and is listed
    // separately below.
    const ownTexts = Object.entries(errors).filter(
      ([code]) => !/^(consent_required|device_|network|generic)/.test(code),
    )
    // Pairs what goes wrong with the text the user should see. Going offline has to stay last,
    // because it lasts until `goOnline` and would mask any failure after it.
    const failures: (readonly [() => unknown, string])[] = [
      ...ownTexts.map(([code, text]) => [refusal(code), text] as const),
      [refusal('device_free_pool_exhausted'), errors.device_free_pool_exhausted_unknown],
      [
        refusal('device_free_agent_pool_exhausted'),
        errors.device_free_agent_pool_exhausted_unknown,
      ],
      [refusal('unheard_of'), errors.generic],
      [() => backend.agent.reply({ error: 'llm_unavailable' }), errors.llm_unavailable],
      [
        () => backend.once(STREAM).deliver({ cutAt: 45, reset: true }),
        errors.agent_stream_interrupted,
      ],
      [
        () => backend.agent.frames({ delta: 'abc' }, { done: true, citation: [], a: 'xyz' }),
        errors.agent_stream_interrupted,
      ],
      [backend.goOffline, errors.network],
    ]
    for (const [at, [arrange, text]] of failures.entries()) {
      arrange()
      await panel.field.fill(`Вопрос ${at}`)
      await page.keyboard.press('Enter')
      // Failed turns stay on the page, so the position of a failure in the list is also that of
      // its entry.
      await expect(panel.entries.nth(at).locator('.agent-error')).toHaveText(text)
    }
    expect(await app.bridge.kelo.listAgentConversations()).toEqual([])

    backend.goOnline()
    await panel.ask('А теперь?')
    await expect(panel.last).toContainText('Ответ на вопрос «А теперь?».')
  })
}

test('a hostile answer does nothing, and a long one is followed until the reader scrolls up', async ({
  page,
  kelo,
  backend,
}) => {
  const app = await kelo.launch()
  const meeting = await seedDocument(kelo, app, { title: 'Договор', text: 'Текст' })
  await signIn(page, app, backend.addAccount({ hasCloudConsent: true }))
  await openMeeting(page, app, meeting)
  const panel = agentPanel(page)
  await panel.open()
  const address = page.url()
  const requested: string[] = []
  // Listening on the context rather than the page also catches requests of a window that the
  // answer might open.
  page.context().on('request', (request) => requested.push(request.url()))

  const hostile = [
    '<script>document.title = "взлом"</script>',
    '<img src="/trap" onerror="document.title = \'взлом\'">',
    '![картинка](/trap.png)',
    '[скрипт](javascript:document.title=%22взлом%22)',
    '[сайт](https://example.com/trap)',
  ].join('\n\n')
  const citation = [{ meetingId: meeting.id, title: '<img src="/trap">', tc: '00:01' }]
  backend.agent.reply({ answer: hostile, citation })
  await panel.ask('Что тут?')
  // Until its last character is revealed, a link is drawn as plain text.
  await expect(panel.last.locator('.agent-answer')).toHaveAttribute('aria-busy', 'false')
  await panel.last.getByText('сайт').click()
  await panel.last.getByText('скрипт').click()
  await expect(panel.last.locator('script, img[src]')).toHaveCount(0)
  expect(await page.title()).not.toBe('взлом')
  // One page at the old address means that the clicks neither led the page away nor opened
  // another.
  expect(
    page
      .context()
      .pages()
      .map((open) => open.url()),
  ).toEqual([address])
  expect(requested.filter((url) => url.includes('trap'))).toEqual([])
  // The links were not handed to the system's browser either.
  expect((await app.host.seen()).openedUrls).toEqual([])

  const stream = backend.agent.live()
  // Forty lines ahead of the marker push it out of sight unless the panel scrolls along.
  const lines = (last: string) => ({ delta: `${'Строка\n\n'.repeat(40)}${last}\n\n` })
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await panel.ask('Подробнее')
  stream.send(lines('Середина'))
  await expect(panel.last.getByText('Середина')).toBeInViewport()

  // The wheel acts on what lies under the pointer, so the pointer is first moved over the
  // conversation.
  await panel.last.getByText('Середина').hover()
  await page.mouse.wheel(0, -10_000)
  await expect(panel.rail.getByText('Что тут?')).toBeInViewport()
  stream.send(lines('Конец'), { done: true, citation: [] })
  await expect(panel.last.getByText('Конец')).toBeAttached()
  await expect(panel.rail.getByText('Что тут?')).toBeInViewport()

  // A new question takes the reader back to the newest turn, although the list had been scrolled
  // up.
  await panel.ask('Спасибо')
  await expect(panel.last.getByText('Ответ на вопрос «Спасибо».')).toBeInViewport()
})
