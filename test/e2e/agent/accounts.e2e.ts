import type { Page } from '@playwright/test'
import { DEMO_MEETING_ID, DEMO_TITLE } from '../../../src/shared/demo/demoMeeting.ts'
import type { Account } from '../../support/backend/service/accounts.ts'
import { chooseInAccountMenu } from '../firstRun/steps.ts'
import { expectAccessible } from '../support/accessibility.ts'
import { openMeeting, seedDocument, seedMeeting } from '../support/meetings.ts'
import { signIn, submitSignInForm } from '../support/signIn.ts'
import { expect, test } from '../support/test.ts'
import { agentPanel, followCitation, roundsSeenBy, STREAM } from './panel.ts'

/** Through the screens, so that the page is not reloaded in between. */
async function switchAccount(page: Page, account: Account): Promise<void> {
  await chooseInAccountMenu(page, 'Выйти')
  await page.getByRole('button', { name: 'У меня уже есть аккаунт' }).click()
  await submitSignInForm(page, account)
}

test('nothing reaches the service until the account that asks has consented', async ({
  page,
  kelo,
  backend,
}) => {
  const app = await kelo.launch()
  await seedDocument(kelo, app, { title: 'Договор', text: 'Тайный бюджет утверждён.' })
  const account = backend.addAccount({})
  await signIn(page, app, account)
  const panel = agentPanel(page)
  const dialog = page.getByRole('dialog', { name: 'Отправить текст записей в облако?' })
  const agree = () => dialog.getByRole('button', { name: 'Согласен, спросить агента' }).click()
  // Searches every recorded request, not just those of the agent, for a word that stands in both
  // the document and the question. A request without a body is searched as an empty string.
  const leaks = () =>
    backend.requests().filter(({ body }) => /Тайный/.test(JSON.stringify(body ?? '')))
  await panel.open()

  await panel.ask('Тайный бюджет?')
  await expectAccessible(dialog)
  await dialog.getByRole('button', { name: 'Отмена' }).click()
  await expect(panel.last).toContainText('Нужно согласие')

  // The consent request fails this once. Agreeing in the dialog is then not enough, and the
  // question has to end in an error instead of going out.
  backend.once('POST /consent').reset()
  await panel.ask('Тайный бюджет?')
  await agree()
  await expect(panel.last).toContainText('Не удалось связаться с ассистентом')
  await expectAccessible(panel.last)

  // Holding the consent request open lets the stop fall between the agreement and the service's
  // reply. After the release the consent is still recorded, but the stopped question must not
  // follow it.
  const recording = backend.once('POST /consent').hold()
  await panel.ask('Тайный бюджет?')
  await agree()
  await recording.arrived
  await panel.button('Остановить').click()
  await expect(panel.last).toContainText('Остановлено пользователем')
  recording.release()
  // Waits until the consent is stored before looking for leaks, as a look taken earlier could miss
  // a question sent on the strength of that consent.
  await expect.poll(async () => (await app.bridge.kelo.getSettings()).cloudConsentAt).not.toBeNull()
  expect(leaks()).toEqual([])

  // The service has lost the consent that this device has on record.
  account.hasCloudConsent = false
  // The device still believes in its consent, so the question goes out, is refused, and opens the
  // dialog again.
  await panel.ask('Какой бюджет?')
  await agree()
  await expect(panel.last).toContainText('Ответ на вопрос «Какой бюджет?».')
  // Three turns with the first question and one with this: the repeated round belongs to the same
  // turn and adds no entry.
  await expect(panel.entries).toHaveCount(4)
  // The same question arrives twice, once on the stale local record and once after the renewed
  // agreement.
  expect(roundsSeenBy(backend).map(({ query }) => query)).toEqual([
    'Какой бюджет?',
    'Какой бюджет?',
  ])

  // An unsent draft is left behind on purpose: the switch has to clear the field as well as the
  // former account's turns.
  await panel.field.fill('Черновик')
  await switchAccount(page, backend.addAccount({}))
  await panel.open()
  await expect(panel.field).toHaveValue('')
  await expect(panel.entries).toHaveCount(0)
  await panel.ask('Тайный бюджет?')
  await expect(dialog).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(panel.last).toContainText('Нужно согласие')
  // These are the two rounds of «Какой бюджет?», which carry the document's text. The new
  // account's declined question has added none.
  expect(leaks()).toHaveLength(2)
})

test('after a consent has ended, a no keeps every text here, also after a restart', async ({
  page,
  kelo,
  backend,
}) => {
  let app = await kelo.launch()
  const meeting = await seedMeeting(kelo, app)
  const account = backend.addAccount({ hasCloudConsent: true })
  await signIn(page, app, account)
  const panel = agentPanel(page)
  const consent = page.getByRole('dialog', { name: 'Отправить текст записей в облако?' })
  // Both agent routes count, because the test tries a summary as well as questions in the panel.
  const texts = () => [...backend.requests(STREAM), ...backend.requests('POST /agent')]
  const refuse = () => consent.getByRole('button', { name: 'Отмена' }).click()
  await panel.open()
  await panel.ask('Когда релиз?')
  await expect(panel.last).toContainText('Ответ на вопрос')
  expect(texts()).toHaveLength(1)

  // On another device. Only the first refusal, or a look at the account, tells this one.
  account.hasCloudConsent = false
  await panel.ask('Какой бюджет?')
  await refuse()
  // The second question did reach the service, since this device still counted on the consent.
  // From here on the total has to stay at 2.
  expect(texts()).toHaveLength(2)

  // Tries a question and then a summary. Both have to ask for consent and send nothing once it is
  // declined. The total covers the whole test, so the same check works before and after the
  // restart.
  async function expectSilence() {
    await panel.ask('А срок?')
    await refuse()
    await expect(panel.last).toContainText('Нужно согласие')
    await openMeeting(page, app, meeting)
    await page.getByRole('tab', { name: 'Саммари' }).click()
    await page.getByRole('button', { name: 'Сгенерировать' }).click()
    await refuse()
    expect(texts()).toHaveLength(2)
  }
  await expectSilence()
  // The relaunch shows that the end of the consent is remembered on the device and not just by the
  // running app.
  await app.quit()
  app = await kelo.launch()
  await panel.open()
  await expectSilence()

  // Consent returns on the service's side only. No step below answers a dialog, so the reply can
  // come only if the relaunched app learns of the consent from the account.
  account.hasCloudConsent = true
  await app.quit()
  app = await kelo.launch()
  await panel.open()
  await panel.ask('Когда релиз?')
  await expect(panel.last).toContainText('Ответ на вопрос')
})

test('a conversation outlives a restart, for its own account, until it is deleted', async ({
  page,
  kelo,
  backend,
}) => {
  let app = await kelo.launch()
  // The phrase has 23 characters; nine of them make 207, cut to 200. The cut falls inside a word,
  // so no trailing space disturbs the comparisons with the title below.
  const title = 'Очень длинное название '.repeat(9).slice(0, 200)
  const meeting = await seedDocument(kelo, app, { title, text: 'Бюджет утверждён.' })
  const owner = backend.addAccount({ hasCloudConsent: true })
  await signIn(page, app, owner)
  const panel = agentPanel(page)
  // Matches just the start of a button's name. The name becomes part of a pattern, which is why
  // the call for «Какой бюджет?» leaves off the question mark.
  const row = (name: string) => panel.button(new RegExp(`^${name}`))
  await panel.open()

  // 2000 times 15 characters and a closing word make 30,006. The whole text is compared after the
  // restart, so a stored answer that had been cut short would fail.
  const answer = `${'Длинный ответ. '.repeat(2000)}Конец.`
  backend.agent.reply({ answer })
  await panel.button('Прикрепить запись').click()
  await row('Очень длинное').click()
  await panel.ask('Какой бюджет?')
  await expect(panel.last).toContainText('Конец.')
  // The turn is stored in the background: first its conversation, then the turn itself.
  await expect.poll(() => app.bridge.kelo.listAgentConversations()).toHaveLength(1)
  const [{ id = '' } = {}] = await app.bridge.kelo.listAgentConversations()
  await expect
    .poll(async () => (await app.bridge.kelo.getAgentConversation(id))?.messages)
    .toHaveLength(1)
  await app.quit()

  app = await kelo.launch()
  await panel.open()
  await panel.button('История чатов').click()
  await row('Какой бюджет').click()
  await expect(panel.last.locator('.md')).toHaveText(answer)
  await expect(panel.last.locator('.agent-chip')).toHaveText(title)
  await panel.button(`Документ: ${title} · ${meeting.date}`).click()
  await expect(page.getByRole('heading', { level: 1, name: title })).toBeVisible()

  await panel.button('История чатов').click()
  // Answered after the popover's own request, whose rows would otherwise replace the renamed one.
  await app.bridge.kelo.listAgentConversations()
  await panel.button(/^Действия с чатом/).click()
  await expectAccessible(page.getByRole('menu'))
  await page.getByRole('menuitem', { name: 'Переименовать' }).click()
  await panel.rail.getByLabel('Название чата').fill('Деньги')
  await expectAccessible(panel.rail.getByLabel('Название чата'))
  await page.keyboard.press('Enter')
  await expect(row('Деньги')).toHaveAttribute('aria-current', 'true')

  // The list is empty for the other account, yet the renamed chat is there once its owner returns:
  // switching hides conversations without deleting them.
  await switchAccount(page, backend.addAccount({}))
  await panel.open()
  expect(await app.bridge.kelo.listAgentConversations()).toEqual([])

  await switchAccount(page, owner)
  await panel.open()
  await panel.button('История чатов').click()
  await panel.button('Действия с чатом «Деньги»').click()
  await page.getByRole('menuitem', { name: 'Удалить' }).click()
  await expectAccessible(page.getByRole('alertdialog'))
  await panel.button('Удалить').click()
  await expect(panel.rail).toContainText('Нет сохранённых чатов')
  // The text in the rail does not prove that the stored conversation is gone too, so the store is
  // asked as well.
  await expect.poll(() => app.bridge.kelo.listAgentConversations()).toEqual([])
})

test('a guest without a network tries the demo, in the rail and in a narrow window', async ({
  page,
  kelo,
  backend,
}) => {
  // Offline from before the launch, so nothing in this test, the demo's answer included, can
  // depend on the service.
  backend.goOffline()
  const app = await kelo.launch({ settings: { demoDecided: false, checklistClosed: false } })
  const panel = agentPanel(page)
  await panel.open()
  await expectAccessible(panel.button('Войти'))

  await expect(panel.rail).toHaveCSS('width', '336px')
  await panel.rail.getByRole('separator').hover()
  await page.mouse.down()
  await page.mouse.move(900, 300)
  await page.mouse.up()
  await expect(panel.rail).toHaveCSS('width', '380px')

  await openMeeting(page, app, { id: DEMO_MEETING_ID, title: DEMO_TITLE })
  await expect(panel.field).toBeDisabled()
  await panel.button('О чём эта встреча?').click()
  await expect(panel.last).toContainText('Пример ответа - без запроса в облако')
  const questions = page.locator('[data-coach=agent-questions] button')
  await expect(questions).toHaveCount(2)
  await expect.poll(() => kelo.settings().agentAsked).toBe(true)

  await page.setViewportSize({ width: 620, height: 560 })
  await expect(panel.rail).toHaveCSS('width', '560px')
  await expectAccessible(panel.rail)
  // In the narrow window the rail gives way to the transcript when a citation is followed. Opening
  // it again has to keep the one turn and put the focus on the first question that is left.
  expect(await followCitation(panel.button(`${DEMO_TITLE} · 00:36`))).toContain('00:36')
  await expect(panel.rail).toBeHidden()
  await panel.open()
  await expect(questions.first()).toBeFocused()
  await expect(panel.entries).toHaveCount(1)
})
