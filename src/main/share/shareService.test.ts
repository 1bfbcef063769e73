import fs from 'node:fs'
import path from 'node:path'
import type { Meeting } from '@kelo/shared-types'
import type { CalendarOccurrenceAttendee, SharePrepareRequest } from '@kelo/validation'
import { expect, test, vi } from 'vitest'
import { aMeeting } from '../../../test/support/builders.ts'
import { createScriptedDesktop } from '../../../test/support/shell/scriptedDesktop.ts'
import { tempDir } from '../../../test/support/tempDir.ts'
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
const LOGIN = { connectionId: 'c', serverUrl: '', username: 'Login@example.com', password: '' }

function setUp(changes: Partial<Meeting> = {}, deps: Partial<ShareDeps> = {}) {
  const meeting = aMeeting({ summaryMd: 'Решили всё', ...changes })
  const { desktop, user } = createScriptedDesktop()
  const downloads = tempDir()
  const [markShared, track] = [vi.fn(), vi.fn()]
  const share = createShareIpcDeps({
    meetings: { get: (id) => (id === meeting.id ? meeting : undefined), markShared },
    events: { linkedEventAttendees: () => ATTENDEES },
    connections: { list: () => [{ transport: 'caldav', ...LOGIN }] },
    accountEmail: () => 'me@example.com',
    desktop,
    downloadsDir: () => downloads,
    settings: createSettings(tempDir()),
    locale: () => 'ru',
    track,
    now: () => new Date('2026-10-20T09:15Z'),
    ...deps,
  })
  const prepare = (request: Partial<SharePrepareRequest> = {}) =>
    share.prepare({
      meetingId: meeting.id,
      recipients: ['BORIS@example.com', 'no@example.com'],
      includeSummary: true,
      includeTranscript: true,
      client: 'gmail',
      ...request,
    })
  return { share, prepare, user, downloads, markShared, events: track.mock.calls }
}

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

test.each<[Answers, string[]]>([
  [{ 'ME@example.com': 'needsAction' }, []],
  [{ 'me+news@example.com': 'needsAction' }, []],
  [{ 'ME@example.com': 'tentative' }, []],
  [{ 'ME@example.com': 'accepted' }, ['anna@lookalike.example']],
  [{ 'me@example.com': 'accepted', 'login@example.com': 'needsAction' }, []],
  [{ 'login+me@example.com': 'accepted', 'login@example.com': 'needsAction' }, []],
  [
    { 'me@example.com': 'needsAction', 'login@example.com': 'accepted' },
    ['anna@lookalike.example'],
  ],
])("an invitation with the user's answers %j suggests %j", async (answers, suggested) => {
  const attendees = Object.entries({ ...answers, 'anna@lookalike.example': 'accepted' as const })
  const events = {
    linkedEventAttendees: () =>
      attendees.map(([email, responseStatus]) => ({ email, responseStatus })),
  }
  const people = await setUp({}, { events }).share.attendees('m1')
  expect(people.filter((person) => person.suggested).map(({ email }) => email)).toEqual(suggested)
})

test('an unanswered invitation suggests nobody where the calendar does not tell whose it is', async () => {
  async function suggested(responseStatus: 'accepted' | 'needsAction', url?: string) {
    const deps = {
      events: {
        linkedEventAttendees: () => [
          { email: 'me@work.example', responseStatus },
          { email: 'anna@lookalike.example', responseStatus: 'accepted' as const },
        ],
      },
      connections: {
        list: () => (url ? [{ connectionId: 'c', transport: 'ics' as const, url }] : []),
      },
    }
    const people = await setUp({}, deps).share.attendees('m1')
    return people.filter((person) => person.suggested).map(({ email }) => email)
  }

  const anna = 'anna@lookalike.example'
  const whileUnreadable = undefined
  expect(await suggested('needsAction', whileUnreadable)).toEqual([])
  expect(await suggested('needsAction', 'https://example.com/secret.ics')).toEqual([])
  expect(await suggested('accepted', 'https://example.com/secret.ics')).toContain(anna)
  expect(await suggested('needsAction', 'https://example.com/me%40work.example/a.ics')).toEqual([])
  expect(await suggested('accepted', 'https://example.com/me%40work.example/a.ics')).toEqual([anna])
})

test("of the user's addresses, the event's own calendar knows the answer", async () => {
  const connections = ['home', 'work'].map((id) => ({
    ...LOGIN,
    connectionId: id,
    transport: 'caldav' as const,
    username: `me@${id}.example`,
  }))
  async function suggested(calendarConnectionId: string) {
    const deps = {
      events: {
        linkedEventAttendees: () => [
          { email: 'me@home.example', responseStatus: 'accepted' as const },
          { email: 'me@work.example', responseStatus: 'needsAction' as const },
          { email: 'anna@lookalike.example', responseStatus: 'accepted' as const },
        ],
      },
      connections: { list: () => connections },
    }
    const people = await setUp({ calendarConnectionId }, deps).share.attendees('m1')
    return people.filter((person) => person.suggested).length
  }
  expect([await suggested('home'), await suggested('work')]).toEqual([1, 0])
})

test('a share is recorded, and its letter and file stay at hand', async () => {
  const { share, prepare, user, downloads, markShared, events } = setUp()
  const file = path.join(downloads, FILE_NAME)
  await share.revealFile()
  expect(await share.copyText()).toBe(false)

  const result = await prepare()
  expect(result).toEqual({ ok: true, savedFile: FILE_NAME, toDropped: false, pasteKey: '⌘V' })
  expect(fs.readFileSync(file, 'utf8')).toMatch(/^Встреча 22 сентября 2026\. В расшифровке/)
  expect(markShared.mock.calls).toEqual([['m1', '2026-10-20T09:15:00.000Z', 2]])
  expect(await share.state()).toEqual({ lastClient: 'gmail' })

  await share.copyAddresses({ meetingId: 'm1', recipients: ['no@example.com', 'alla@example.com'] })
  await share.copyText()
  await share.revealFile()
  fs.rmSync(file)
  await share.revealFile()

  const { clipboard, openedUrls, shownFiles } = user.seen()
  expect(openedUrls).toEqual([expect.stringContaining('to=BORIS%40example.com,no%40example.com&')])
  expect(clipboard[0]?.text).toMatch(/^Коллеги.*Решили всё/s)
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
  expect(result).toStrictEqual({ ok: true, toDropped: false, pasteKey: '⌘V' })
  expect(fs.readdirSync(downloads)).toEqual([])
  await prepare({ client: 'copy', includeSummary: false })

  const { clipboard, openedUrls } = user.seen()
  const [summaryOnly, transcriptOnly] = clipboard.map(({ text }) => text)
  expect(summaryOnly).toMatch(/^Кому: BORIS@example.com, no@example.com\nТема: /)
  expect(summaryOnly).not.toContain('Расшифровка')
  expect(transcriptOnly).not.toContain('Решили')
  expect(openedUrls).toEqual([])
  expect(await share.state()).toEqual({ lastClient: null })
  expect(markShared).toHaveBeenCalledTimes(2)
  expect(events.map(([, { content }]) => content)).toEqual(['summary', 'transcript'])
})

const NOTHING = { includeSummary: false, includeTranscript: false }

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
  expect(events).toEqual([['share_prepare_failed', { mail_service: 'gmail', code }]])
})

test('a clipboard that refuses the letter opens no empty draft', async () => {
  const { prepare, user, markShared } = setUp()
  user.change({ failing: ['clipboard'] })
  await expect(prepare()).rejects.toThrow()
  expect([user.seen().openedUrls, markShared.mock.calls]).toEqual([[], []])
})

test('a mark or a setting that cannot be written does not undo a success', async () => {
  const logged = vi.spyOn(console, 'error')
  const fail = () => {
    throw new Error('Планёрка')
  }
  const { prepare, markShared, events } = setUp({}, { settings: { read: fail, patch: fail } })
  markShared.mockImplementation(fail)
  expect(await prepare()).toMatchObject({ ok: true })
  expect(events).toHaveLength(1)
  expect(logged.mock.calls).toEqual([
    ['Kelo share: could not record the share mark (gmail)'],
    ['Kelo share: could not remember the mail client (gmail)'],
  ])
})

test('a dry run writes into its folder and leaves the desktop alone', async () => {
  const dryRunDir = path.join(tempDir(), 'dry', 'run')
  const { share, prepare, user, downloads, markShared } = setUp({}, { dryRunDir })
  expect(await prepare()).toMatchObject({ ok: true, savedFile: FILE_NAME })
  await share.revealFile()

  expect(fs.readdirSync(dryRunDir)).toEqual(['body.html', 'body.txt', 'transcript.txt', 'url.txt'])
  expect(fs.readdirSync(downloads)).toEqual([])
  const shownFiles = [path.join(dryRunDir, 'transcript.txt')]
  expect(user.seen()).toMatchObject({ clipboard: [], openedUrls: [], shownFiles })
  expect(markShared).toHaveBeenCalledOnce()

  expect(resolveDryRunDir(dryRunDir, false)).toBe(dryRunDir)
  expect(resolveDryRunDir(dryRunDir, true)).toBeUndefined()
  expect(resolveDryRunDir('./relative', false)).toBeUndefined()
})
