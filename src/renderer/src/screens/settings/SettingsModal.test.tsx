/*
 * Opens the settings window on one section at a time and checks what happens when a save is
 * refused, late or repeated. The tests work through labels and button texts, as a user would, and
 * compare what the window shows with the calls made and the app state. Where timing matters,
 * lateAnswers keeps requests pending until a test answers or refuses them by index.
 */
import { fireEvent, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { anAccount } from '../../../../../test/support/builders.ts'
import { alertText, button, press } from '../../../../../test/support/page/controls.ts'
import { pageObjects } from '../../../../../test/support/page/fakePage.ts'
import { lateAnswers } from '../../../../../test/support/page/lateAnswers.ts'
import { renderWithApp, settle } from '../../../../../test/support/page/startApp.tsx'
import type { KeloApi } from '../../../../shared/api/index.ts'
import type { SettingsSection } from '../../state/appState.ts'
import { SettingsModal } from './SettingsModal.tsx'

const field = (name: string) => screen.getByLabelText<HTMLInputElement>(name)
const type = (name: string, value: string) => fireEvent.change(field(name), { target: { value } })

/**
 * Never settles, so the question about media permissions stays open for the whole test and brings
 * no late update.
 */
const undecided = () => new Promise<never>(() => {})

/**
 * The answers cover an account, a project and a template of the user's own, so a test can open its
 * section without further setup.
 */
function openOn(settingsSection: SettingsSection) {
  const template = { id: 'own', name: 'Ретро', structure: '## Итоги', builtin: false }
  return renderWithApp(<SettingsModal />, {
    api: {
      getAuth: async () => anAccount(),
      refreshMe: async () => anAccount(),
      getMediaPermissions: undecided,
      listProjects: async () => ['Клиент'],
      listTemplates: async () => [template],
    },
    state: { settingsOpen: true, settingsSection },
  })
}

// «7 chars» is exactly seven characters, one below the minimum. «current one» is long enough, so
// it gets as far as the comparison with the current password.
test.each([
  ['current one', '7 chars', 'не короче 8 символов'],
  ['current one', 'current one', 'должен отличаться'],
])('the password "%s" cannot become "%s"', async (current, next, text) => {
  const { kelo } = await openOn('account')
  await press('Сменить пароль')
  type('Текущий пароль', current)
  type('Новый пароль', next)
  await press('Сохранить пароль')
  expect(alertText()).toContain(text)
  expect(kelo.changePassword).not.toHaveBeenCalled()
})

test('an account that could not be read at the start is asked for again', async () => {
  vi.spyOn(pageObjects.keloAccount, 'hasSession').mockResolvedValue(true)
  // Only the first read gives null, so the button below can appear only if the account is read a
  // second time.
  const getAuth = vi.fn<KeloApi['getAuth']>(async () => anAccount()).mockResolvedValueOnce(null)
  await renderWithApp(<SettingsModal />, {
    api: { getAuth, refreshMe: async () => anAccount(), getMediaPermissions: undecided },
    state: { settingsOpen: true, settingsSection: 'account', guestMode: false },
  })
  expect(button('Сменить пароль')).toBeTruthy()
})

test('a double click does not answer the question about deleting the account', async () => {
  const { kelo } = await openOn('account')
  fireEvent.click(button('Удалить'), { detail: 1 })
  // The detail of a click is its count in a series. The value 2 makes this the second half of a
  // double click, landing on the confirmation that the first half opened.
  fireEvent.click(button('Удалить навсегда'), { detail: 2 })
  expect(kelo.deleteAccount).not.toHaveBeenCalled()
})

test('after two quick presses, a switch ends on the one that was saved', async () => {
  const { kelo } = await openOn('recording')
  const saves = lateAnswers(kelo.setOpenAtLogin)
  const autostart = field('Запускать при входе в систему')
  fireEvent.click(autostart)
  fireEvent.click(autostart)
  await saves.answer(0, undefined)
  // The first press saved «on», but the second is still pending, so the switch keeps showing
  // «off». Once that is refused, it returns to the saved «on».
  expect(autostart.ariaChecked).toBe('false')
  await saves.refuse(1, 'refused')
  expect(autostart.ariaChecked).toBe('true')
})

test('a refused project stays in its field and nowhere else, and only Enter tries anew', async () => {
  const { kelo, state } = await openOn('storage')
  const creations = lateAnswers(kelo.createProject)
  await press('Новый проект')
  type('Название нового проекта', 'Архив')
  const name = field('Название нового проекта')
  fireEvent.keyDown(name, { key: 'Enter' })
  // Enter has already sent the name, so leaving the field must not send it again while the request
  // is pending.
  fireEvent.blur(name)
  await creations.refuse(0, 'disk full')
  expect([alertText(), name.value]).toEqual(['Не удалось создать проект', 'Архив'])
  expect(state()).toMatchObject({ projectFilter: null, projectsExtra: ['Клиент'] })

  // After a refusal, leaving the field is not a new attempt either; the count stays at one until
  // Enter is pressed.
  fireEvent.blur(name)
  expect(kelo.createProject).toHaveBeenCalledOnce()
  fireEvent.keyDown(name, { key: 'Enter' })
  await creations.answer(1, ['Клиент', 'Архив'])
  expect([alertText(), state().projectFilter]).toEqual([undefined, 'Архив'])
})

test('a deletion that fails says so in its confirmation, which stays open', async () => {
  const { kelo } = await openOn('storage')
  kelo.deleteProject.mockRejectedValue(new Error('disk full'))
  await press('Удалить')
  // Fails unless exactly one element has this text.
  fireEvent.click(screen.getByText('Удалить'))
  await settle()
  const question = screen.getByRole('dialog', { name: 'Удалить проект?' })
  expect(question.textContent).toContain('Не удалось удалить проект')
})

test('a save that ends late leaves alone the template that was begun since', async () => {
  const { kelo } = await openOn('templates')
  const creations = lateAnswers(kelo.createTemplate)
  await press('Новый шаблон')
  type('Название', 'Первый')
  type('Структура саммари', '## Главное')
  await press('Создать')
  // The second form is begun while the first save is still pending, so that answer must neither
  // close it nor overwrite its name.
  await press('Новый шаблон')
  type('Название', 'Второй')
  await creations.answer(0, { id: 't', name: 'Первый', structure: '', builtin: false })
  expect(field('Название').value).toBe('Второй')
})
