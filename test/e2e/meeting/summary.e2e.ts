/*
 * Drives summaries against a controllable backend whose answers can be held, released, failed or
 * taken offline. The first test follows one meeting from consent through editing, regeneration,
 * failure and cancelling, with each step building on the summary left by the last. The second
 * keeps two requests pending at once and checks that each outcome is shown in its own meeting. The
 * third covers the states in which no summary can be made: signed out, out of quota and offline.
 */
import { agentPanel } from '../agent/panel.ts'
import { expectAccessible } from '../support/accessibility.ts'
import { openMeeting, seedMeeting, storedMeeting } from '../support/meetings.ts'
import { signIn } from '../support/signIn.ts'
import { listen } from '../support/speech.ts'
import { expect, test } from '../support/test.ts'
import { meetingScreen } from './screen.ts'

test('a summary is made after consent, edited, made again and cancelled', async ({
  page,
  kelo,
  backend,
}) => {
  const app = await kelo.launch()
  const meeting = await seedMeeting(kelo, app)
  // The note's wording serves as a marker: its text appears in a summary that used the notes and
  // must be missing from one that did not.
  await app.bridge.kelo.saveNotes({
    meetingId: meeting.id,
    notes: [{ id: 'n1', text: 'Спросить про НДС' }],
  })
  await signIn(page, app, backend.addAccount())
  await openMeeting(page, app, meeting)
  const { alert, button, tab, editor, dialogButton, typeAfter, leaveEditor } = meetingScreen(page)
  const summary = editor('Саммари')
  const storedSummary = async () => (await storedMeeting(app, meeting))?.summaryMd

  await test.step('no text leaves the device before the consent', async () => {
    await tab('Саммари').click()
    await button('Один на один').click()
    await button('Сгенерировать').click()
    // Declining once must not count as consent, so the next press asks again, and after both
    // presses the backend has still received nothing.
    await dialogButton('Отмена').click()
    await button('Сгенерировать').click()
    await expect(page.getByRole('dialog', { name: /Отправить текст записей/ })).toBeVisible()
    expect(backend.requests('POST /agent')).toEqual([])

    // Listening begins after the dialog is open, so the list holds just the start and the end of
    // the generation.
    const heard = await listen(page)
    await dialogButton('Согласен, сделать саммари').click()
    await expect(summary).toContainText(/Один на один.*Спросить про НДС/)
    await expect.poll(heard).toEqual(['Генерируем…', 'Саммари готово'])
  })

  await typeAfter('Спросить про НДС', ' завтра')
  await leaveEditor()
  await expect.poll(storedSummary).toContain('НДС завтра')

  await test.step('a new summary replaces the text even under the caret', async () => {
    // Holding the answer opens a gap between request and result, in which text can be typed into
    // the summary about to be replaced.
    const answer = backend.once('POST /agent').hold()
    await button('Пересоздать саммари').click()
    const templates = page.getByRole('group', { name: 'Шаблоны саммари' })
    await templates.getByRole('button', { name: 'Стандарт' }).click()
    // Switches the notes off. The request body is checked below, so neither the note nor the old
    // summary that quotes it may be sent.
    await page.getByRole('switch', { name: 'Учесть мои заметки' }).click()
    await dialogButton('Пересоздать саммари').click()
    await answer.arrived
    await typeAfter('Спросить про НДС', ' утром')
    answer.release()

    await expect(summary).toContainText('Стандарт')
    // The old text and the words typed during the wait are gone for good: undo after the
    // replacement must not bring them back.
    await summary.press('ControlOrMeta+z')
    await leaveEditor()
    await expect(summary).not.toContainText('НДС')
    expect(JSON.stringify(backend.requests('POST /agent').at(-1)?.body)).not.toContain('НДС')
  })

  await test.step('a failure is said once', async () => {
    backend.once('POST /agent').answer(500)
    const heard = await listen(page)
    await button('Пересоздать саммари').click()
    await dialogButton('Пересоздать саммари').click()
    await expect(alert).toBeVisible()
    // Read once, after the alert is visible. The exact list of two shows that the failure is not
    // announced a second time by the alert.
    expect(await heard()).toEqual(['Пересоздаём…', expect.stringMatching(/^Не удалось/)])
  })

  await test.step('a generation is cancelled from any tab', async () => {
    const answer = backend.once('POST /agent').hold()
    await button('Пересоздать саммари').click()
    await dialogButton('Пересоздать саммари').click()
    await answer.arrived
    await expect(button('Пересоздать саммари')).toBeFocused()
    await tab('Транскрипт').click()
    // The status line names the meeting and stays in view on the transcript tab, where it can also
    // be cancelled.
    await expectAccessible(page.getByText('Планёрка · Пересоздаём…'))
    await button('Отменить').click()
    // Waits until the held request is really closed, so cancelling ends the call and does not
    // merely hide its progress.
    await backend.requests('POST /agent').at(-1)?.closed
    await expect(page.getByText(/^Планёрка ·/)).toHaveCount(0)
    // Allows a single heading, so the stored text is still the summary from the second step, with
    // nothing added by the failed or cancelled attempts.
    expect(await storedSummary()).toMatch(/^## Стандарт[^#]*$/)
  })
})

test('two summaries are made at a time, and each meeting tells of its own to whoever comes back', async ({
  page,
  kelo,
  backend,
}) => {
  const app = await kelo.launch()
  const meeting = await seedMeeting(kelo, app)
  const other = await seedMeeting(kelo, app, { title: 'Ретро' })
  // With consent already on the account, pressing the button sends the request without a dialog.
  await signIn(page, app, backend.addAccount({ hasCloudConsent: true }))
  const { alert, button, tab, editor } = meetingScreen(page)

  async function openSummary(of: typeof meeting) {
    await openMeeting(page, app, of)
    await tab('Саммари').click()
  }

  async function askForSummary(of: typeof meeting) {
    const answer = backend.once('POST /agent').hold()
    await openSummary(of)
    await button('Сгенерировать').click()
    // Returning only when the request has arrived ties each held answer to its meeting and keeps
    // both pending together.
    await answer.arrived
    return answer
  }

  const answer = await askForSummary(meeting)
  const otherAnswer = await askForSummary(other)
  await page.getByRole('button', { name: 'Все записи' }).click()
  await openSummary(meeting)
  await expect(page.getByText('Планёрка · Генерируем…')).toBeVisible()
  await expect(button('Сгенерировать')).toHaveAttribute('aria-busy')

  await openSummary(other)
  // The wait is set up before the answer is released, or the console line could slip by. It marks
  // the moment the first meeting's failure reached the page while the other meeting was on screen.
  const failure = page.waitForEvent('console', (line) => line.text().includes('generateSummary'))
  answer.release(500)
  await failure
  await expect(page.getByText('Ретро · Генерируем…')).toBeVisible()
  await openSummary(meeting)
  await expect(alert).toContainText('Не удалось сгенерировать саммари')
  otherAnswer.release()
  await openSummary(other)
  await expect(editor('Саммари')).toContainText('Стандарт')
  // Two requests in all: opening a meeting again shows its state without asking for another
  // summary.
  expect(backend.requests('POST /agent')).toHaveLength(2)
})

test('a guest, a spent quota and an offline start each get their own view', async ({
  page,
  kelo,
  backend,
}) => {
  const app = await kelo.launch()
  const meeting = await seedMeeting(kelo, app)
  const { button, tab, alert } = meetingScreen(page)
  await page.reload()
  await openMeeting(page, app, meeting)
  await tab('Саммари').click()
  await expectAccessible(button('Войти'))
  await button('Войти').click()
  await expect(page.locator('.app[data-gate=signIn]')).toBeVisible()

  await signIn(page, app, backend.addAccount({ hasCloudConsent: true }))
  await openMeeting(page, app, meeting)
  await tab('Саммари').click()
  // The alert shows these seconds as minutes: 2700 / 60 = 45 needed and 1200 / 60 = 20 available.
  const refusal = {
    code: 'device_free_pool_exhausted',
    neededSeconds: 2700,
    availableSeconds: 1200,
  }
  backend.once('POST /agent').answer(402, refusal)
  await button('Сгенерировать').click()
  await expect(alert).toContainText(/нужно 45 мин.*доступно 20 мин/)
  // Searched on the whole page, since a retry button anywhere would invite a request that the
  // quota refuses.
  await expect(page.getByRole('button', { name: /Сгенерировать|Попробовать снова/ })).toHaveCount(0)
  await expectAccessible(alert)
  await button('Скрыть').click()
  await expect(alert).toHaveCount(0)

  await app.quit()
  // The backend goes away between the two launches, so the second one starts without ever reaching
  // it.
  await backend.goOffline()
  await openMeeting(page, await kelo.launch(), meeting)
  await tab('Саммари').click()
  await button('Проверить снова').click()
  await expect(page.getByText('Связи с сервером всё ещё нет')).toBeVisible()
  await expect(button('Проверить снова')).toBeFocused()
  const agent = agentPanel(page)
  await agent.open()
  await expectAccessible(agent.button('Проверить снова'))
  await backend.goOnline()
  // The application looks for the service by itself too, and may be the first to find it.
  await button(/Проверить снова|Стандарт/).click()
  await expect(button('Сгенерировать')).toBeEnabled()
})
