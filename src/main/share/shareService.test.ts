/*
 * Drives the share service from its outer interface, with a scripted desktop, temporary folders
 * and spies in place of the real surroundings. setUp builds the service around a single meeting
 * and hands back what a test needs to call it and to see its traces. The first tests follow an
 * event's guests through the user's own addresses to the list that is offered. The later ones send
 * requests through prepare and compare the clipboard, the opened links, the saved files, the share
 * mark and the tracked events.
 */
import fs from 'node:fs'
import path from 'node:path'
import type { Meeting } from '@kelo/shared-types'
import type {
  CalendarOccurrenceAttendee,
  ShareAttendee,
  SharePrepareRequest,
} from '@kelo/validation'
import { expect, test, vi } from 'vitest'
import { openTestStore } from '../../../test/support/archive/testStores.ts'
import { aMeeting } from '../../../test/support/builders.ts'
import { addConnection, anEvent } from '../../../test/support/facade/cachedEvents.ts'
import { createScriptedDesktop } from '../../../test/support/shell/scriptedDesktop.ts'
import { tempDir } from '../../../test/support/tempDir.ts'
import type { CalendarSecret } from '../calendar/connections/connectionStore.ts'
import { createEventCache, toWindow } from '../calendar/eventCache.ts'
import { createOwnAddresses } from '../calendar/ownAnswer.ts'
import { createSettings } from '../settings/settings.ts'
import { resolveDryRunDir } from './delivery.ts'
import { createShareIpcDeps, type ShareDeps } from './shareService.ts'

const ATTENDEES: CalendarOccurrenceAttendee[] = [
  { email: 'no@example.com', responseStatus: 'declined' },
  { email: ' boris@example.com ', name: ' Борис ', responseStatus: 'accepted' },
  { email: 'silent@example.com', responseStatus: 'needsAction' },
  { email: 'NO@example.com', name: 'Twice', responseStatus: 'accepted' },
  { email: 'room@example.com', responseStatus: 'accepted', kind: 'room' },
  { email: 'ME@example.com', responseStatus: 'accepted' },
  { email: 'login@example.com', responseStatus: 'accepted' },
  { email: `${'x'.repeat(250)}@example.com`, responseStatus: 'accepted' },
  { email: 'maybe@example.com', responseStatus: 'tentative' },
  { email: 'alla@example.com', responseStatus: 'accepted', kind: 'person' },
]
const FILE_NAME = 'Планёрка - расшифровка.txt'
/**
 * The capital L differs from the guest's spelling, so the login is recognised only if case is
 * ignored.
 */
const LOGIN = { connectionId: 'c', serverUrl: '', username: 'Login@example.com', password: '' }

const ownIn = (calendars: CalendarSecret[]) =>
  createOwnAddresses({ list: () => calendars }, () => 'me@example.com')

/**
 * The deps come last in the object below, so a test can replace any default, while changes alter
 * only the meeting.
 */
function setUp(changes: Partial<Meeting> = {}, deps: Partial<ShareDeps> = {}) {
  const meeting = aMeeting({ summaryMd: 'Решили всё', ...changes })
  const { desktop, user } = createScriptedDesktop()
  const downloads = tempDir()
  const [markShared, track] = [vi.fn(), vi.fn()]
  // The store knows a single meeting; any other id gives undefined, as for a meeting that is gone.
  const share = createShareIpcDeps({
    meetings: { get: (id) => (id === meeting.id ? meeting : undefined), markShared },
    events: { linkedEventAttendees: () => ATTENDEES, calendarsWithEventOf: () => [] },
    ownIn: ownIn([{ transport: 'caldav', ...LOGIN }]),
    desktop,
    downloadsDir: () => downloads,
    settings: createSettings(tempDir()),
    locale: () => 'ru',
    track,
    // Fixed, so that the share mark can be compared to the millisecond.
    now: () => new Date('2026-10-20T09:15Z'),
    ...deps,
  })
  // By default both recipients are valid: one is spelled in other capitals than in the event, and
  // the other has declined, which does not bar anyone from getting a letter.
  const prepare = (request: Partial<SharePrepareRequest> = {}) =>
    share.prepare({
      meetingId: meeting.id,
      recipients: ['BORIS@example.com', 'no@example.com'],
      includeSummary: true,
      includeTranscript: true,
      client: 'gmail',
      ...request,
    })
  // The events are the spy's live array, so a test can take them out before it acts and still see
  // the later calls.
  return { share, prepare, user, downloads, markShared, events: track.mock.calls }
}

// Within one status the order of the event remains, so Boris stays ahead of Alla. The accepted
// ones are suggested because both of the user's own entries say yes.
test('offers each person once, by their answer, and neither rooms nor the user', async () => {
  expect(await setUp().share.attendees('m1')).toEqual([
    { name: 'Борис', email: 'boris@example.com', status: 'accepted', suggested: true },
    { name: '', email: 'alla@example.com', status: 'accepted', suggested: true },
    { name: '', email: 'maybe@example.com', status: 'tentative', suggested: false },
    { name: '', email: 'silent@example.com', status: 'none', suggested: false },
    { name: '', email: 'no@example.com', status: 'declined', suggested: false },
  ])
})

type Answers = Record<string, CalendarOccurrenceAttendee['responseStatus']>

/**
 * Takes the place of an owner in the table below and makes the list of connections empty, although
 * the meeting still names its calendar.
 */
const UNREADABLE = 'while the calendars cannot be read'
const addressOf = (name: string) => (name.includes('@') ? name : `${name}@example.org`)
/**
 * Puts the owner's address into the path of the link, so 'work' gives
 * /work%40example.org/secret.ics. An empty owner stays empty, and the link then names nobody.
 */
const aFeed = (connectionId: string, owner: string) => {
  const url = `https://example.com/${encodeURIComponent(owner && addressOf(owner))}/secret.ics`
  return { transport: 'ics' as const, connectionId, url }
}

/**
 * Shortens the list to one line: a plus for a suggested person, then the part before the @, as in
 * "+anna vera".
 */
const shown = (people: ShareAttendee[]) =>
  people.map(({ email, suggested }) => (suggested ? '+' : '') + email.split('@')[0]).join(' ')

// Without a third value the meeting belongs to the CalDAV login; with one, to a calendar connected
// by a link that names this owner. Where the link names nobody and the user's known addresses are
// absent, anyone might be the user, so all are offered. They are ticked only if no one's answer is
// open: with anna accepted and work silent, the result is "anna work" without a plus.
test.each<[answers: Answers, offered: string, ownerInLink?: string]>([
  [{ 'ME@example.com': 'accepted', anna: 'accepted', vera: 'needsAction' }, '+anna vera'],
  [{ 'ME@example.com': 'needsAction', anna: 'accepted' }, 'anna'],
  [{ 'me+news@example.com': 'needsAction', anna: 'accepted' }, 'anna'],
  [{ 'ME@example.com': 'tentative', anna: 'accepted' }, 'anna'],
  [{ anna: 'accepted', vera: 'needsAction' }, '+anna vera'],
  // An invitation can claim a yes for one of the user's addresses.
  [{ 'me@example.com': 'accepted', 'login@example.com': 'needsAction', anna: 'accepted' }, 'anna'],
  [{ 'login+a@example.com': 'accepted', 'login@example.com': 'needsAction' }, ''],
  // In a calendar that is connected by its link, which may be a colleague's.
  [{ work: 'accepted', anna: 'accepted', vera: 'needsAction' }, '+anna vera', 'work'],
  [{ work: 'needsAction', anna: 'accepted' }, 'anna', 'work'],
  [{ 'me@example.com': 'accepted', anna: 'accepted', vera: 'needsAction' }, '+anna vera', 'anna'],
  [{ work: 'accepted', anna: 'accepted' }, '+work +anna', ''],
  [{ anna: 'accepted', work: 'needsAction' }, 'anna work', ''],
  [{ anna: 'accepted', work: 'needsAction' }, 'anna work', UNREADABLE],
])(
  'of those who answered %j, offers "%s", the ones with a plus ticked',
  async (answers, offered, owner) => {
    // Object.entries keeps the order in which the names were written, and so the offered order can
    // be read off the row.
    const attendees = Object.entries(answers).map(([name, responseStatus]) => ({
      email: addressOf(name),
      responseStatus,
    }))
    // The calendars of anna and of the holidays are connected too, but the meeting is not linked
    // to them. Their owners must not count as the user, or anna would vanish from the first rows.
    const calendars = [
      { transport: 'caldav' as const, ...LOGIN },
      aFeed("a colleague's", 'anna'),
      aFeed('holidays', ''),
      aFeed('link', owner ?? ''),
    ]
    // No other calendar holds the event here, so the comparison of owners has nothing to disagree
    // with, and an owner named by the link is taken for the user.
    const { share } = setUp(
      { calendarConnectionId: owner === undefined ? LOGIN.connectionId : 'link' },
      {
        events: { linkedEventAttendees: () => attendees, calendarsWithEventOf: () => [] },
        ownIn: ownIn(owner === UNREADABLE ? [] : calendars),
      },
    )
    expect(shown(await share.attendees('m1'))).toBe(offered)
  },
)

// The meeting is linked to the first calendar of each row, and the others hold the same event.
// With owners work and anna it stays open which of them is the user, so both are offered. With
// work twice the owners agree, and work is left out. A link without an owner counts as
// disagreement too.
test.each([
  [['work', 'anna'], '+work +anna vera'],
  [['anna', 'work'], '+work +anna vera'],
  [['work', 'work'], '+anna vera'],
  [['work', ''], '+work +anna vera'],
  [['work'], '+anna vera'],
])('with an event in the linked calendars of %j, offers "%s"', async (owners, offered) => {
  // A real store and cache are used instead of stubs, because the test depends on the cache
  // finding the same event under several connections.
  const store = openTestStore()
  const events = createEventCache(store.rawDb())
  const attendees = (['work', 'anna', 'vera'] as const).map((name) => ({
    email: addressOf(name),
    responseStatus: name === 'vera' ? ('needsAction' as const) : ('accepted' as const),
  }))
  const event = { ...anEvent('sync', 0, 60), isAllDay: false, attendees }
  const calendars = owners.map((owner, index) => aFeed(`calendar ${index}`, owner))
  // Each calendar gets the same event under its own connection id, as when colleagues share a
  // meeting.
  for (const { connectionId } of calendars) {
    addConnection(store.rawDb(), connectionId)
    events.replaceWindow(connectionId, toWindow({ start: 0, end: 0 }), [
      { ...event, status: 'confirmed', showAs: 'busy' },
    ])
  }
  const meeting = store.linkMeetingToCalendarEvent(store.add(aMeeting()).id, {
    ...event,
    connectionId: 'calendar 0',
    manual: false,
  })
  // The linked meeting is passed on whole, so that the service sees its connection id and looks up
  // the owner of 'calendar 0'.
  const { share } = setUp(meeting, { events, ownIn: ownIn(calendars) })
  expect(shown(await share.attendees(meeting.id))).toBe(offered)
})

test('an event that has left the calendar is no event without guests', async () => {
  // Undefined means that the event is gone, and the call throws; an empty list would mean an event
  // without guests, and the answer would be an empty list as well.
  const events = { linkedEventAttendees: () => undefined, calendarsWithEventOf: () => [] }
  const { share } = setUp({}, { events })
  await expect(share.attendees('m1')).rejects.toThrow('calendar_event_missing')
})

test('a share is recorded, and its letter and file stay at hand', async () => {
  const { share, prepare, user, downloads, markShared, events } = setUp()
  const file = path.join(downloads, FILE_NAME)
  // Nothing has been shared yet, so neither call may do or track anything. The complete list of
  // events at the end of the test proves it.
  await share.revealFile()
  expect(await share.copyText()).toBe(false)

  const result = await prepare()
  expect(result).toEqual({ ok: true, savedFile: FILE_NAME, toDropped: false, pasteKey: '⌘V' })
  // The header carries the date of the meeting, not that of the share, which setUp places on 20
  // October.
  expect(fs.readFileSync(file, 'utf8')).toMatch(/^Встреча 22 сентября 2026\. В расшифровке/)
  // The last value is the number of recipients.
  expect(markShared.mock.calls).toEqual([['m1', '2026-10-20T09:15:00.000Z', 2]])
  expect(await share.state()).toEqual({ lastClient: 'gmail' })

  await share.copyAddresses({ meetingId: 'm1', recipients: ['no@example.com', 'alla@example.com'] })
  await share.copyText()
  await share.revealFile()
  // With the file deleted, the second reveal must be silent: one shown file and one open_folder
  // event are expected below.
  fs.rmSync(file)
  await share.revealFile()

  const { clipboard, openedUrls, shownFiles } = user.seen()
  // The link keeps the addresses as the page spelled them, capitals included.
  expect(openedUrls).toEqual([expect.stringContaining('to=BORIS%40example.com,no%40example.com&')])
  expect(clipboard[0]?.text).toMatch(/^Коллеги.*Решили всё/s)
  // Copying the addresses does not replace the remembered letter, so the third entry equals the
  // first.
  expect(clipboard.slice(1)).toEqual([{ text: 'no@example.com, alla@example.com' }, clipboard[0]])
  expect(shownFiles).toEqual([file])
  expect(events).toEqual([
    ['share_draft_opened', { mail_service: 'gmail', content: 'both' }],
    ['share_done_action', { action: 'copy_addresses' }],
    ['share_done_action', { action: 'copy_again' }],
    ['share_done_action', { action: 'open_folder' }],
  ])
})

test('a letter holds only what was asked for, and a copy opens and remembers no client', async () => {
  const { share, prepare, user, downloads, markShared, events } = setUp()
  const result = await prepare({ client: 'copy', includeTranscript: false })
  // The strict comparison also rejects a savedFile that is present but undefined; the key has to
  // be absent.
  expect(result).toStrictEqual({ ok: true, toDropped: false, pasteKey: '⌘V' })
  // Has to be looked at before the next request, which asks for the transcript.
  expect(fs.readdirSync(downloads)).toEqual([])
  await prepare({ client: 'copy', includeSummary: false })

  const { clipboard, openedUrls } = user.seen()
  const [summaryOnly, transcriptOnly] = clipboard.map(({ text }) => text)
  // No draft is opened that could hold the recipients and the subject, so they stand at the head
  // of the copied text.
  expect(summaryOnly).toMatch(/^Кому: BORIS@example.com, no@example.com\nТема: /)
  expect(summaryOnly).not.toContain('Расшифровка')
  expect(transcriptOnly).not.toContain('Решили')
  expect(openedUrls).toEqual([])
  expect(await share.state()).toEqual({ lastClient: null })
  expect(markShared).toHaveBeenCalledTimes(2)
  // Takes the content out of the second element of each tracked call, which holds the parameters.
  expect(events.map(([, { content }]) => content)).toEqual(['summary', 'transcript'])
})

const NOTHING = { includeSummary: false, includeTranscript: false }

// The first row breaks two rules and shows that the recipients are checked first. A blank summary
// or missing segments refuse the whole request, even though the other part is there. In the last
// row the user is no invitee, and one such address is enough to refuse the valid one beside it.
test.each<[string, Partial<SharePrepareRequest>, Partial<Meeting>]>([
  ['no_recipients', { recipients: [], ...NOTHING }, {}],
  ['nothing_selected', NOTHING, {}],
  ['nothing_selected', {}, { summaryMd: ' ' }],
  ['nothing_selected', {}, { segments: [] }],
  ['nothing_selected', {}, { kind: 'note' }],
  ['recipient_not_invitee', { meetingId: 'gone' }, {}],
  ['recipient_not_invitee', { recipients: ['no@example.com', 'me@example.com'] }, {}],
])('refuses with %s and leaves no trace: %j %j', async (code, request, meeting) => {
  const { prepare, user, downloads, markShared, events } = setUp(meeting)
  expect(await prepare(request)).toEqual({ ok: false, code })
  expect(user.seen()).toMatchObject({ clipboard: [], openedUrls: [] })
  expect([fs.readdirSync(downloads), markShared.mock.calls]).toEqual([[], []])
  // Exactly one event: a refusal is tracked, and no share is counted beside it.
  expect(events).toEqual([['share_prepare_failed', { mail_service: 'gmail', code }]])
})

// The letter must be on the clipboard before the link opens. The failure arrives as an exception
// rather than a code, and so the meeting is not marked either.
test('a clipboard that refuses the letter opens no empty draft', async () => {
  const { prepare, user, markShared } = setUp()
  user.change({ failing: ['clipboard'] })
  await expect(prepare()).rejects.toThrow()
  expect([user.seen().openedUrls, markShared.mock.calls]).toEqual([[], []])
})

test('a mark or a setting that cannot be written does not undo a success', async () => {
  const logged = vi.spyOn(console, 'error')
  const fail = () => {
    // The logged lines are compared in full below, so this message, which could hold a meeting's
    // title, must not turn up in them.
    throw new Error('Планёрка')
  }
  const { prepare, markShared, events } = setUp({}, { settings: { read: fail, patch: fail } })
  markShared.mockImplementation(fail)
  expect(await prepare()).toMatchObject({ ok: true })
  // The event is tracked after both failed writes, so neither may end the recording early.
  expect(events).toHaveLength(1)
  expect(logged.mock.calls).toEqual([
    ['Kelo share: could not record the share mark (gmail)'],
    ['Kelo share: could not remember the mail client (gmail)'],
  ])
})

test('a dry run writes into its folder and leaves the desktop alone', async () => {
  // Neither of the two nested folders exists yet, so the delivery has to create them.
  const dryRunDir = path.join(tempDir(), 'dry', 'run')
  const { share, prepare, user, downloads, markShared } = setUp({}, { dryRunDir })
  // The result carries the name that a real share would use, while the file on disk is called
  // transcript.txt.
  expect(await prepare()).toMatchObject({ ok: true, savedFile: FILE_NAME })
  await share.revealFile()

  expect(fs.readdirSync(dryRunDir)).toEqual(['body.html', 'body.txt', 'transcript.txt', 'url.txt'])
  expect(fs.readdirSync(downloads)).toEqual([])
  // The reveal must follow the path that was really written, not the name in the result.
  const shownFiles = [path.join(dryRunDir, 'transcript.txt')]
  expect(user.seen()).toMatchObject({ clipboard: [], openedUrls: [], shownFiles })
  expect(markShared).toHaveBeenCalledOnce()

  // The folder counts only if it is an absolute path and the second argument is false.
  expect(resolveDryRunDir(dryRunDir, false)).toBe(dryRunDir)
  expect(resolveDryRunDir(dryRunDir, true)).toBeUndefined()
  expect(resolveDryRunDir('./relative', false)).toBeUndefined()
})
