/*
 * Sends malformed and hostile values through every request channel of the main process, and then
 * from every endpoint of the service, and checks that the app survives with its library whole. The
 * first test talks to the app over its socket without a page, comparing the files outside the
 * archive before and after, and then opens the same library in a page. A sound request for a
 * channel serves as the mould in which one field at a time is spoilt. The second test breaks all
 * endpoints at once and mends them one by one.
 */
import { createHash } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import { HOST_PATHS } from '../../../src/shared/browserHost/protocol.ts'
import { CHANNEL_TABLE, type Route } from '../../../src/shared/channels/index.ts'
import { errorMessage } from '../../../src/shared/errors.ts'
import { anEvent } from '../../support/calendar/events.ts'
import { writeSpeechWav } from '../../support/generatedModels/speechWav.ts'
import { agentPanel } from '../agent/panel.ts'
import { calendarScreen } from '../calendar/screen.ts'
import { card, sidebar } from '../library/screen.ts'
import { button } from '../support/controls.ts'
import { openMeeting, seedDocument, seedMeeting, storedMeetings } from '../support/meetings.ts'
import { signIn } from '../support/signIn.ts'
import { launchWithoutPage, SOCKET_CLOSED } from '../support/socketBridge.ts'
import { expect, test } from '../support/test.ts'
import { indexFaults } from './archive.ts'
import { corruptions, escapes, JUNK_ANSWERS, junkValues, SHORT_JUNK } from './junk/payloads.ts'
import { soundRequests } from './junk/soundRequests.ts'

const ROUTES = Object.values(CHANNEL_TABLE).flatMap((routes) => Object.values<Route>(routes))
/** These go last, so that the others meet a user who is signed in. */
const SESSION_ENDS = ['kelo:deleteAccount', 'kelo:logout']
/**
 * indexOf gives -1 for ordinary channels, 0 for deleteAccount and 1 for logout, so the ordinary
 * ones come first, in their table order, and logout comes last.
 */
const REQUEST_CHANNELS = ROUTES.flatMap((route) =>
  'request' in route ? route.request : [],
).toSorted((a, b) => SESSION_ENDS.indexOf(a) - SESSION_ENDS.indexOf(b))

const TAKING_A_PAYLOAD = ROUTES.flatMap((route) => ('pack' in route ? route.request : []))
/**
 * With these channels each accepted payload adds a meeting, so their fields get only the short
 * list of junk.
 */
const MAKES_A_MEETING = /:(transcribe|saveRecordingAudioOnly|importMedia|addNote)$/

const INVITEE = 'boris@example.org'
/**
 * Lets through «Дом/index.md» and the three named files two folders below a project, the first of
 * them a month such as 2001-09. A file at the root of the archive or in any other subfolder does
 * not match.
 */
const ARCHIVE_FILE =
  /^[^/]+\/(index\.md|\d{4}-\d\d\/[^/]+\/(meeting\.md|transcript\.raw\.md|audio\.wav))$/

/** A digest of every file below `folder`, by its path from there. */
function filesIn(folder: string, except: string[] = []): Record<string, string> {
  // The paths in `except` are compared as prefixes. Separators become slashes, so that the
  // patterns above fit on every platform.
  const digests = fs
    .readdirSync(folder, { recursive: true, withFileTypes: true })
    .map((entry) => ({ entry, file: path.join(entry.parentPath, entry.name) }))
    .filter(({ entry, file }) => entry.isFile() && !except.some((own) => file.startsWith(own)))
    .map(({ file }) => [
      path.relative(folder, file).replaceAll(path.sep, '/'),
      createHash('sha256').update(fs.readFileSync(file)).digest('hex'),
    ])
  return Object.fromEntries(digests)
}

test('junk on every channel ends nothing, damages nothing and reaches no file outside', async ({
  kelo,
  page,
  backend,
  calendars,
}) => {
  test.setTimeout(600_000)
  // Deep enough for every way out of it to end inside the test's own folder.
  const archive = kelo.scratch('a/b/c/archive')
  const decoy = path.join(archive, '../decoy')
  fs.mkdirSync(decoy, { recursive: true })
  // The decoy's files bear the names that the archive itself uses, so a path that escapes would
  // overwrite or remove one of them and change the digests.
  for (const name of ['meeting.md', 'index.md']) fs.writeFileSync(path.join(decoy, name), 'mine')
  const audio = writeSpeechWav(path.join(decoy, 'audio.wav'), [], { durationSec: 0.5 })
  const stopped = path.join(kelo.stoppedDir, 'stopped.wav')
  const files = { audio, stopped, document: path.join(decoy, 'index.md') }

  const app = await launchWithoutPage(kelo, { settings: { storageDir: archive } })
  const { kelo: api, keloCalendar, keloAnnouncements } = app.bridge
  const { email, password } = backend.addAccount({ hasCloudConsent: true })
  await api.login({ email, password })
  const event = anEvent({ uid: 'event', start: Date.now(), attendees: [{ email: INVITEE }] })
  const { connectionId } = await calendars.connectAccount(keloCalendar, [event])
  const target = await seedMeeting(kelo, app, { title: 'Мишень', project: 'Цель' })
  const document = await seedDocument(kelo, app, { title: 'Листок', text: 'Текст' })
  // The sound requests are built around the target, not this meeting, so it must come through
  // everything unchanged.
  const bystander = await seedMeeting(kelo, app, {
    title: 'Свидетель',
    project: 'Дом',
    startedAtMs: 1e12,
  })
  const conversation = await api.createAgentConversation({ firstQuestion: 'Что?', projectId: null })

  const sound: Record<string, object | undefined> = soundRequests({
    meetingId: target.id,
    segmentId: target.segments[0]?.id ?? '',
    documentId: document.id,
    conversationId: conversation.id,
    connectionId,
    eventId: 'event',
    generation: (await keloAnnouncements.initialize()).generation,
    account: { email, password },
    invitee: INVITEE,
    files,
  })
  fs.mkdirSync(path.dirname(stopped), { recursive: true })
  const junk = junkValues(decoy)
  const outside = () => filesIn(kelo.scratch(''), [archive, kelo.userData, kelo.downloadsDir])
  const outsideBefore = outside()

  // Gives an empty string for an accepted request and the error's message for a refused one, so a
  // refusal does not stop the loop. The stopped recording is put back whenever an earlier request
  // has used it up.
  async function refusalOf(channel: string, payload: unknown): Promise<string> {
    // Not a copy, whose last step fails when Kelo has just deleted the file after an earlier request.
    if (!fs.existsSync(stopped)) fs.writeFileSync(stopped, fs.readFileSync(audio))
    return app.request(channel, payload).then(() => '', errorMessage)
  }

  await test.step('a title or a project name leads to no file outside its folder', async () => {
    for (const name of escapes(decoy).filter(Boolean)) {
      await api.addNote({ path: files.document, title: name, project: name })
      await api.renameProject(name, `${name}/../../new`)
      await api.deleteProject(`${name}/../../new`)
    }
  })

  for (const channel of REQUEST_CHANNELS) {
    await test.step(channel, async () => {
      const request = sound[channel]
      // A sound request may be refused for other reasons, but not by the schema. Otherwise its
      // spoilt copies would be stopped there as well and never reach the code behind it.
      if (request) expect(await refusalOf(channel, request)).not.toMatch(/ZodError|IPC: invalid/)
      const whole = TAKING_A_PAYLOAD.includes(channel) ? junk : SHORT_JUNK
      const inFields = MAKES_A_MEETING.test(channel) ? SHORT_JUNK : whole
      // For a sound request with two plain fields and the eight short values this makes 8 whole
      // payloads and 16 with one field spoilt, 24 in all. The set drops the whole values that both
      // lists contain.
      const payloads = new Set([...whole, ...corruptions(request, inFields)])
      for (const payload of payloads) {
        const refusal = await refusalOf(channel, payload)
        // Refusing junk is a fine answer, so only a closed socket counts as a failure here.
        if (refusal.includes(SOCKET_CLOSED)) throw new Error('The main process has ended')
      }
    })
  }
  const status = { phase: 'idle', elapsedSec: 0, project: 'Цель', participantCount: 2 }
  // These messages get no reply to check. The sound status goes last, so that the capture report
  // ends on a valid idle state.
  for (const report of [...corruptions(status, junk), status]) {
    app.send(CHANNEL_TABLE.keloCapture.reportRecordingStatus.message, report)
  }

  await test.step('no name leads to a file outside its folder', async () => {
    const audioOf = async (id: string) =>
      (await app.get(HOST_PATHS.audio + encodeURIComponent(id))).headers.get('content-type')
    // Shows that the address does serve audio for a real id, without which the refusals below
    // would prove nothing.
    expect(await audioOf(bystander.id)).toMatch(/^audio/)
    for (const name of escapes(decoy).filter(Boolean)) {
      expect(String(await audioOf(name))).not.toMatch(/^audio/)
      // Sharing and saving take the meeting's title after this, so each escaping name gets its
      // chance to become a file name.
      await api.renameMeeting({ meetingId: target.id, title: name })
      await app.request('kelo:share:prepare', sound['kelo:share:prepare'])
      await api.saveMeetingAudio(target.id)
    }
    const { dialogs, shownFiles, openedUrls } = await app.host.seen()
    const suggested = dialogs
      .filter(({ kind }) => kind === 'saveFile')
      .map((one) => one.defaultPath)
    expect(suggested.filter((name) => /[/\\]/.test(String(name)))).toEqual([])
    expect(shownFiles.filter((file) => path.dirname(file) !== kelo.downloadsDir)).toEqual([])
    expect(openedUrls.filter((url) => !/^(https|x-apple\.[a-z]+):/.test(url))).toEqual([])
    // The lists above would also pass if they were empty, so this makes sure that files really
    // were saved.
    expect(Object.keys(filesIn(kelo.downloadsDir)).length).toBeGreaterThan(0)
  })

  // The junk has signed the user out and switched the setup on again.
  await api.setOnboardingDone(true)
  await api.setAuthSkipped(true)
  // One junk value carries a `__proto__` key. Merged carelessly, it would land on
  // Object.prototype, from which the global object inherits.
  expect(await app.host.hasGlobal('polluted')).toBe(false)
  expect(await app.host.requestQuit()).toBe(true)
  expect(await app.exited).toBe(0)
  // Compared only after the process has exited, so writes made while quitting are included.
  expect(outside()).toEqual(outsideBefore)
  expect(Object.keys(filesIn(archive)).filter((file) => !ARCHIVE_FILE.test(file))).toEqual([])

  await test.step('the archive opens again, with all that the junk has left in it', async () => {
    const again = await kelo.launch()
    expect(indexFaults(kelo)).toEqual([])
    expect(await storedMeetings(again)).toContainEqual(bystander)
    expect(await again.bridge.kelo.hasMeetingAudio(bystander.id)).toBe(true)
    await button(sidebar(page), 'Дом').click()
    await expect(card(page, bystander.title)).toBeVisible()
    await calendarScreen(page).open()
    await openMeeting(page, again, document)
  })
})

test('junk from every endpoint of the service leaves the library usable', async ({
  kelo,
  page,
  backend,
}) => {
  const app = await kelo.launch()
  const document = await seedDocument(kelo, app, { title: 'Листок', text: 'Текст' })
  await signIn(page, app, backend.addAccount({ hasCloudConsent: true }))
  const panel = agentPanel(page)

  for (const [status, body] of JUNK_ANSWERS) {
    await test.step(`${status} ${JSON.stringify(body)}`, async () => {
      // Breaks every route at once and keeps, for each, the function that mends it. Mending them
      // in turn lets the page get one stage further while the routes behind that stage still
      // answer junk.
      const heal = new Map(
        backend.routes.map((route) => [route, backend.always(route).answer(status, body)]),
      )
      await page.reload()
      await expect(card(page, document.title)).toBeVisible()

      heal.get('GET /me')?.()
      await page.reload()
      await openMeeting(page, app, document)
      await panel.open()
      heal.get('GET /models')?.()
      await panel.ask('Что в листке?')
      await expect(panel.last).toContainText('ещё раз')
      heal.get('GET /templates')?.()
      await page.getByRole('tab', { name: 'Саммари' }).click()
      await button(page, 'Сгенерировать').click()
      await expect(button(page, 'Попробовать снова')).toBeVisible()
      await button(sidebar(page), 'Все записи').click()
      await expect(card(page, document.title)).toBeVisible()
      backend.clearFaults()
    })
  }
})
