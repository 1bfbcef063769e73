import { meetingScreen } from '../meeting/screen.ts'
import { expectAccessible } from '../support/accessibility.ts'
import { openMeeting, seedDocument } from '../support/meetings.ts'
import { signIn } from '../support/signIn.ts'
import { expect, test } from '../support/test.ts'
import { settingsDialog } from './dialog.ts'

test('templates are copied, written, edited and deleted, and the summary tab offers them', async ({
  kelo,
  page,
  backend,
}) => {
  const app = await kelo.launch()
  const settings = settingsDialog(page)
  await settings.open('Шаблоны')
  await expectAccessible(settings.button('Войти'))

  const account = backend.addAccount({ hasCloudConsent: true })
  const meeting = await seedDocument(kelo, app, { title: 'План', text: 'Цели' })
  // The 503 goes on until heal() is called, so the failed state cannot mend itself before the
  // retry button is checked.
  const heal = backend.always('GET /templates').answer(503)
  await signIn(page, app, account)
  await openMeeting(page, app, meeting)
  const screen = meetingScreen(page)
  await screen.tab('Саммари').click()
  await expect(screen.button('Повторить')).toBeVisible()
  heal()
  // Holding the answer keeps the button in its checking state, where it must still have the focus
  // that the key press gave it.
  const retry = backend.once('GET /templates').hold()
  await screen.button('Повторить').press('Enter')
  await retry.arrived
  await expect(screen.button('Проверяем…')).toBeFocused()
  await expectAccessible(screen.button('Проверяем…'))
  retry.release()
  await screen.button('Создать шаблон').click()

  const name = settings.field('Название')
  const structure = settings.dialog.getByRole('textbox', { name: 'Структура саммари' })
  await expect(structure).toBeDisabled()
  await settings.button('Создать копию').click()
  await settings.button('Создать').click()
  await expect(name).toHaveValue('Стандарт')

  await settings.button('Новый шаблон').click()
  await name.fill('Ретро')
  await settings.button('Создать').click()
  await expect(settings.alert).toHaveText('Заполните название и структуру')
  await expectAccessible(settings.alert)
  await structure.fill('## Что улучшить')
  backend.once('POST /templates').answer(500)
  await settings.button('Создать').click()
  await expect(settings.alert).toHaveText('Не удалось сохранить шаблон')
  const refusal = backend.once('POST /templates').hold()
  await settings.button('Создать').click()
  await refusal.arrived
  await expect(structure).not.toBeEditable()
  // The stand-in has made it, and refuses it only then.
  account.templates.pop()
  // Leaves the draft while its request is pending. The refusal must then wait with the draft,
  // which is created below without typing anything again.
  await settings.button('Стандарт').click()
  refusal.release(500)
  await expect(settings.button('Создать копию')).toBeEnabled()
  await settings.button('Новый шаблон').click()
  await expect(settings.alert).toHaveText('Не удалось сохранить шаблон')
  await settings.button('Создать').click()
  await expect(name).toHaveValue('Стандарт')
  // The arrays must match in length too: the copy and one Ретро, with nothing left from the
  // refused attempts.
  expect(account.templates).toMatchObject([
    { name: 'Копия - Стандарт', structure: expect.stringContaining('## Главное') },
    { name: 'Ретро', structure: '## Что улучшить' },
  ])

  await settings.button('Ретро').click()
  await name.fill('Ретро отдела')
  const answer = backend.once('PATCH /templates/:id').hold()
  await settings.button('Сохранить').click()
  await answer.arrived
  // The late refusal belongs to the template that was left: the copy shows no alert, and going
  // back shows it beside the unsaved name.
  await settings.button('Копия - Стандарт').click()
  answer.release(500)
  await expect(settings.button('Сохранить')).toBeEnabled()
  await expect(settings.alert).toHaveCount(0)
  await settings.button('Ретро').click()
  await expect(settings.alert).toHaveText('Не удалось сохранить шаблон')
  await expect(name).toHaveValue('Ретро отдела')

  await name.fill('Ретро команды')
  await settings.button('Сохранить').click()
  await expect(settings.button('Ретро команды')).toBeVisible()
  await settings.button('Копия - Стандарт').click()
  await settings.button('Удалить').click()
  await expect(name).toHaveValue('Стандарт')
  await settings.close()
  // The summary tab follows the changes without a reload.
  await expect(screen.button('Ретро команды')).toBeVisible()
  await expect(screen.button('Копия - Стандарт')).toBeHidden()

  await app.quit()
  // Offline before the launch, the restarted app cannot ask the server about the account, so the
  // dialog must offer no account action.
  backend.goOffline()
  await kelo.launch()
  await settings.open()
  await expect(settings.row('Аккаунт')).toContainText('Нет связи с сервером')
  await expect(settings.dialog).not.toContainText(/Пароль|Выйти|Войти|Удалить/)
  await expectAccessible(settings.dialog)
  await settings.show('Шаблоны')
  await expectAccessible(settings.button('Проверить снова'))
  backend.goOnline()
  await settings.button('Проверить снова').click()
  await expect(settings.button('Ретро команды')).toBeVisible()
})
