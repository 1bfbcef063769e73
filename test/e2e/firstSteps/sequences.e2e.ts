/*
 * Follows the first-steps checklist and the coach marks it starts, through a guest's first run, a
 * restart, a sign-out and changes of layout. A test asks for a mark from the checklist, waits for
 * the ring at the expected control, then uses that control or answers the bubble to move the chain
 * on. The first two tests also compare the usage events, and the second checks what the settings
 * keep between launches. The steps within a test build on each other, so their order cannot be
 * changed freely.
 */
import type { Page } from '@playwright/test'
import { answerMeetingSound, chooseInAccountMenu } from '../firstRun/steps.ts'
import { expectAccessible } from '../support/accessibility.ts'
import { button, mainScreen } from '../support/controls.ts'
import { seedDocument } from '../support/meetings.ts'
import { prepareCapture, recordUntil } from '../support/recording.ts'
import { signIn } from '../support/signIn.ts'
import { expect, test } from '../support/test.ts'
import { usageEvents } from '../support/usageEvents.ts'
import {
  answer,
  bubble,
  checklist,
  control,
  expectRingAt,
  FIRST_STEPS_OPEN,
  item,
  layer,
  show,
} from './guidance.ts'

/** Makes its card taller than the library expects of one that is out of sight. */
const LONG_TITLE = 'Заметка о планировании квартала и обо всём остальном. '.repeat(3)

/**
 * The count is part of the image's accessible name, so waiting for this locator means waiting for
 * that number of ticks.
 */
const progress = (page: Page, done: number) =>
  page.getByRole('img', { name: `Первые шаги: ${done} из 3` })
/**
 * Finds any button in the checklist by its name, so it also serves for closing and skipping the
 * checklist itself.
 */
const follow = (page: Page, link: string) =>
  checklist(page).getByRole('button', { name: link }).click()

/** How many frames the page asks for while a few go by. */
function frameRequests(page: Page): Promise<number> {
  // The five frames waited for here go through the saved original and are not counted. A page at
  // rest gives 0, while a loop that asks again on every frame gives about 5.
  return page.evaluate(async () => {
    const request = window.requestAnimationFrame.bind(window)
    let requests = 0
    window.requestAnimationFrame = (callback) => {
      requests += 1
      return request(callback)
    }
    for (let frame = 0; frame < 5; frame += 1) await new Promise(request)
    // Put back before returning because the caller polls; otherwise each call would wrap the
    // wrapper of the one before.
    window.requestAnimationFrame = request
    return requests
  })
}

test('a new guest is led through all three items and all four links', async ({
  kelo,
  page,
  backend,
}) => {
  await kelo.launch({ settings: 'first run' })
  await button(page, 'Продолжить без аккаунта').click()
  await answerMeetingSound(page, 'granted')
  await button(page, 'Начать').click()

  // This chain starts without a click on the checklist, which is why its events below end in
  // `auto` and those of the later chains in `user`.
  await expectRingAt(page, 'demo', 'Шаг 1 из 2')
  await expect(progress(page, 0)).toBeVisible()
  // The bubble's text serves as the control's accessible description while the mark stands there.
  // Once the chain is done, the check further down expects the attribute to be gone.
  await expect(control(page, 'demo')).toHaveAccessibleDescription('Откройте знакомство')
  await expectAccessible(bubble(page))
  await control(page, 'demo').click()
  await expectRingAt(page, 'demo-play', 'Шаг 2 из 2')
  await control(page, 'demo-play').click()
  await expect(progress(page, 1)).toBeVisible()
  await expect(control(page, 'demo-play')).not.toHaveAttribute('aria-describedby')
  await control(page, 'demo-play').click()

  await show(page, 'Задайте вопрос')
  await expectRingAt(page, 'agent', 'Откройте агента')
  await control(page, 'agent').click()
  await expectRingAt(page, 'agent-questions', 'Шаг 2 из 2')
  await control(page, 'agent-questions').getByRole('button').first().click()
  await expect(progress(page, 2)).toBeVisible()

  await prepareCapture(page)
  await show(page, 'Запишите встречу')
  await expectRingAt(page, 'record', 'Шаг 1 из 2')
  await control(page, 'record').click()
  await expectRingAt(page, 'record-stop', 'Шаг 2 из 2')
  await recordUntil(page, 2)
  await control(page, 'record-stop').click()
  // Stopping the recording ticks the third item, and the checklist then shows what else there is.
  // The links below are followed from this state.
  await expect(checklist(page)).toContainText('Что ещё есть в Кело')
  await expect(layer(page)).toHaveCount(0)

  await follow(page, 'Шаблоны саммари')
  await expectRingAt(page, 'account', 'Шаг 1 из 3')
  await control(page, 'account').click()
  await expectRingAt(page, 'templates-settings', 'Шаг 2 из 3')
  // Escape closes the menu that holds the second target, so the chain falls back to its first step
  // instead of ending. The events record this as `target_gone`, followed by step 1 again.
  await page.keyboard.press('Escape')
  await expectRingAt(page, 'account', 'Шаг 1 из 3')
  // Enter can reopen the menu only if Escape gave the focus back to the account control, so the
  // return of focus is covered here too.
  await page.keyboard.press('Enter')
  await expectRingAt(page, 'templates-settings', 'Шаг 2 из 3')
  await control(page, 'templates-settings').click()
  await expectRingAt(page, 'templates-tab', 'Шаг 3 из 3')
  // Fails if the dialog's overlay lies over the bubble.
  await bubble(page).hover()
  await control(page, 'templates-tab').click()
  await expect(layer(page)).toHaveCount(0)
  await page.keyboard.press('Escape')

  await follow(page, 'Календарь')
  await expectRingAt(page, 'calendar', 'Шаг 1 из 2')
  await control(page, 'calendar').click()
  await expectRingAt(page, 'calendar-menu', 'Шаг 2 из 2')
  await control(page, 'calendar-menu').click()
  await expect(control(page, 'calendar-menu')).toHaveAttribute('aria-expanded', 'true')
  await page.keyboard.press('Escape')

  await follow(page, 'Поиск по встречам')
  await expectRingAt(page, 'search', 'Ищите по тексту')
  await control(page, 'search').click()
  await expect(mainScreen(page, 'search')).toBeVisible()
  await follow(page, 'Импорт файла')
  await expectRingAt(page, 'import', 'Загрузите аудио')
  await expectAccessible(bubble(page))
  // The import hint is dismissed from the bubble and its control is never used, so the events show
  // a closed step and no completed chain.
  await answer(page, 'Понятно')

  await follow(page, 'Закрыть')
  await expect(checklist(page)).toBeHidden()
  // Nothing may keep asking for frames once the checklist and the marks are gone. It is polled
  // because the page may need a moment to settle after the closing click.
  await expect.poll(() => frameRequests(page)).toBe(0)

  // The list is compared whole and in order, so an extra or repeated event fails as well. The
  // three-step `templates` chain has five shown steps, because Escape sent it back from step 2 to
  // step 1.
  await expect
    .poll(() => usageEvents(backend, /^(first_steps|coach)/))
    .toEqual([
      'coach_step_shown demo 1 auto',
      'coach_step_shown demo 2 auto',
      'coach_chain_completed demo auto',
      'first_steps_item_completed demo',
      'first_steps_item_marked demo false',
      'first_steps_show_clicked agent',
      'coach_step_shown agent 1 user',
      'coach_step_shown agent 2 user',
      'coach_chain_completed agent user',
      'first_steps_item_completed agent',
      'first_steps_item_marked agent false',
      'first_steps_show_clicked record',
      'coach_step_shown record 1 user',
      'coach_step_shown record 2 user',
      'coach_chain_completed record user',
      'first_steps_item_completed record',
      'first_steps_item_marked record false',
      'first_steps_all_completed',
      'first_steps_link_opened templates',
      'coach_step_shown templates 1 user',
      'coach_step_shown templates 2 user',
      'coach_step_closed templates 2 target_gone',
      'coach_step_shown templates 1 user',
      'coach_step_shown templates 2 user',
      'coach_step_shown templates 3 user',
      'coach_chain_completed templates user',
      'first_steps_link_opened calendar',
      'coach_step_shown calendar 1 user',
      'coach_step_shown calendar 2 user',
      'coach_chain_completed calendar user',
      'first_steps_link_opened search',
      'coach_step_shown search 1 user',
      'coach_chain_completed search user',
      'first_steps_link_opened import',
      'coach_step_shown import 1 user',
      'coach_step_closed import 1 ok',
      'first_steps_card_closed',
    ])
})

test('a skipped start and the ticks outlast a restart and a sign-out, and so does closing', async ({
  kelo,
  page,
  backend,
}) => {
  // With `firstStepsAutoShown` false the first mark comes up by itself, which gives the next line
  // a bubble to skip.
  const first = await kelo.launch({ settings: { ...FIRST_STEPS_OPEN, firstStepsAutoShown: false } })
  await answer(page, 'Пропустить')
  await item(page, 'Задайте вопрос').getByRole('button', { name: 'Отметить выполненным' }).click()
  // Waits until both values are stored before quitting, since the second launch has to read them.
  await expect.poll(kelo.settings).toMatchObject({ firstStepsAutoShown: true, agentAsked: true })
  await first.quit()

  // Launched without settings of its own, so the single tick can only come from what the first run
  // left behind.
  const second = await kelo.launch()
  await expect(progress(page, 1)).toBeVisible()
  // The launch screen has to go first; a missing description would prove little while the app is
  // still starting.
  await expect(page.locator('.launch')).toBeHidden()
  await expect(control(page, 'demo')).not.toHaveAttribute('aria-describedby')

  await signIn(page, second, backend.addAccount())
  await chooseInAccountMenu(page, 'Выйти')
  await button(page, 'Продолжить без аккаунта').click()
  // That there is a tick to remove shows it outlasted the sign-out. The count then drops from 1 to
  // 0.
  await button(page, 'Снять отметку').click()
  await expect(progress(page, 0)).toBeVisible()

  await follow(page, 'Пропустить')
  await expect
    .poll(() => usageEvents(backend, /unmarked|skipped/))
    .toEqual(['first_steps_item_unmarked agent', 'first_steps_skipped'])
  await second.quit()
  await kelo.launch()
  // Waiting for the demo control first makes sure the library is drawn, as a checklist that has
  // not loaded yet would count as hidden too.
  await expect(control(page, 'demo')).toBeVisible()
  await expect(checklist(page)).toBeHidden()
})

test('a mark finds its control and follows it, and is never in the way', async ({ kelo, page }) => {
  const app = await kelo.launch({ settings: FIRST_STEPS_OPEN })
  // Thirty tall cards with a date far ahead fill the library, so the demo lies outside the
  // viewport, as is checked before the mark is asked for.
  for (let n = 1; n <= 30; n += 1)
    await seedDocument(kelo, app, {
      title: `${n} ${LONG_TITLE}`,
      text: 'Текст',
      date: '2099-01-01',
    })
  await page.reload()
  const demo = control(page, 'demo')
  const showDemo = item(page, 'Послушайте').getByRole('button', { name: 'Показать' })
  await expect(page.getByRole('article').first()).toBeVisible()
  await expect(demo).not.toBeInViewport()

  // Pressed from the keyboard so that the focus can be checked: the page scrolls to the demo, but
  // the focus stays on the button that asked.
  await showDemo.press('Enter')
  await expectRingAt(page, 'demo')
  await expect(showDemo).toBeFocused()
  // Wheel events go to whatever is under the pointer, so it is placed over the page first.
  // Scrolling the demo out of view removes the mark, and asking again brings it back.
  await page.mouse.move(700, 300)
  await page.mouse.wheel(0, -5000)
  await expect(layer(page)).toHaveCount(0)
  await showDemo.press('Enter')
  await expectRingAt(page, 'demo')

  // The ring is measured afresh after the resize, and again after the checklist is folded away, so
  // it has to keep its 4 px distance when the layout shifts.
  await page.setViewportSize({ width: 1000, height: 900 })
  await expectRingAt(page, 'demo')
  await button(page, /^Свернуть/).click()
  await expect(checklist(page)).toBeHidden()
  await expectRingAt(page, 'demo')
  await button(page, 'Первые шаги: 1 из 3').click()
  await expect(checklist(page)).toBeVisible()

  // An open settings dialog hides the mark, but the chain stays alive: closing the dialog brings
  // the mark back without a new request.
  await chooseInAccountMenu(page, 'Настройки')
  await expect(layer(page)).toHaveCount(0)
  await page.keyboard.press('Escape')
  await expectRingAt(page, 'demo')

  // Names the animations now on the layer, leaving out the fade-in, which is allowed even with
  // reduced motion. An animation without an `animationName`, such as a CSS transition, comes
  // through as undefined and would still break the empty-list check.
  const moving = () =>
    layer(page).evaluate((element) =>
      element
        .getAnimations({ subtree: true })
        .map((animation) => Reflect.get(animation, 'animationName'))
        .filter((name) => name !== 'coach-fade-in'),
    )
  expect(await moving()).toEqual(expect.arrayContaining(['coach-breathe', 'coach-ping']))
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await demo.press('Space')
  await expectRingAt(page, 'demo-play', 'Шаг 2 из 2')
  expect(await moving()).toEqual([])

  // Changing the tab takes the target away, and going back to the audio tab restores the mark at
  // the same step.
  await control(page, 'tab-summary').click()
  await expect(layer(page)).toHaveCount(0)
  await page.getByRole('tab', { name: 'Аудио' }).click()
  await expectRingAt(page, 'demo-play')
  await answer(page, 'Понятно')
  // Answering removes the button that was clicked, so the focus must return to the tab used just
  // before it.
  await expect(page.getByRole('tab', { name: 'Аудио' })).toBeFocused()
})
