/*
 * Tests what a change of account clears, keeps and stores, through a whole app on a fake page.
 * Most cases start from inTheCodeDialog, which signs Anna in and fills the state that belongs to
 * her. The race cases hold answers back, change the account and then release them, to show that an
 * old answer does not reach the new state.
 */
import type { Template } from '@kelo/shared-types'
import { expect, test, vi } from 'vitest'
import { anAccount } from '../../../../../test/support/builders.ts'
import { pageObjects, push } from '../../../../../test/support/page/fakePage.ts'
import { lateAnswers } from '../../../../../test/support/page/lateAnswers.ts'
import { startRecordingApp } from '../../../../../test/support/page/recordingApp.ts'
import { settle, startApp } from '../../../../../test/support/page/startApp.tsx'
import { gateOf } from '../window/gate.ts'

type App = Awaited<ReturnType<typeof startApp>>

const anna = anAccount({ emailVerified: false })
const boris = anAccount({ email: 'boris@example.com' })
const aTemplate = (id: string): Template => ({ id, name: id, structure: '', builtin: false })

/** Anna has just registered, and got one code wrong in the reopened dialog. */
async function inTheCodeDialog() {
  const app = await startApp({
    api: {
      register: async () => anna,
      login: async () => boris,
      listTemplates: async () => [aTemplate('annas')],
    },
  })
  // Anna's address is unconfirmed, so registering opens the code step as a whole screen and sets
  // codeSentAt. Settling lets her templates arrive.
  await app.actions.register(anna.email, 'password', true)
  await settle()
  expect(gateOf(app.state())).toBe('verifyEmail')
  // Moves the step from 'screen' to 'modal'. With the two calls below, the fields that the tests
  // expect to be reset now differ from their reset values.
  app.actions.openVerifyEmail({ justSent: true })
  app.actions.recordWrongCodeAnswer()
  app.actions.toggleAgent()
  expect(app.state()).toMatchObject({
    codeSentAt: expect.any(Number),
    templates: [{ id: 'annas' }],
  })
  return app
}

// The expected values differ because the patches do: a forced sign-out closes the agent panel,
// while a deletion closes just the settings and leaves the agent open.
test.each<[string, (app: App) => unknown, object]>([
  ['a sign-out', ({ actions }) => actions.logout(), { auth: null, route: 'login' }],
  ['a forced sign-out', () => push('kelo:authLoggedOut'), { auth: null, agentOpen: false }],
  ['a deletion', ({ actions }) => actions.deleteAccount(), { auth: null, agentOpen: true }],
  ['a sign-in', ({ actions }) => actions.login('b', 'p'), { auth: boris, route: 'library' }],
])('%s leaves nothing of the account, late answers included', async (_, change, expected) => {
  const app = await inTheCodeDialog()
  const { kelo, actions } = app
  const codes = lateAnswers(vi.spyOn(pageObjects.keloAccount, 'verifyEmailCode'))
  const rereads = lateAnswers(kelo.refreshMe)
  const created = lateAnswers(kelo.createTemplate)
  // These answers are never released. Otherwise the sign-in as Boris would load the list again,
  // and templates would not stay empty.
  lateAnswers(kelo.listTemplates)
  void actions.verifyEmailCode('123456')
  void actions.refreshAuth()
  void actions.createTemplate({ name: 'late', structure: 'x' })

  await change(app)
  await codes.answer(0)
  await rereads.answer(0, anna)
  await created.answer(0, aTemplate('late'))

  // The one call is the refreshAuth above. The late code answer finds another account and returns
  // before its own reread.
  expect(kelo.refreshMe).toHaveBeenCalledOnce()
  expect(app.state()).toMatchObject({
    verifyEmailOpen: false,
    verifyEmailJustSent: false,
    codeSentAt: null,
    wrongCodeAnswers: 0,
    templates: [],
    ...expected,
  })
})

test.each<[string, (actions: App['actions']) => unknown]>([
  ['a sign-out', (actions) => actions.logout()],
  ['a forced sign-out', () => push('kelo:authLoggedOut')],
])('%s leaves a recording its screen until it stops', async (_, change) => {
  const { actions, record, state, stopRecording, store } = await startRecordingApp()
  // Sets the account straight in the store, so this case needs no sign-in.
  store.set({ auth: anna, guestMode: false })
  await record()
  await change(actions)
  // While a recording is being captured, signedOut picks the route 'recording' instead of 'login'.
  expect([gateOf(state()), state().route]).toEqual([null, 'recording'])

  actions.pauseRecording()
  expect(gateOf(state())).toBeNull()
  // The account has been gone since the change above; the sign-in gate was held back just by the
  // recording.
  await stopRecording()
  expect(gateOf(state())).toBe('signIn')
})

test('signing in again as the same account brings its templates back', async () => {
  // The e-mail stays the same here, so it is the moved sessionEpoch that makes the templates load
  // again.
  const { kelo, actions, state } = await inTheCodeDialog()
  kelo.login.mockResolvedValue(anna)
  await actions.login(anna.email, 'password')
  await settle()
  expect(state().templates).toHaveLength(1)
})

test('a wrong code keeps the step open; the right one confirms the address, whatever is read then', async () => {
  const { kelo, actions, state } = await inTheCodeDialog()
  const wrong = new Error('Kelo backend: HTTP 400 [verification_code_invalid]')
  // Only the first code fails. Since refreshMe fails too, emailVerified can come only from the
  // change that verifyEmailCode applies to the record itself.
  vi.spyOn(pageObjects.keloAccount, 'verifyEmailCode').mockRejectedValueOnce(wrong)
  kelo.refreshMe.mockRejectedValue(new Error('Failed to fetch'))

  await expect(actions.verifyEmailCode('000000')).rejects.toBe(wrong)
  expect(state().verifyEmailOpen).toBe('modal')
  await actions.verifyEmailCode('123456')
  expect(state()).toMatchObject({ verifyEmailOpen: false, auth: { emailVerified: true } })
})

// When logout fails, the main process decides: with a session left Anna stays signed in, without
// one the sign-out is completed.
test.each([
  [true, anna],
  [false, null],
])('after a failed sign-out with a session left: %s, the account is %o', async (isLeft, auth) => {
  const { kelo, actions, state } = await inTheCodeDialog()
  kelo.logout.mockRejectedValue(new Error('the disk is full'))
  vi.spyOn(pageObjects.keloAccount, 'hasSession').mockResolvedValue(isLeft)
  await actions.logout()
  expect(state().auth).toEqual(auth)
})

test('the guest choice is stored, and withdrawn by a sign-in', async () => {
  const { kelo, actions, state } = await startApp({ api: { login: async () => boris } })
  actions.skipAuth()
  await actions.login(boris.email, 'password')
  // The first call comes from skipAuth, the second from the sign-in that follows it.
  expect(kelo.setAuthSkipped.mock.calls).toEqual([[true], [false]])
  expect(state()).toMatchObject({ guestMode: false, user: { name: 'boris', initials: 'BO' } })
})
