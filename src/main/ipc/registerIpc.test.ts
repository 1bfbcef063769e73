/*
 * Runs `registerIpc` as a whole: the page side is the real bridge, the far side is services that
 * note their calls, and an in-memory line joins the two. `setUp` builds a fresh set for a test,
 * which then either calls a page member or sends a raw payload over a channel. The test looks at
 * the reply, at the `calls` list in its order, and at the captured warnings. The groups go from
 * the sender check through valid, bad and unserved requests to recordings and the pushes of an
 * agent round.
 */
import { describe, expect, test, vi } from 'vitest'
import { createBridgeObjects } from '../../../bridge/objects.ts'
import { createMemoryLine } from '../../../test/support/shell/memoryLine.ts'
import type { KeloApi, PageObjects } from '../../shared/api/index.ts'
import { type IpcDeps, registerIpc } from './registerIpc.ts'

const ORIGIN = 'app://kelo'
const uuid = '11111111-2222-3333-4444-555555555555'
const meetingId = 'm1'
const instant = '2026-09-22T10:00:00.000Z'
const credentials = { email: 'anna@example.com', password: 'correct horse' }
/**
 * A stop request that passes as it stands. The recording tests spread it and spoil one part at a
 * time, so a changed result comes from that part.
 */
const stop = { jobId: uuid, wavPath: '/a.wav', project: 'P', elapsedSec: 5, notes: [] }
/**
 * Has no `requestId`, so the agent tests can see one being added.
 */
const question = { mode: 'query', query: 'Что решили?' } as const

/** The real bridge, joined to the real channels, joined to services that only record calls. */
function setUp(overrides: Partial<IpcDeps> = {}, origin: string | null = ORIGIN) {
  // One list for all services, so comparing it whole also checks the order of calls across them
  // and that there were no others.
  const calls: [name: string, ...args: unknown[]][] = []
  // Stands in for plain callbacks such as `setLocale`: it notes the call and returns undefined.
  const record =
    (name: string) =>
    (...args: unknown[]) =>
      void calls.push([name, ...args])
  // Answers to whatever method name is read from it, so a service needs no list of its methods
  // here. For the same reason it must not be awaited itself: `then` would be found too, get noted
  // as a call, and never settle the promise.
  const recorder = <Service extends object>() =>
    new Proxy({} as Service, {
      get:
        (_, name: string) =>
        async (...args: unknown[]) => {
          record(name)(...args)
          // The reply carries the method's name, so a test can tell that the result of the right
          // operation came back to the page.
          return `${name} result`
        },
    })

  // This is the origin the sender shows. The trusted one is set apart from it in `registerIpc`,
  // which lets the sender check vary the two on their own.
  const line = createMemoryLine(origin)
  registerIpc({
    requests: line.requests,
    push: line.push,
    trustedOrigin: ORIGIN,
    api: recorder(),
    session: recorder(),
    clipboard: recorder(),
    updater: recorder(),
    calendarDeps: recorder(),
    shareDeps: recorder(),
    accountDeps: recorder(),
    announcementDeps: recorder,
    setLocale: record('setLocale'),
    patchSettings: record('patchSettings'),
    applyTitleBarTheme: record('applyTitleBarTheme'),
    onRecordingStatusChanged: record('status'),
    ...overrides,
  })
  // Keeps expected warnings out of the test output and lets tests compare them.
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // `request` and `send` come from the transport. They carry payloads that the typed bridge would
  // not let a test write.
  return { page: createBridgeObjects(line.transport), ...line.transport, line, calls, warn }
}

// The pairs hold near misses: another host, the trusted origin as a mere prefix, the text "null"
// and a real null. The last pair sends the right origin while none is trusted, and that must be
// refused as well.
describe('the sender check', () => {
  test.each([
    ['https://evil.example.com', ORIGIN],
    [`${ORIGIN}.evil`, ORIGIN],
    ['null', ORIGIN],
    [null, ORIGIN],
    ['', ''],
    [ORIGIN, undefined],
  ])('gives %j nothing when %j is trusted', async (origin, trustedOrigin) => {
    const { page, line, request, calls, warn } = setUp({ trustedOrigin }, origin)

    // Without this, an empty channel list would let the loop below pass having checked nothing.
    expect(line.requestChannels().length).toBeGreaterThan(100)
    for (const channel of line.requestChannels()) {
      // No payload is sent, yet the expected error is the one about the sender. That holds only
      // while the sender is checked before a handler sees the payload.
      await expect(request(channel)).rejects.toThrow(
        `Kelo IPC: rejected ${channel} from untrusted sender`,
      )
    }
    // A status report is a one-way message with no reply to reject, so its refusal can show only
    // as a warning.
    page.keloCapture.reportRecordingStatus({ phase: 'idle', elapsedSec: 0 })

    expect(calls).toEqual([])
    // Exactly one warning, although all request channels were refused before it: those reject
    // towards the caller and log nothing.
    expect(warn).toHaveBeenCalledExactlyOnceWith(
      'Kelo IPC: rejected kelo:recordingStatusChanged from untrusted sender',
    )
  })
})

describe('a valid call', () => {
  // Turns each bridge method into the tuple of its parameters. Through `satisfies` below, a
  // renamed member or a changed signature makes the argument list fail to compile.
  type Arguments<Members> = {
    [Name in keyof Members]?: Members[Name] extends (...args: infer Args) => unknown ? Args : never
  }

  // A member that is not listed takes no arguments.
  const ARGUMENTS = {
    kelo: {
      login: [credentials],
      register: [{ ...credentials, tosConsent: true }],
      updateName: ['Анна'],
      changePassword: [{ oldPassword: 'old secret', newPassword: 'new secret' }],
      resendVerificationEmail: [credentials.email, 'confirm'],
      openExternal: ['/help'],
      openThirdPartyUrl: ['https://example.com'],
      getTranscript: [meetingId],
      createProject: ['A'],
      renameProject: ['A', 'B'],
      deleteProject: ['B'],
      renameSpeaker: [{ meetingId, speakerId: 's1', name: 'Анна' }],
      editSegment: [{ meetingId, segmentId: 'g1', text: 'Да' }],
      saveTranscript: [{ meetingId, segments: [{ id: 'g1', speakerId: 's1', tc: '—', text: '' }] }],
      saveNotes: [{ meetingId, notes: [{ id: 'a', text: 'раз\nдва', type: 'task', atSec: 3 }] }],
      createSpeaker: [{ meetingId }],
      mergeSpeakers: [{ meetingId, fromId: 's1', intoId: 's2' }],
      saveSummary: [{ meetingId, summaryMd: '# Итоги' }],
      setMeetingProject: [{ meetingId, project: 'P' }],
      renameMeeting: [{ meetingId, title: 'T' }],
      setMeetingTags: [{ meetingId, tags: ['a'] }],
      deleteMeeting: [meetingId],
      deleteMeetingAudio: [meetingId],
      generateSummary: [{ meetingId, templateId: 't', requestId: 'r', includeNotes: true }],
      toggleTask: [{ taskId: 't' }],
      startCapture: ['system+mic'],
      transcribe: [{ ...stop, participantCount: 2, startedAtMs: 1, title: 'T' }],
      saveRecordingAudioOnly: [{ wavPath: '/a.wav', project: 'P', elapsedSec: 5, notes: [] }],
      transcribeDeferred: [{ meetingId, jobId: uuid }],
      cancelTranscribeDeferred: [uuid],
      diarize: [meetingId, null, uuid],
      cancelDiarization: [meetingId],
      searchMeetings: [{ query: '', project: 'P', tags: ['a'] }],
      searchMeetingsForAgent: [{ query: 'q', project: 'P', meetingId }],
      hasMeetingAudio: [meetingId],
      meetingAudioDuration: [meetingId],
      saveMeetingAudio: [meetingId],
      saveText: [{ suggestedName: 'a.md', content: 'a' }],
      setOpenAtLogin: [true],
      setOnboardingDone: [false],
      setAuthSkipped: [true],
      setDemoOpened: [false],
      setAgentAsked: [true],
      setChecklistClosed: [false],
      setRecordMarked: [true],
      setCalendarMarked: [false],
      setFirstStepsAutoShown: [true],
      askAgent: [question],
      cancelAgentStream: ['r'],
      listAgentConversations: [5],
      getAgentConversation: ['c'],
      createAgentConversation: [{ firstQuestion: 'q', projectId: 'P' }],
      appendAgentMessage: [
        {
          conversationId: 'c',
          question: 'q',
          answer: 'a',
          citation: [{ meetingId, title: 'T', tc: '—', kind: 'note' }],
          scopeMeetingId: null,
          attachedMeetings: [{ id: meetingId, name: 'T' }],
        },
      ],
      deleteAgentConversation: ['c'],
      renameAgentConversation: ['c', 'T'],
      createTemplate: [{ name: 'N', desc: 'D', structure: 'S' }],
      updateTemplate: ['t', { desc: '' }],
      deleteTemplate: ['t'],
      trackEvent: ['app_start', { is_first_launch: true }],
      setAnalyticsEnabled: [false],
      importMedia: [
        { jobId: uuid, path: '/a', title: 'T', project: 'P', startedAtMs: 1, transcribe: false },
      ],
      cancelImport: [uuid],
      addNote: [{ path: '/a.md', title: 'T', project: 'P', date: '2026-07-18' }],
    },
    keloUpdater: { setRecordingBusy: [true], setImportBusy: [false] },
    keloCalendar: {
      connect: [{ transport: 'ics', url: 'https://example.com/a.ics' }],
      rename: [{ connectionId: 'c', name: 'N' }],
      disconnect: [{ connectionId: 'c' }],
      refresh: [{ connectionId: 'c' }],
      listEvents: [{ windowStartUtc: instant, windowEndUtc: instant }],
      findOverlap: [{ instantUtc: instant }],
      speakerNameSuggestions: [{ meetingId }],
      linkMeeting: [{ meetingId, connectionId: 'c', eventId: 'e', applyEventTime: true }],
      unlinkMeeting: [{ meetingId }],
      listEventsForDay: [{ dateIso: '2026-09-23' }],
      updateNoteSchedule: [{ meetingId, startedAtMs: null, durationMin: 30 }],
    },
    keloShare: {
      prepare: [
        { meetingId, recipients: [], includeSummary: true, includeTranscript: true, client: 'app' },
      ],
      copyAddresses: [{ meetingId, recipients: [credentials.email] }],
    },
    keloAccount: { verifyEmailCode: ['012345'] },
    keloAnnouncements: {
      image: [{ generation: uuid, campaignId: uuid, assetId: uuid }],
      openExternal: [{ generation: uuid, url: 'https://kelo.example.com/help' }],
      refresh: [uuid],
      reserve: [{ generation: uuid, ready: true, blocked: false }],
      shown: [uuid],
      notShown: [uuid],
      dismiss: [{ generation: uuid, campaignId: uuid }],
      background: [uuid],
      foreground: [uuid],
    },
  } satisfies { [Name in keyof PageObjects]?: Arguments<PageObjects[Name]> }

  // Members whose call or reply does not pass through unchanged, so the general check skips them.
  // `attendees`, for one, reaches the service as a bare meeting id taken out of its request; it
  // has a row in the next table, and `askAgentStream` has its own group at the end.
  const RESHAPED = /^(askAgentStream|attendees)$|^on[A-Z]/
  // For these the page gets undefined, even though the operation behind them returns a result.
  const NOT_AWAITED = /^(checkForUpdates|downloadUpdate)$/

  test.each(Object.entries(ARGUMENTS))(
    'of any member of %s reaches the operation of that name and brings back its result',
    async (object, argumentsOf: Record<string, unknown[]>) => {
      const { page, calls } = setUp()
      // Walks the members the bridge really has, not the list above. A new member is therefore
      // called as well, without arguments until it is listed, and fails if its channel needs some.
      for (const [name, member] of Object.entries(Reflect.get(page, object))) {
        if (RESHAPED.test(name) || typeof member !== 'function') continue
        const args = argumentsOf[name] ?? []
        expect(await member(...args)).toBe(NOT_AWAITED.test(name) ? undefined : `${name} result`)
        // `splice(0)` empties the list while reading it, so each member is judged by its own call
        // alone. For `renameProject` that is `[['renameProject', 'A', 'B']]`.
        expect(calls.splice(0)).toEqual([[name, ...args]])
      }
    },
  )

  // Cleaning differs by channel. Login trims and lowercases the e-mail and drops the unknown `x`;
  // a missing `projectId` becomes null; a limit of the wrong type becomes undefined; an unknown
  // locale falls back to "ru"; and the text "true" counts as false, not as a boolean.
  test.each([
    ['kelo:login', { ...credentials, email: ' Anna@Example.com ', x: 1 }, ['login', credentials]],
    ['kelo:listAgentConversations', '5', ['listAgentConversations', undefined]],
    [
      'kelo:createAgentConversation',
      { firstQuestion: 'q' },
      ['createAgentConversation', { firstQuestion: 'q', projectId: null }],
    ],
    ['kelo:share:attendees', { meetingId }, ['attendees', meetingId]],
    ['kelo:share:state', undefined, ['state']],
    ['kelo:setLocale', 'en', ['setLocale', 'en']],
    ['kelo:setLocale', 'de', ['setLocale', 'ru']],
    ['kelo:setRecordingBusy', 'true', ['setRecordingBusy', false]],
  ])('on %s passes on the cleaned form of %j', async (channel, payload, call) => {
    const { request, calls } = setUp()
    await request(channel, payload)
    // The strict comparison also fails on a leftover key that holds undefined, which `toEqual`
    // would let pass.
    expect(calls).toStrictEqual([call])
  })

  // Theme and mode differ on purpose here: "system" must reach the settings and "dark" the window,
  // so swapping them would show.
  test('stores the chosen mode, paints the resolved theme and copies text', async () => {
    const { page, calls } = setUp()
    await page.keloWindow.setTitleBarTheme({ theme: 'dark', mode: 'system' })
    // Empty text is still text and gets copied; false is the answer only for a non-string or for
    // text over the limit.
    expect(await page.keloClipboard.writeText('')).toBe(true)
    expect(calls).toEqual([
      ['patchSettings', { uiTheme: 'system' }],
      ['applyTitleBarTheme', 'dark'],
      ['writeText', ''],
    ])
  })
})

describe('a bad payload', () => {
  // Put into the payloads as a value and once as a key, since a validation error may quote either.
  const SECRET = 'secret@example.com and more'

  // The words expected in each row tell which check refused. An empty `mic` fails because a
  // recording needs bytes in one track or details, and `system: null` fails although `mic` is
  // good, since an optional track may be absent but not null.
  test.each([
    ['kelo:changePassword', { oldPassword: SECRET, newPassword: SECRET }, 'passwordMustDiffer'],
    ['kelo:login', { email: SECRET, password: SECRET }, 'email'],
    ['kelo:saveNotes', { meetingId, notes: [{ id: 'a', text: `${SECRET}\r` }] }, 'contain CR'],
    ['kelo:updateTemplate', { id: 't', patch: {} }, 'validation.templateAtLeastOneField'],
    ['kelo:askAgentStream', { query: '' }, 'query'],
    ['kelo:setDemoOpened', 'true', 'boolean'],
    ['kelo:setTitleBarTheme', { theme: 'blue', mode: 'dark' }, 'theme'],
    ['kelo:trackEvent', { name: 'a', extra: 1 }, 'trackEvent expects { name, params? }'],
    ['kelo:createAgentConversation', { firstQuestion: '' }, 'invalid createAgentConversation'],
    [
      'kelo:createAgentConversation',
      { firstQuestion: 'q', projectId: ['P'] },
      'invalid createAgentConversation',
    ],
    ['kelo:announcements:external', { generation: uuid, url: 'https://example.org/' }, 'url'],
    ['kelo:share:copyAddresses', { meetingId, recipients: [SECRET] }, 'copyAddresses request'],
    ['kelo:share:revealFile', { [SECRET]: 1 }, 'Kelo IPC: invalid kelo:share:revealFile request'],
    ['kelo:persistRecording', undefined, 'Kelo IPC: invalid persistRecording payload'],
    ['kelo:persistRecording', { mic: new Uint8Array() }, 'invalid persistRecording'],
    ['kelo:persistRecording', { mic: Uint8Array.of(1), system: null }, 'invalid persistRecording'],
    ['kelo:persistTrackPart', { source: SECRET }, 'invalid persistTrackPart'],
  ])('on %s is refused without an echo (%#)', async (channel, payload, words) => {
    const { request, calls } = setUp()
    // Turns the rejection into text, so that the whole message can be searched both for the
    // expected words and for the secret.
    const outcome = await request(channel, payload).catch(String)
    expect(outcome).toContain(words)
    expect(outcome).not.toContain(SECRET)
    expect(calls).toEqual([])
  })

  // These channels answer bad input with a value the page can handle instead of rejecting. Neither
  // a service call nor a warning may come of it.
  test.each([
    ['kelo:calendar:connect', { url: SECRET }, { status: 'error', reason: 'invalid_url' }],
    ['kelo:calendar:rename', { connectionId: 'c', name: ' ' }, { status: 'not_found' }],
    ['kelo:copyText', 7, false],
    ['kelo:copyText', 'x'.repeat(5_000_001), false],
  ])('on %s gets a fixed answer (%#)', async (channel, payload, answer) => {
    const { request, calls, warn } = setUp()
    expect(await request(channel, payload)).toEqual(answer)
    expect([...calls, ...warn.mock.calls]).toEqual([])
  })
})

// The keys are given as undefined because `setUp` spreads the overrides last; leaving them out
// would keep the recorders. Reading calls then get an empty answer, while calls with no sensible
// empty result reject and name what is missing.
test('without its service a channel answers emptily or says that it is missing', async () => {
  const { page, request } = setUp({
    updater: undefined,
    calendarDeps: undefined,
    shareDeps: undefined,
    accountDeps: undefined,
    announcementDeps: undefined,
  })
  const { keloUpdater, keloCalendar, keloShare } = page

  expect(await keloUpdater.getStatus()).toEqual({ state: 'idle' })
  expect(await keloUpdater.installUpdate()).toBeUndefined()
  expect(await keloCalendar.connect({ transport: 'ics', url: 'a' })).toEqual({
    status: 'error',
    reason: 'storage_unavailable',
  })
  expect(await keloShare.state()).toEqual({ lastClient: null })
  await expect(keloCalendar.unlinkMeeting({ meetingId })).rejects.toThrow(
    'calendar is not available',
  )
  await expect(keloShare.copyAddresses({ meetingId, recipients: [] })).rejects.toThrow(
    'share is not available',
  )
  await expect(request('kelo:account:verifyEmailCode')).rejects.toThrow('calls are not available')
  await expect(request('kelo:announcements:shown')).rejects.toThrow('announcements unavailable')
})

describe('a recording', () => {
  // One track with bytes is enough to accept the recording, and the empty one is still handed on.
  // `mic.buffer` is a bare ArrayBuffer, which the schema wraps into a Uint8Array, and the unknown
  // `path` is dropped.
  test('hands over its tracks and nothing else, even if one is empty', async () => {
    const { request, calls } = setUp()
    const [system, mic] = [new Uint8Array(), Uint8Array.of(1, 2)]
    await request('kelo:persistRecording', { system, mic: mic.buffer, path: '/etc' })
    expect(calls).toEqual([['persist', { system, mic }]])
  })

  // Parts are held by recording id. Finishing "short" must neither pick up nor discard the two
  // parts that wait for "long".
  test('is put together from the parts that came ahead, apart from another that stops too', async () => {
    const { page, calls } = setUp()
    const { persistTrackPart, persistRecording } = page.keloCapture
    const [first, second, last] = [Uint8Array.of(1), Uint8Array.of(2), Uint8Array.of(3)]
    for (const bytes of [first, second]) {
      await persistTrackPart({ recordingId: 'long', source: 'mic', bytes })
    }
    await persistRecording({ recordingId: 'short', mic: last })
    // Only `mic` had earlier parts, so it becomes a list with the final piece last: 1, 2, 3.
    // `system` came whole and stays plain bytes, not a list of one.
    await persistRecording({ recordingId: 'long', system: first, mic: last })

    expect(calls).toEqual([
      ['persist', { mic: last }],
      ['persist', { system: first, mic: [first, second, last] }],
    ])
  })

  // The stop goes through in all rows. Of three notes the blank one is dropped and the overlong
  // one kept, hence "received 3, kept 2". A single overlong note is kept too but still logged,
  // whereas missing notes count as none and log nothing.
  test.each([
    [[{ text: 'a' }], 1, undefined],
    [undefined, 0, undefined],
    [[{ text: 'a' }, { text: '  ' }, { text: 'b'.repeat(2501) }], 2, 'received 3, kept 2'],
    [[{ text: 'b'.repeat(2501) }], 1, 'received 1, kept 1'],
    ['private words', 0, 'received non-array, kept 0'],
  ])('stops whatever its notes are, and logs only counts (%#)', async (notes, kept, counts) => {
    const { request, calls, warn } = setUp()
    await request('kelo:transcribe', { ...stop, notes })
    expect(calls[0]?.[1]).toHaveProperty('notes.length', kept)
    expect(warn.mock.calls).toEqual(counts ? [[`Kelo: stop notes normalized — ${counts}`]] : [])
  })

  // Bad details are repaired, because refusing them would lose the recording over a title. A bad
  // `wavPath` has no substitute and is the one thing refused here.
  test('stops whatever its details are, but not without its audio', async () => {
    const { request, calls } = setUp()
    const title = 'я'.repeat(201)
    await request('kelo:transcribe', { ...stop, title, project: '', participantCount: 99 })
    // The title is 201 equal letters, so `slice(1)` gives the expected 200 whichever end is cut.
    const repaired = { title: title.slice(1), project: 'Без проекта', participantCount: undefined }
    expect(calls[0]?.[1]).toMatchObject({ ...repaired, wavPath: stop.wavPath })
    // Anchored at both ends, so the message may carry no detail of the payload.
    await expect(request('kelo:transcribe', { ...stop, wavPath: 1 })).rejects.toThrow(
      /^Kelo IPC: invalid stop request$/,
    )
  })

  // The two fields a status report cannot do without. If they are valid, they survive a bad
  // optional field.
  const core = { phase: 'recording', elapsedSec: 5 }
  const full = { ...core, project: 'Sales', participantCount: null }

  // An unknown key is dropped silently. With a bad `participantCount` only the core is left, so
  // the valid `project` goes too. A fractional `elapsedSec` breaks the core itself, and nothing is
  // reported.
  test.each([
    [{ ...full, extra: 1 }, full, undefined],
    [{ ...full, participantCount: 9 }, core, 'ipc_recording_status_partial'],
    [{ ...full, elapsedSec: 2.5 }, undefined, 'ipc_recording_status_invalid'],
  ])('reports %j as %j', (report, status, code) => {
    const { send, calls, warn } = setUp()
    send('kelo:recordingStatusChanged', report)
    // Strict, so a `page` key holding undefined would fail: the report gets that key only when
    // there is a page.
    expect(calls).toStrictEqual(status ? [['status', status]] : [])
    expect(warn.mock.calls).toEqual(code ? [[expect.stringContaining(code)]] : [])
  })
})

describe('a round of the agent', () => {
  // Gathers the four kinds of push in one list, each under its own key, so a test sees both their
  // kind and their order. The api holds nothing but the operation under test.
  function setUpRound(askAgentStream: KeloApi['askAgentStream']) {
    const { kelo, keloCapture } = setUp({ api: { askAgentStream } as KeloApi }).page
    const pushes: unknown[] = []
    keloCapture.onAgentStreamChunk((chunk) => pushes.push({ chunk }))
    keloCapture.onAgentStreamDone((done) => pushes.push({ done }))
    keloCapture.onAgentStreamToolCalls((tools) => pushes.push({ tools }))
    keloCapture.onAgentStreamError((failed) => pushes.push({ failed }))
    const ask = (requestId?: string) => kelo.askAgentStream({ ...question, requestId }, () => {})
    return { ask, pushes }
  }

  test('answers with a fresh id before it ends, and tags every push with it', async () => {
    // Never settles, so `ask()` below can return only if the id is sent without waiting for the
    // answer to finish.
    const operation = vi.fn<KeloApi['askAgentStream']>(() => new Promise(() => {}))
    const { ask, pushes } = setUpRound(operation)
    const requestId = await ask()
    // The operation gets the request and three callbacks. The test calls these by hand, in place
    // of a model that is answering.
    const [request, onDelta, onCitation, onToolCalls] = operation.mock.lastCall ?? []

    onDelta?.('Да')
    // An empty final answer is still an answer and must arrive as `a: ''`, while the undefined
    // budget note leaves no key. The next call is the reverse case.
    onCitation?.([], undefined, '')
    onCitation?.([], 'cutoff')
    onToolCalls?.([])

    expect(requestId).toHaveLength(36)
    expect(request).toEqual({ ...question, requestId })
    expect(pushes).toStrictEqual([
      { chunk: { requestId, delta: 'Да' } },
      { done: { requestId, citation: [], a: '' } },
      { done: { requestId, citation: [], budgetNote: 'cutoff' } },
      { tools: { requestId, calls: [] } },
    ])
  })

  // An error's message goes to the page as its code. An empty message, or a thrown value that is
  // no Error, gives the fallback code instead.
  test.each([
    [new Error('CONSENT_REQUIRED'), 'CONSENT_REQUIRED'],
    [new Error(), 'llm_unavailable'],
    ['not an error', 'llm_unavailable'],
  ])('pushes the failure %s as %s', async (failure, error) => {
    const { ask, pushes } = setUpRound(() => Promise.reject(failure))
    // The id the page chose is kept, and the request resolves although the operation failed. The
    // failure reaches the page only as a push.
    expect(await ask('r1')).toBe('r1')
    expect(pushes).toEqual([{ failed: { requestId: 'r1', error } }])
  })
})
