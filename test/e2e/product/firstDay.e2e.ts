/*
 * Walks through a first day with the app from outside, as a user would, and then looks at where
 * the words and secrets of that day ended up. The long test registers, connects calendars,
 * records, corrects, summarises, asks and shares, restarts the app to find it all again, and
 * finally searches requests, server logs and files for what was typed. Its steps build on one
 * another, since each needs the meeting or the account left by those before. The shorter test does
 * the local part as a guest, with the backend offline.
 */
import fs from 'node:fs'
import path from 'node:path'
import type { Page } from '@playwright/test'
import { anEvent } from '../../support/calendar/events.ts'
import { writeSpeechWav } from '../../support/generatedModels/speechWav.ts'
import { agentPanel, followCitation, STREAM } from '../agent/panel.ts'
import { calendarScreen, openAddDialog, submitCalendar } from '../calendar/screen.ts'
import {
  answerMeetingSound,
  NEW_USER,
  setupRow,
  submitRegistration,
  typeCode,
} from '../firstRun/steps.ts'
import { answer, checklist, control, expectRingAt } from '../firstSteps/guidance.ts'
import { card, sidebar } from '../library/screen.ts'
import { meetingScreen } from '../meeting/screen.ts'
import { button } from '../support/controls.ts'
import { confirmImport, dropFile, floatingCard } from '../support/imports.ts'
import {
  FIRST_LINE_SEC,
  prepareCapture,
  recordUntil,
  stopRecording,
  typeNotes,
  WHOLE_SCRIPT_SEC,
} from '../support/recording.ts'
import { expect, test } from '../support/test.ts'
import { filesAsSinks, placesOf, type Sink } from './leaks.ts'
import { watchPage } from './watch.ts'

// Words that nothing else in Kelo says, so that each can be followed to wherever it goes.
const TITLE = 'Александрит'
const NOTE = 'хризоберилл'
/**
 * Typed into the transcript by hand and never spoken, so finding it later proves that the edit was
 * kept, indexed and passed on.
 */
const CORRECTION = 'турмалин'
const SPEAKERS = ['Аполлинария', 'Евстигней'] as const
const SPOKEN = 'обсудим бюджет'
/**
 * The question contains the correction, so asking it sends that word to the agent by itself.
 */
const QUESTION = `Когда будет ${CORRECTION}?`
const EVENT = 'Лазуритовый совет'
const INVITEE = 'invitee-7Qx@example.org'
const USER = { ...NEW_USER, password: 'Obsidian-4471-Zircon' }

const heading = (page: Page, name: string) => page.getByRole('heading', { level: 1, name })

/**
 * Title and notes are entered while the recording runs, and recordUntil then waits for the given
 * second of it before the stop.
 */
async function record(page: Page, seconds: number, notes = '') {
  await prepareCapture(page)
  await control(page, 'record').click()
  await page.getByLabel('название встречи').fill(TITLE)
  await typeNotes(page, notes)
  await recordUntil(page, seconds)
  await stopRecording(page)
}

async function openFromLibrary(page: Page, title: string) {
  await sidebar(page).getByRole('button', { name: 'Все записи' }).click()
  // The long timeout is for the card to appear after a recording or an import. The click lands
  // near the card's corner instead of its centre.
  await card(page, title).click({ timeout: 60_000, position: { x: 12, y: 12 } })
  await expect(heading(page, title)).toBeVisible()
}

async function openBySearch(page: Page, word: string, title: string) {
  await control(page, 'search').click()
  await page.getByRole('search').getByRole('textbox').fill(word)
  // Given a list, toHaveText also checks the number of hits, so the word must lead to this one
  // title and no other.
  await expect(page.locator('.search-hit-title')).toHaveText([title])
  await page.locator('.search-fragment').click()
  await expect(heading(page, title)).toBeVisible()
}

test('a new user gets through the first day, and nothing goes where it should not', async ({
  kelo,
  page,
  backend,
  models,
  calendars,
}) => {
  test.setTimeout(300_000)
  // Watching begins before the launch, so that errors and log lines from the very first load are
  // collected too.
  const seen = await watchPage(page)
  const screen = meetingScreen(page)
  const { tab, editor, dialogButton, speakerNames } = screen
  const calendar = calendarScreen(page)
  const panel = agentPanel(page)
  // The event began a minute ago, so the recording made below starts after it and can be matched
  // to it.
  const event = { title: EVENT, start: Date.now() - 60_000, attendees: [{ email: INVITEE }] }
  const { request: dav } = await calendars.account([anEvent(event)])
  const feed = await calendars.feed()
  const first = await kelo.launch({ settings: 'first run', env: models.env })

  await test.step('register and download the models', async () => {
    await button(page, 'Создать аккаунт').click()
    await submitRegistration(page, USER)
    await expect(page.getByText(`Код отправлен на ${USER.email}`)).toBeVisible()
    await typeCode(page, backend.account(USER.email).mailedCode)
    await answerMeetingSound(page, 'granted')
    await setupRow(page, 'Модели').getByRole('button', { name: 'Скачать' }).click()
    await expect(setupRow(page, 'Модели')).toContainText('Скачаны и работают на устройстве')
    await button(page, 'Начать').click()
  })

  await test.step('follow the demo', async () => {
    // The ring must have reached a mark before that mark is clicked, so the second round passes
    // only if the first click has moved the guidance on.
    for (const mark of ['demo', 'demo-play']) {
      await expectRingAt(page, mark)
      await control(page, mark).click()
    }
    await expect(page.getByRole('img', { name: 'Первые шаги: 1 из 3' })).toBeVisible()
    await control(page, 'demo-play').click()
  })

  await test.step('connect a calendar of each kind', async () => {
    await calendar.open()
    await openAddDialog(page)
    await submitCalendar(page, dav, 'Работа')
    await expect(calendar.block(EVENT).first()).toBeVisible()
    await openAddDialog(page)
    await submitCalendar(page, feed.request, 'Дом')
    await expect(page.getByRole('dialog')).toBeHidden()
  })

  await test.step('record during the event, name the speakers and correct a word', async () => {
    await record(page, WHOLE_SCRIPT_SEC, `!${NOTE}`)
    await openFromLibrary(page, TITLE)
    await expect(page.locator('.event-chip')).toContainText(EVENT)
    await tab('Транскрипт').click()
    // The names show up once the transcript is ready, hence the minute. There must be exactly two,
    // because the loop fills them by position.
    await expect(speakerNames).toHaveCount(2, { timeout: 60_000 })
    for (const [index, name] of SPEAKERS.entries()) {
      await speakerNames.nth(index).fill(name)
      await page.keyboard.press('Enter')
      await expect(editor('Транскрипт')).toContainText(name)
    }
    // Makes the line read «пятницу турмалин», the pair that the second launch looks for in the
    // transcript.
    await screen.typeAfter(/пятницу/, ` ${CORRECTION}`)
  })

  await tab('Саммари').click()
  await screen.button('Сгенерировать').click()
  await expect(page.getByRole('dialog', { name: /Отправить текст записей/ })).toBeVisible()
  // Counted while the consent dialog is still open. With a count of 7, requests 0 to 6 are later
  // labelled as sent before consent, and the next one is not.
  const requestsBeforeConsent = backend.requests().length
  await dialogButton('Согласен, сделать саммари').click()
  await expect(editor('Саммари')).toContainText(NOTE)

  await openBySearch(page, CORRECTION, TITLE)

  await test.step('ask the agent and follow its citation', async () => {
    await sidebar(page).getByRole('button', { name: 'Все записи' }).click()
    await panel.open()
    await panel.ask(QUESTION)
    // The cited moment may fall on 00:03, 00:04 or 00:05, as the recognised start of a line can
    // shift a little.
    const citation = panel.button(new RegExp(`^${TITLE} · 00:0[345]$`))
    expect(await followCitation(citation)).toContain(CORRECTION)
  })

  await test.step('share the results', async () => {
    await button(page, 'Поделиться итогами встречи с участниками').click()
    await dialogButton('Создать письмо').click()
    await dialogButton('Готово').click()
    const { clipboard, openedUrls } = await first.host.seen()
    expect(clipboard).toMatchObject([{ text: expect.stringContaining(NOTE) }])
    expect(openedUrls.map((url) => new URL(url).searchParams.get('to'))).toEqual([INVITEE])
    // The notes travel by clipboard, so the link that opens the letter must name the recipient and
    // carry none of the content.
    expect(placesOf([CORRECTION, NOTE], [['link', openedUrls.join()]])).toEqual([])
  })

  // The share event has to arrive before the app quits, or it might be missing from the requests
  // examined at the end. The names are joined, so this looks for a piece of one string.
  await expect
    .poll(() =>
      backend
        .events()
        .map(({ name }) => name)
        .join(),
    )
    .toContain('share')
  await first.quit()
  const second = await kelo.launch({ env: models.env })

  await test.step('find everything again', async () => {
    await expect(checklist(page)).toContainText('Что ещё есть в Кело')
    await calendar.open()
    await expect(calendar.block(EVENT).first()).toBeVisible()
    await openBySearch(page, CORRECTION, TITLE)
    await expect(page.locator('.event-chip')).toContainText(EVENT)
    await expect(page.getByText(/^Черновик письма подготовлен/)).toBeVisible()
    await tab('Транскрипт').click()
    // The order matters here: first speaker, the spoken words, second speaker, then the corrected
    // line, so swapped names would fail.
    await expect(editor('Транскрипт')).toContainText(
      new RegExp(`${SPEAKERS[0]}.*${SPOKEN}.*${SPEAKERS[1]}.*пятницу ${CORRECTION}`),
    )
    await tab('Заметки').click()
    await expect(editor('Заметки')).toContainText(NOTE)
    await tab('Саммари').click()
    await expect(editor('Саммари')).toContainText(NOTE)
    await panel.open()
    await panel.button('История чатов').click()
    await page.getByText(QUESTION).click()
    await expect(panel.last).toContainText(`Ответ на вопрос «${QUESTION}».`)
  })

  const storage = await page.evaluate(() => JSON.stringify(localStorage))
  await second.quit()
  expect(seen.errors).toEqual([])
  expect(seen.origins.size).toBe(1)

  await test.step('nothing has leaked', async () => {
    // Each request becomes three sinks, with the authorization header taken out of the other
    // headers. A token found in its proper place is then reported as such, and one found in a URL
    // or another header is not excused.
    const sent = backend.requests().flatMap(({ route, url, headers, body }, index): Sink[] => [
      [
        `${route}${index < requestsBeforeConsent ? ', before consent' : ''}`,
        JSON.stringify(body ?? ''),
      ],
      ['authorization', headers.authorization ?? ''],
      ['address or header', JSON.stringify([url, { ...headers, authorization: '' }])],
    ])
    const outside: Sink[] = [
      ...sent,
      ['model host', JSON.stringify(models.requests)],
      ['feed server', JSON.stringify((await calendars.feedServer()).requests)],
      ['CalDAV server', (await calendars.radicale()).log()],
      ['main log', kelo.log()],
      ['page log', seen.log.join('\n')],
      ...filesAsSinks(path.join(kelo.userData, 'logs')),
    ]
    // Adds what stays on the device: every file in the scratch folder and the page's local
    // storage. Content may be stored there, but passwords and tokens may not, which is why the two
    // lists are checked for different words.
    const anywhere: Sink[] = [...outside, ...filesAsSinks(kelo.scratch('')), ['page', storage]]

    const content = [TITLE, NOTE, CORRECTION, SPOKEN, ...SPEAKERS]
    // The labels lack «, before consent», so this also shows that no content was sent before the
    // user agreed. The counts that follow hold each route to a single request.
    expect(placesOf(content, outside)).toEqual(['POST /agent', STREAM])
    expect([backend.requests('POST /agent').length, backend.requests(STREAM).length]).toEqual([
      1, 1,
    ])
    // The check above passes if just one of its words is in each place. This one asks for the
    // corrected word alone, so both requests must have used the edited transcript.
    expect(placesOf([CORRECTION], outside)).toEqual(['POST /agent', STREAM])
    expect(placesOf([EVENT, INVITEE], outside)).toEqual([])
    expect(placesOf([USER.password], anywhere)).toEqual(['POST /auth/register, before consent'])
    // Tokens may appear in the body of a refresh and in the authorization header, but in no log,
    // file or page storage.
    expect(placesOf(backend.issuedTokens(), anywhere)).toEqual([
      'POST /auth/refresh',
      'authorization',
    ])
    expect(placesOf([feed.token], anywhere)).toEqual(['feed server'])
    expect(placesOf([dav.password], anywhere)).toEqual([])
  })
})

test('a guest records, imports, edits and searches with no backend at all', async ({
  kelo,
  page,
  backend,
}) => {
  const seen = await watchPage(page)
  const { tab, editor, typeAfter } = meetingScreen(page)
  // Goes offline before the launch, so even the first request fails. The resulting «fetch failed»
  // errors are the only ones forgiven at the end.
  backend.goOffline()
  await kelo.launch({ settings: 'first run' })
  await button(page, 'Продолжить без аккаунта').click()
  await answerMeetingSound(page, 'granted')
  await button(page, 'Начать').click()
  await expectRingAt(page, 'demo')
  await answer(page, 'Пропустить')

  await record(page, FIRST_LINE_SEC)
  await openFromLibrary(page, TITLE)
  await expect(floatingCard(page)).toBeHidden({ timeout: 60_000 })
  await tab('Транскрипт').click()
  await typeAfter(/бюджет/, ` ${CORRECTION}`)

  await sidebar(page).getByRole('button', { name: 'Все записи' }).click()
  const script = [{ at: 1, voice: 0, text: 'нужно проверить договор' }]
  await dropFile(page, writeSpeechWav(kelo.scratch('call.wav'), script))
  await confirmImport(page)
  await openFromLibrary(page, 'call')
  fs.writeFileSync(kelo.scratch('memo.md'), `Купить ${NOTE}`)
  await dropFile(page, kelo.scratch('memo.md'))
  await confirmImport(page)
  await expect(heading(page, 'memo')).toBeVisible()

  // One search for each way in: imported speech, an imported document and a word typed into a
  // transcript. The last leaves the recorded meeting open for the check that follows.
  await openBySearch(page, 'проверить договор', 'call')
  await openBySearch(page, NOTE, 'memo')
  await openBySearch(page, CORRECTION, TITLE)
  await expect(editor('Транскрипт')).toContainText(SPOKEN)
  expect(seen.errors.filter((error) => !error.includes('fetch failed'))).toEqual([])
})
