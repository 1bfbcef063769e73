import fs from 'node:fs'
import path from 'node:path'
import type { Meeting } from '@kelo/shared-types'
import type { Page } from '@playwright/test'
import { anEvent, type TestAttendee } from '../../support/calendar/events.ts'
import type { TestCalendars } from '../../support/calendar/testCalendars.ts'
import { lastWeek } from '../calendar/screen.ts'
import { meetingScreen, refuseEdits } from '../meeting/screen.ts'
import { expectAccessible } from '../support/accessibility.ts'
import { pressKeys } from '../support/controls.ts'
import type { RunningKelo } from '../support/kelo.ts'
import { openMeeting, seedDocument, seedMeeting, storedMeeting } from '../support/meetings.ts'
import { signIn } from '../support/signIn.ts'
import { expect, test } from '../support/test.ts'
import { usageEvents } from '../support/usageEvents.ts'

/**
 * The calendar account's user name, which counts as the user's own address: as an attendee it is
 * left out of the recipients.
 */
const LOGIN = 'login@example.org'
const BORIS: TestAttendee = { email: 'boris@example.org', name: 'Борис Ильин' }
/**
 * Without an answer she starts unticked, while Boris, who has no answer set here, is shown as
 * coming.
 */
const VERA: TestAttendee = { email: 'vera@example.org', name: 'Вера Ким', answer: 'NEEDS-ACTION' }

/** Reads an event with these attendees from a CalDAV server, and links the meeting to it. */
async function invite(
  { bridge }: RunningKelo,
  calendars: TestCalendars,
  { id: meetingId }: Meeting,
  attendees: TestAttendee[],
) {
  const events = [anEvent({ uid: 'event', start: Date.now(), attendees })]
  const { keloCalendar } = bridge
  const { connectionId } = await calendars.connectAccount(keloCalendar, events, { username: LOGIN })
  await keloCalendar.linkMeeting({ meetingId, connectionId, eventId: 'event' })
}

/**
 * Adds the sharing controls to those of the meeting screen, from which dialogButton, typeAfter and
 * speakerNames come. The mail list is looked up inside the dialog, the mark on the whole page.
 */
function shareScreen(page: Page) {
  const dialog = page.getByRole('dialog')
  return {
    ...meetingScreen(page),
    dialog,
    shareButton: page.getByRole('button', { name: 'Поделиться итогами встречи с участниками' }),
    mark: page.getByText(/^Черновик письма подготовлен/),
    mailClient: dialog.getByRole('combobox', { name: 'Почта' }),
  }
}

test('a summary goes to the invitees by keyboard alone, and the share outlasts a restart', async ({
  page,
  kelo,
  backend,
  calendars,
}) => {
  const { dialog, shareButton, mark, mailClient, dialogButton } = shareScreen(page)
  const account = backend.addAccount()
  let app = await kelo.launch()
  const note = await seedDocument(kelo, app, { title: 'Смета', text: 'Текст' })
  await app.bridge.kelo.saveSummary({ meetingId: note.id, summaryMd: '## Решили\n- **Кварц**' })

  await test.step('a guest is asked to sign in', async () => {
    await page.reload()
    await openMeeting(page, app, note)
    await shareButton.click()
    await dialogButton('Войти').click()
    await expect(page.locator('.app[data-gate=signIn]')).toBeVisible()
    await signIn(page, app, account)
  })

  await test.step('without an event there is nobody to write to', async () => {
    await openMeeting(page, app, note)
    await expect(shareButton).toBeDisabled()
    await expect(shareButton).toHaveAccessibleDescription(/^Привяжите встречу к событию/)
    // Unlike click(), press() does not wait for the button to be enabled, so the key is really
    // tried and must open nothing.
    await shareButton.press('Enter')
    await expect(dialog.or(mark)).toHaveCount(0)
  })

  // Of the five attendees the room, the account's address and the calendar login drop out. Boris
  // and Vera are left, and only he is ticked, hence 1 of 2.
  const room = { email: 'room@example.org', name: 'Переговорная', isRoom: true }
  await invite(app, calendars, note, [
    VERA,
    room,
    { email: account.email },
    { email: LOGIN },
    BORIS,
  ])
  // His calendar, which does not make him the user.
  await calendars.connectFeed(app.bridge.keloCalendar, [], { username: BORIS.email })
  await page.reload()
  await openMeeting(page, app, note)

  await shareButton.press('Enter')
  await expect(dialog.getByRole('region', { name: 'Кому · 1 из 2' })).toMatchAriaSnapshot(`
    - checkbox "Борис Ильин boris@example.org придёт" [checked]
    - checkbox "Вера Ким vera@example.org не ответил" [checked=false]
  `)
  await expect(dialogButton('Закрыть')).toBeFocused()
  await expect(mailClient).toHaveText('Яндекс Почта')
  await expectAccessible(dialog)
  // Three steps back from the close button reach the mail list. Enter opens it, and Escape must
  // close the list alone, since the next keys go on in the same dialog: Enter opens it again, two
  // steps down pick Mail.ru, and two tabs forward reach the button that makes the draft.
  await pressKeys(page, 'Shift+Tab', 'Shift+Tab', 'Shift+Tab', 'Enter', 'Escape')
  await pressKeys(page, 'Enter', 'ArrowDown', 'ArrowDown', 'Enter', 'Tab', 'Tab', 'Enter')

  await expect(dialog).toHaveAccessibleName('Черновик открыт в Mail.ru')
  await expect(dialog.getByRole('listitem')).toHaveText([/\(⌘V\)/, 'Проверьте письмо и отправьте'])
  await expect(dialogButton('Скопировать ещё раз')).toBeFocused()
  await expectAccessible(dialog)
  await pressKeys(page, 'Tab', 'Enter')
  await expect(shareButton).toBeFocused()
  await expect(mark).toHaveText(/для 1 участника$/)

  const { clipboard, openedUrls } = await app.host.seen()
  // The link carries the recipient and the subject and no other parameter; the letter itself
  // travels by the clipboard.
  expect(openedUrls.map((url) => Object.fromEntries(new URL(url).searchParams))).toEqual([
    { to: BORIS.email, subject: expect.stringMatching(/^Итоги встречи «Смета» - \d/) },
  ])
  expect(clipboard).toEqual([
    {
      html: expect.stringMatching(/Коллеги, привет!.*«Смета».*<strong>Кварц<\/strong>/s),
      text: expect.stringContaining('\n\nРешили\n\n- Кварц\n\n'),
    },
  ])

  // The events may arrive late, so they are polled. The attempt without an event counts as opened
  // too, though no dialog came.
  await expect
    .poll(() => usageEvents(backend, /^share_/))
    .toEqual([
      'share_opened guest',
      'share_guest_signin',
      'share_opened no_event',
      'share_opened ready',
      'share_draft_opened mailru summary',
    ])
  expect(JSON.stringify(backend.requests())).not.toMatch(/Смета|Кварц|example\.org/)

  await app.quit()
  // The same profile starts again: the mark, the earlier draft and the choice of Mail.ru must have
  // outlived the process.
  app = await kelo.launch()
  await openMeeting(page, app, note)
  await expect(mark).toHaveText(/для 1 участника$/)
  await shareButton.click()
  await expect(mailClient).toHaveText('Mail.ru')
  await expect(dialog).toContainText('Черновик уже готовился')
  // Opening a meeting from outside closes the dialog, even when it is the meeting being shared.
  await app.host.push('kelo:openMeeting', note.id)
  await expect(dialog).toBeHidden()
})

test('the transcript is shared as just corrected, and failures lose no choice', async ({
  page,
  kelo,
  backend,
  calendars,
}) => {
  const screen = shareScreen(page)
  const { dialog, shareButton, mark, mailClient, dialogButton, typeAfter } = screen
  const app = await kelo.launch({ platform: 'win32' })
  const meeting = await seedMeeting(kelo, app)
  // Boris and Vera make 71. With so many, the mail link is expected to name no recipient, and
  // their addresses are copied separately.
  const crowd = Array.from({ length: 69 }, (_, n) => ({ email: `colleague.${n}@example.org` }))
  await invite(app, calendars, meeting, [...crowd, BORIS, VERA])
  await signIn(page, app, backend.addAccount())
  await openMeeting(page, app, meeting)
  const file = path.join(kelo.downloadsDir, 'Планёрка - расшифровка.txt')

  await test.step('a wrong guest is replaced by another, and she by a name typed in full', async () => {
    const speaker = screen.speakerNames.first()
    await speaker.click()
    await page.getByRole('option', { name: 'Вера Ким' }).click()
    await expect(screen.editor('Транскрипт')).toContainText('Вера Ким')
    await speaker.click()
    // Vera is the current name and the 69 colleagues have none, so Boris is the one guest left to
    // offer.
    await expect(page.getByRole('option')).toHaveText(['Борис Ильин'])
    await page.keyboard.press('Escape')
    await speaker.press('ControlOrMeta+A')
    await page.keyboard.type('Бор')
    await pressKeys(page, 'ArrowDown', 'Enter')
    await expect(speaker).toHaveValue('Борис Ильин')
  })
  await screen.speakerNames.first().fill('Анна')
  await page.keyboard.press('Enter')
  await expect(screen.editor('Транскрипт')).toContainText('Анна')

  await test.step('a correction that cannot be saved holds the dialog back', async () => {
    // Edits are refused until allowEdits() is called. The words typed meanwhile must survive, as
    // the saved file is checked for them further down.
    const allowEdits = refuseEdits(kelo)
    await typeAfter(/пятницу/, ' вечером')
    await shareButton.click()
    await expect(screen.alert).toBeVisible()
    await expect(dialog).toHaveCount(0)
    allowEdits()
  })

  // Typed just before the click, so the dialog has to take in this correction first for it to
  // reach the file.
  await typeAfter(/спасибо/, ' всем')
  await shareButton.click()
  await dialog.getByText('Вера Ким').click()
  await mailClient.click()
  await page.getByRole('option', { name: 'Почтовая программа' }).click()

  await test.step('Downloads is missing, then the link is refused', async () => {
    // rmdirSync removes only an empty folder. Without the folder the transcript cannot be written,
    // and the clipboard must stay empty after that failure.
    fs.rmdirSync(kelo.downloadsDir)
    await dialogButton('Создать письмо').click()
    await expect(dialog.getByRole('alert')).toHaveText(/^Не удалось сохранить расшифровку/)
    await expectAccessible(dialog)
    expect((await app.host.seen()).clipboard).toEqual([])

    fs.mkdirSync(kelo.downloadsDir)
    // Now the file and the copy succeed and the link fails. A failed link must neither mark the
    // meeting as shared nor store the mail client.
    await app.host.change({ failing: ['openUrl'] })
    await dialogButton('Создать письмо').click()
    await expect(dialog.getByRole('alert')).toHaveText(/^Не удалось открыть почтовую программу/)
    expect((await app.host.seen()).clipboard).toHaveLength(1)
    await expect(dialog).toContainText('Кому · 71 из 71')
    await expect(mark).toHaveCount(0)
    expect((await storedMeeting(app, meeting))?.lastSharedAt).toBeUndefined()
    expect(kelo.settings().shareMailClient).toBeUndefined()
  })

  await app.host.change({ failing: [] })
  await dialogButton('Создать письмо').click()
  await expect(dialog.getByRole('listitem')).toHaveText([/\(Ctrl\+V\)/, /^Приложите/, /^Проверьте/])
  expect(fs.readFileSync(file, 'utf8')).toMatch(/\nАнна:\n.*пятницу вечером.*спасибо всем/s)
  await dialogButton('Скопировать адреса получателей').click()
  await dialogButton('Скопировать ещё раз').click()
  await dialogButton('Открыть папку с файлом').click()
  await expect.poll(async () => (await app.host.seen()).shownFiles).toEqual([file])
  await page.keyboard.press('Escape')
  await expect(shareButton).toBeFocused()

  await shareButton.click()
  await dialogButton('Скопировать текст').click()
  await expect(dialog).toHaveAccessibleName('Текст письма скопирован')

  const { clipboard, openedUrls } = await app.host.seen()
  // Skips the letter copied before the refused link. The rest follow the clicks: the letter of the
  // successful try, the addresses, the letter again, and the text copied from the reopened dialog.
  const [, letter, addresses, again, copied] = clipboard
  expect(openedUrls).toEqual([expect.stringMatching(/^mailto:\?subject=[^&]+$/)])
  expect(addresses).toEqual({ text: [...crowd, BORIS, VERA].map(({ email }) => email).join(', ') })
  expect(again).toEqual(letter)
  expect(copied?.text).toMatch(/^Кому: colleague\.0@example\.org, /)
  expect(fs.readdirSync(kelo.downloadsDir)).toEqual([path.basename(file)])
  expect(kelo.log()).toContain('Kelo share: prepare failed (app): file_write_failed')
  expect(kelo.log()).not.toMatch(/Планёрка|colleague|mailto/)
})

test('when the organiser has moved a series, another event gives a past meeting its guests', async ({
  page,
  kelo,
  backend,
  calendars,
}) => {
  const { dialog, shareButton, dialogButton } = shareScreen(page)
  // One series under one uid, so a later call with another hour moves it instead of adding a
  // second.
  const weeklyAt = (hour: number) => [
    anEvent({
      title: 'Ретро',
      uid: 'series',
      start: lastWeek(1, hour),
      attendees: [BORIS],
      lines: ['RRULE:FREQ=WEEKLY'],
    }),
  ]
  const app = await kelo.launch()
  const { keloCalendar } = app.bridge
  const { setEvents, connectionId } = await calendars.connectFeed(keloCalendar, weeklyAt(10))
  const startedAtMs = lastWeek(1, 10)
  // Started at the very time of the occurrence, the meeting gets its event without a call to
  // linkMeeting.
  const meeting = await seedMeeting(kelo, app, { title: 'Разбор', startedAtMs, upTo: 'text' })
  expect(meeting.calendarEventTitle).toBe('Ретро')
  await setEvents(weeklyAt(15))
  // The series is now at 15:00, while the meeting was linked to the occurrence at 10:00.
  await keloCalendar.refresh({ connectionId })
  await signIn(page, app, backend.addAccount())

  await openMeeting(page, app, meeting)
  await shareButton.click()
  await expect(dialog).toContainText('Событие изменилось')
  await expectAccessible(dialog)
  await dialogButton('Выбрать другое событие').click()
  await page.getByRole('option', { name: '15:00–16:00 Ретро' }).click()
  await dialogButton('Привязать').click()
  await expect(dialog.getByRole('checkbox', { name: 'Борис Ильин' })).toBeChecked()
  await page.keyboard.press('Escape')
  await expect(shareButton).toBeFocused()
})

test('neither a request nor a title can reach beyond the invitees and Downloads', async ({
  kelo,
  calendars,
}) => {
  const app = await kelo.launch()
  const title = '../CON.x\r\nBcc: e@evil.example&bcc=e <img src=x>'
  const meeting = await seedMeeting(kelo, app, { title, upTo: 'text' })
  await invite(app, calendars, meeting, [BORIS])
  const { keloShare } = app.bridge
  // Goes to the bridge without the dialog, so the checks on recipients cannot rest on what the
  // page offers.
  const request = (...recipients: string[]) => ({ meetingId: meeting.id, recipients })
  const prepare = (...recipients: string[]) =>
    keloShare.prepare({
      ...request(...recipients),
      includeSummary: false,
      includeTranscript: true,
      client: 'app',
    })

  const refusal = { ok: false, code: 'recipient_not_invitee' }
  expect(await prepare(BORIS.email, 'e@evil.example')).toEqual(refusal)
  expect(await keloShare.copyAddresses(request(LOGIN))).toEqual(refusal)
  // An address with something added is malformed, not merely uninvited, so the call rejects
  // instead of returning a refusal.
  for (const tail of ['\r\nBcc: e@evil.example', '?bcc=e@evil.example']) {
    await expect(prepare(BORIS.email + tail)).rejects.toThrow('invalid kelo:share:prepare request')
  }
  expect(await app.host.seen()).toMatchObject({ clipboard: [], openedUrls: [] })
  expect(fs.readdirSync(kelo.downloadsDir)).toEqual([])
  expect((await storedMeeting(app, meeting))?.lastSharedAt).toBeUndefined()

  await prepare(BORIS.email)
  const { clipboard, openedUrls } = await app.host.seen()
  expect(openedUrls).toEqual([
    expect.stringMatching(/^mailto:boris%40example\.org\?subject=[^&]+$/),
  ])
  expect(openedUrls[0]).not.toMatch(/%0[AD]/)
  expect(clipboard[0]?.html).toContain('&amp;bcc=e &lt;img src=x&gt;')
  // The path steps, line break, colon and angle brackets are gone from the name, and CON.x has an
  // underscore before it.
  expect(fs.readdirSync(kelo.downloadsDir)).toEqual([
    '_CON.x Bcc e@evil.example&bcc=e img src=x - расшифровка.txt',
  ])
  expect(kelo.log()).not.toContain('evil')
})
