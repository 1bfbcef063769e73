/*
 * Plants a distinct word in each kind of content an account can hold here, makes sure that the
 * files under the user data folder contain it, deletes everything and waits until no file does.
 * The first look gives the second its worth, since a word that was never written would also count
 * as gone. A document in another project is kept throughout, and a last round deletes something
 * just before the app quits.
 */
import { anEvent } from '../../support/calendar/events.ts'
import { seedDocument, seedMeeting } from '../support/meetings.ts'
import { signIn } from '../support/signIn.ts'
import { expect, test } from '../support/test.ts'
import { filesAsSinks, placesOf } from './leaks.ts'

// Words that nothing else says, so that each can be looked for in every file.
const PROJECT = 'Жадеитпроект'
const TITLE = 'Александритвстреча'
const EVENT = 'Лазуритсовет'
const INVITEE = 'invitee-7Qx@example.org'
const DOCUMENT = 'Малахитдоговор'
const CHAT = 'Цирконвопрос'
const WORDS = ['турмалин', 'аполлинария', 'хризоберилл', 'обсидиантег', 'гелиодоритог']
const REPLACED = 'первонефрит'

test('nothing of what was deleted can be read in any file', async ({
  kelo,
  page,
  backend,
  calendars,
}) => {
  const app = await kelo.launch()
  const { kelo: api, keloCalendar } = app.bridge
  const [segment = '', speaker = '', note = '', tag = '', summary = ''] = WORDS
  // Reads the files afresh at every call, which is what lets the checks below poll it.
  const remaining = (words: string[]) => placesOf(words, filesAsSinks(kelo.userData))
  const words = [PROJECT, TITLE, EVENT, INVITEE, DOCUMENT, CHAT, REPLACED, ...WORDS]

  const account = backend.addAccount({ hasCloudConsent: true })
  await signIn(page, app, account)
  const event = { title: EVENT, start: Date.now() - 60_000, attendees: [{ email: INVITEE }] }
  const { connectionId } = await calendars.connectFeed(keloCalendar, [anEvent(event)])
  await api.createProject(PROJECT)
  const { id: meetingId, segments } = await seedMeeting(kelo, app, {
    title: TITLE,
    project: PROJECT,
  })
  const text = (word: string) => segments.map((each) => ({ ...each, text: `${word} ${each.text}` }))
  // The second pass saves over the first, so REPLACED belongs only to a transcript and a summary
  // that have been overwritten, while the segment word belongs to the current ones.
  for (const word of [REPLACED, segment]) {
    await api.saveTranscript({ meetingId, segments: text(word) })
    await api.saveSummary({ meetingId, summaryMd: `${word} ${summary} `.repeat(500) })
  }
  await api.renameSpeaker({ meetingId, speakerId: segments[0]?.speakerId ?? '', name: speaker })
  await api.saveNotes({ meetingId, notes: [{ id: 'n1', text: note }] })
  await api.setMeetingTags({ meetingId, tags: [tag] })
  const document = await seedDocument(kelo, app, {
    title: DOCUMENT,
    text: `${DOCUMENT} `.repeat(500),
  })
  const chat = await api.createAgentConversation({ firstQuestion: CHAT, projectId: PROJECT })
  await api.appendAgentMessage({
    conversationId: chat.id,
    question: CHAT,
    answer: CHAT,
    citation: [],
    scopeMeetingId: null,
    attachedMeetings: [],
  })
  // This project is not deleted. The search for it near the end must still find its one document,
  // so wiping the whole library would not pass.
  const project = 'Другой'
  await seedDocument(kelo, app, { title: 'Памятка', text: 'Договор остаётся.', project })
  // The replaced text may have gone already.
  for (const word of words) {
    if (word === REPLACED) continue
    // Between two files' reads, a checkpoint can move a word from the later one to the earlier.
    await expect.poll(() => remaining([word]), word).not.toEqual([])
  }

  await keloCalendar.disconnect({ connectionId })
  await api.deleteMeeting(document.id)
  await api.deleteProject(PROJECT)
  await api.deleteAccount()

  await expect.poll(() => remaining([...words, account.email])).toEqual([])
  expect(await api.searchMeetings({ query: 'остаётся', project })).toHaveLength(1)

  // Here the deletion is followed at once by quitting, and the files are read once without
  // polling, so nothing may be left for after the quit.
  const last = await seedDocument(kelo, app, { title: DOCUMENT, text: `${DOCUMENT} `.repeat(500) })
  await api.deleteMeeting(last.id)
  await app.quit()
  expect(remaining([...words, account.email])).toEqual([])
})
