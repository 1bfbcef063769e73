/*
 * Drives `BackendClient` against a test service, from registration to deletion, and through
 * templates, headers, failures, redirects and the secrecy of tokens. `testCloud` starts signed out
 * and `signedInCloud` with Anna's session, while `launch` makes another client over the same
 * stored files, as a restart would. A fault set by `backend.once` replaces one answer of its
 * route; later requests there get the ordinary one, which lets a test show that the session has
 * survived.
 */
import fs from 'node:fs'
import http from 'node:http'
import path from 'node:path'
import { format } from 'node:util'
import { expect, onTestFinished, test, vi } from 'vitest'
import { failWith, signedInCloud, testCloud } from '../../../test/support/backend/testCloud.ts'
import { listenOnLoopback } from '../../../test/support/listen.ts'

const summaryRequest = {
  mode: 'summary',
  templateId: 'standard',
  transcript: 'Анна: начнём',
  transcriptionSeconds: 0,
} as const

test('takes an account from its registration to its deletion', async () => {
  const { backend, client, launch, userDataDir, onLoggedOut } = await testCloud()
  const email = 'vera@example.com'
  expect(await client.register(email, 'first-password', true)).toMatchObject({
    email,
    emailVerified: false,
  })
  const vera = backend.account(email)
  await expect(client.register(email, 'first-password', true)).rejects.toThrow('[email_taken]')

  await expect(client.verifyEmailCode('000000')).rejects.toThrow('[verification_code_invalid]')
  await client.resendVerification(email, 'confirm')
  await client.verifyEmailCode(String(vera.mailedCode))
  await client.updateProfile('Вера')

  // The wrong password is answered with 400. A 401 would be taken for an expired access token and
  // set off a refresh.
  const change = { oldPassword: 'wrong-password', newPassword: 'second-password' }
  await expect(client.changePassword(change)).rejects.toThrow('HTTP 400')
  await client.changePassword({ ...change, oldPassword: 'first-password' })

  // The same request is refused before the consent and answered after it, so the consent alone
  // makes the difference.
  await expect(client.agent(summaryRequest)).rejects.toThrow('HTTP 403 [consent_required]')
  await client.consent('dialog')
  expect(await client.agent(summaryRequest)).toMatchObject({ a: '## Стандарт\n\n- Анна: начнём' })
  expect(await client.getModels()).toEqual(backend.agent.models)
  vera.pdnConsent = 'outdated'
  await client.reacceptPdnConsent()

  const restarted = launch()
  // Both values come from the stored session, before `restore` has asked the service anything.
  expect([restarted.hasSession(), restarted.currentUserId()]).toEqual([true, vera.id])
  expect(await restarted.restore()).toEqual({
    email,
    emailVerified: true,
    name: 'Вера',
    hasCloudConsent: true,
    pdnConsentOutdated: false,
  })

  await restarted.logout()
  // Polled, because `logout` starts the revocation without waiting for it.
  await expect.poll(() => backend.sessionCount(vera)).toBe(0)
  expect([launch().hasSession(), launch().currentUserId()]).toEqual([false, null])

  await restarted.login(email, 'second-password')
  await restarted.deleteAccount()
  expect(restarted.hasSession()).toBe(false)
  // Deleting the account must also leave no session file on the device.
  expect(fs.readdirSync(userDataDir)).toEqual([])
  await expect(restarted.login(email, 'second-password')).rejects.toThrow('[invalid_credentials]')
  // Every session here was ended by the user's own call, which must not be reported as a refusal
  // by the service.
  expect(onLoggedOut).not.toHaveBeenCalled()
})

test('creates, changes and deletes templates, whatever their ids hold', async () => {
  const { client, anna } = await signedInCloud()
  // Put into a path as it stands, this id would add a segment and open a query. `templatePath`
  // turns it into `a%2Fb%20c%3F`.
  const odd = { id: 'a/b c?', name: 'Odd', structure: '## A', builtin: false }
  anna.templates.push(odd)

  const created = await client.createTemplate({ name: 'Retro', structure: '## Good' })
  await client.updateTemplate(created.id, { name: 'Retrospective' })
  await client.deleteTemplate(odd.id)

  const own = (await client.listTemplates()).filter(({ builtin }) => !builtin)
  expect(own).toEqual([{ ...created, name: 'Retrospective' }])
})

test('names its version and language, and sends a token and a body only where due', async () => {
  const { backend, client, anna } = await testCloud()
  const deviceHash = 'ab'.repeat(32)
  await client.login(anna.email, anna.password, deviceHash)
  // Sent while signed in, to show that the request goes without a token even when there is one.
  await client.resendVerification(anna.email)

  const json = 'application/json'
  const requests = backend.requests()
  // Two calls make three requests: the middle one is the first look at the account that a sign-in
  // takes by itself.
  expect(
    requests.map(({ headers, body }) => [headers.authorization, headers['content-type'], body]),
  ).toEqual([
    [undefined, json, { email: anna.email, password: anna.password, deviceHash }],
    [`Bearer ${client.currentAccessToken()}`, undefined, undefined],
    [undefined, json, { email: anna.email }],
  ])
  for (const { headers } of requests) {
    expect(headers).toMatchObject({ 'x-kelo-client-api': '2', 'accept-language': 'en' })
  }
})

test('tells a refusal, a foreign answer, a lost network and a cancel apart', async () => {
  const { backend, client, anna } = await signedInCloud()
  const resend = () => client.resendVerification(anna.email)
  // These three are accepted and use up the allowance, so the fourth gets a real 429 from the
  // service.
  await Promise.all([resend(), resend(), resend()])
  await expect(resend()).rejects.toMatchObject({ name: 'HttpError', status: 429 })

  backend.once('GET /me').answer(200, '<html>Join our Wi-Fi</html>')
  await expect(client.getMe()).rejects.toThrow(/^Kelo backend: the answer is no JSON$/)

  backend.goOffline()
  // The failed deletion must leave the session alive, because `session.end` comes only after a
  // good answer.
  await expect(client.deleteAccount()).rejects.toThrow('fetch failed')
  backend.goOnline()

  const cancel = new AbortController()
  backend.once('POST /agent').hang()
  const summary = client.agent(summaryRequest, cancel.signal)
  // Without this wait the abort could come before the request has left, and would not test a call
  // under way.
  await backend.waitForRequest('POST /agent')
  cancel.abort()
  await expect(summary).rejects.toMatchObject({ name: 'AbortError' })
  // None of the failures above, from the foreign page to the cancel, may have ended the session.
  expect(await client.getMe()).toMatchObject({ email: anna.email })
})

test('takes what the service leaves empty for absent', async () => {
  const { backend, client } = await signedInCloud()
  // The schemas default a missing member but would refuse a null one, so nulls have to be gone
  // before the check.
  const template = { id: 't1', name: 'Retro', desc: null, structure: null, builtin: null }
  backend.once('GET /templates').answer(200, [template])
  expect(await client.listTemplates()).toEqual([
    { id: 't1', name: 'Retro', structure: '', builtin: false },
  ])
  const source = { meetingId: 'm1', title: 'Sync', tc: '00:05' }
  const answer = { kind: 'answer', a: 'Yes', citation: [{ ...source, kind: null }] }
  backend.once('POST /agent').answer(200, { ...answer, budgetNote: null })
  // The null `kind` and `budgetNote` are absent from the result, and the citation itself is kept.
  expect(await client.agent(summaryRequest)).toEqual({ ...answer, citation: [source] })
})

test('takes an answer of another shape, or without an end, for a failure', async () => {
  const { backend, client } = await signedInCloud()
  const asks = {
    'GET /me': () => client.getMe(),
    'PATCH /me/profile': () => client.updateProfile('A'),
    'GET /models': () => client.getModels(),
    'GET /templates': () => client.listTemplates(),
    'POST /templates': () => client.createTemplate({ name: 'A', structure: '' }),
    'POST /agent': () => client.agent(summaryRequest),
    'GET /announcements/account': () => client.getAnnouncements(),
  } as const
  for (const [route, ask] of Object.entries(asks) as [keyof typeof asks, () => unknown][]) {
    // An empty array is not among these bodies, since it is a valid answer for models and
    // templates. `[{}]` and `[null]` are lists whose items do not fit.
    for (const body of [undefined, {}, { models: [] }, [{}], [null], 'null', 7]) {
      backend.once(route).answer(200, body)
      await expect(ask(), `${route} ${JSON.stringify(body)}`).rejects.toThrow()
    }
    // The client has to give up by itself here, or the test would wait for an end that never
    // comes.
    backend.once(route).endless()
    await expect(ask(), route).rejects.toThrow(/too long|HTTP 4/)
  }
})

test('sends no text, password or token on to another host', async () => {
  const { backend, client, anna, signIn } = await signedInCloud()
  const strangers: string[] = []
  // Answers every request well, so a followed redirect would show up in `strangers` rather than as
  // a network error.
  const stranger = http.createServer((request, response) => {
    strangers.push(`${request.method} ${request.headers.authorization}`)
    response.end('{}')
  })
  const location = `http://localhost:${await listenOnLoopback(stranger)}/`
  onTestFinished(() => void stranger.close())

  // Both a POST with text in its body and a GET with a token are tried with each status, and the
  // caller sees the redirect itself as the failure.
  for (const status of [301, 302, 303, 307, 308]) {
    backend.once('POST /agent').answer(status, undefined, { location })
    await expect(client.agent(summaryRequest)).rejects.toThrow(`HTTP ${status}`)
    backend.once('GET /me').answer(status, undefined, { location })
    await expect(client.getMe()).rejects.toThrow(`HTTP ${status}`)
  }
  // A 307 tells a client to repeat the method and body, so following it would hand over the
  // password.
  backend.once('POST /auth/login').answer(307, undefined, { location })
  await expect(signIn(anna)).rejects.toThrow('HTTP 307')
  expect(strangers).toEqual([])

  // A redirect within the service's own host is still followed for a GET, so the refusals above
  // depend on the target.
  backend.once('GET /me').answer(302, undefined, { location: '/me' })
  expect(await client.getMe()).toMatchObject({ email: anna.email })
})

test('lets no token reach a file or a log line in plain text', async () => {
  const logs = [vi.spyOn(console, 'warn'), vi.spyOn(console, 'error')]
  const { backend, client, launch, signIn, boris, secrets, userDataDir } = await signedInCloud()
  // This failure and the one of `renameSync` below happen once each, to provoke the warnings that
  // are then searched for tokens.
  vi.spyOn(secrets, 'decrypt').mockImplementationOnce(failWith('locked'))
  backend.expireAccessTokens()
  await client.getMe()
  vi.spyOn(fs, 'renameSync').mockImplementationOnce(failWith('ENOSPC'))
  await launch().restore()
  await signIn(boris)

  // `format` renders the arguments as the console would, so a token inside an error object is
  // found too.
  const lines = logs.flatMap((log) => log.mock.calls.map((args) => format(...args)))
  const files = fs
    .readdirSync(userDataDir)
    .map((name) => fs.readFileSync(path.join(userDataDir, name)))
  // The exact counts keep the search below from passing merely because nothing was logged or
  // stored.
  expect([lines.length, files.length]).toEqual([2, 2])
  const written = [...lines, ...files].join('\n')
  // Covers every token issued during the test, not just the current pair, and also Boris's account
  // id.
  for (const secret of [...backend.issuedTokens(), boris.id]) expect(written).not.toContain(secret)
})
