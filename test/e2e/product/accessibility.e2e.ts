/*
 * Walks the app from screen to screen and audits each view for accessibility faults while it is
 * open. `tourOf` gives a test its tools: locators for the frontmost match, `see` for a view that
 * stays open, and `peek` for one that is opened, audited and closed. The steps of a test depend on
 * their order, since each view is reached from the state that the last one left. The first test
 * turns the audit on itself, with planted faults that it has to report.
 */
import fs from 'node:fs'
import type { Locator, Page } from '@playwright/test'
import { en as t } from '../../../src/locales/en/index.ts'
import { formatDate } from '../../../src/shared/meetings/meetingDate.ts'
import { writeSampleRecording } from '../../support/generatedModels/speechWav.ts'
import { LAUNCH_REVIEW, showcaseTime } from '../../support/showcase/meetings.ts'
import { agentPanel } from '../agent/panel.ts'
import { calendarScreen } from '../calendar/screen.ts'
import { accessibilityFaults, expectAccessible } from '../support/accessibility.ts'
import { mainScreen, named } from '../support/controls.ts'
import { floatingCard } from '../support/imports.ts'
import { openMeeting, seedDocument, seedMeeting } from '../support/meetings.ts'
import { prepareCapture, recordButton, startRecording } from '../support/recording.ts'
import { launchShowcase, scriptLaunchAnswer } from '../support/showcase.ts'
import { signIn } from '../support/signIn.ts'
import { expect, test } from '../support/test.ts'

/**
 * The locale has to agree with `t`, because controls are found by their English texts.
 */
const OPTIONS = { locale: 'en' } as const

// Each test makes some thirty audits of a whole page.
test.slow()

/**
 * Can be called before the launch, since Playwright looks for a locator's element only when it is
 * used.
 */
function tourOf(page: Page) {
  // A dialog comes after the screen that it covers, so the last match is the one in front.
  const front = (role: Parameters<typeof named>[0]) => (name: string | RegExp) =>
    named(role, page)(name).last()
  // With one dialog opened from another this means the inner one, and once that closes, the outer
  // one again.
  const dialog = page.getByRole('dialog').last()

  // A selector may match many elements, as `.meeting-card` does, and is cut to the first. A
  // Locator is passed on as it is, so the caller narrows it.
  const see = (view: string, landmark: Locator | string) =>
    expectAccessible(typeof landmark === 'string' ? page.locator(landmark).first() : landmark, view)

  return {
    see,
    dialog,
    menu: page.getByRole('menu'),
    button: front('button'),
    item: front('menuitem'),
    tab: front('tab'),
    mark: (name: string) => page.locator(`[data-coach=${name}]`),
    /** Opens a dialog or a pop-up, audits it and closes it again. */
    async peek(view: string, opener: Locator, opened = dialog) {
      // The default for `opened` finds dialogs only, so a menu, a list box or another pop-up has
      // to be passed in.
      await opener.click()
      await see(view, opened)
      await page.keyboard.press('Escape')
    },
  }
}

test('the audit sees each theme, and sees it at rest', async ({ page, kelo }) => {
  await kelo.launch(OPTIONS)
  await expect(page.locator('.library-empty')).toBeVisible()
  // The slow transition holds the heading near its old colour for ten minutes, which would hide
  // its fault, and the slow animation holds the sidebar faint, which would add faults. Only an
  // audit of the final styles finds just the two planted ones.
  await page.addStyleTag({
    content: `
      [data-theme=light] h1 { color: #ddd !important; transition: color 600s }
      [data-theme=dark] .library-empty p { color: #333 !important }
      .sidebar { animation: faint 600s }
      @keyframes faint { from { opacity: 0.2 } }`,
  })
  // The whole list is compared, so a third fault fails the test, and so does light before dark.
  expect(await accessibilityFaults(page)).toEqual([
    expect.stringMatching(/^color-contrast, dark: <p/),
    expect.stringMatching(/^color-contrast, light: <h1/),
  ])
})

test('the intro and the session check', async ({ page, kelo }) => {
  const { see } = tourOf(page)
  // The intro stands still, and the question about the session never reaches the main process.
  await page.addInitScript(() => {
    // An adopted sheet needs no element to hang on, and the document may have no head yet when an
    // init script runs.
    const still = new CSSStyleSheet()
    still.replaceSync('.launch, .launch * { animation-play-state: paused !important }')
    document.adoptedStyleSheets = [still]
  })
  await page.routeWebSocket(/./, (socket) => {
    const main = socket.connectToServer()
    // Once a handler is set, Playwright stops forwarding the page's messages by itself, so each
    // one that should arrive is sent on here. Answers from the server still pass unaided.
    socket.onMessage((frame) => {
      if (!frame.includes('kelo:getAuth')) main.send(frame)
    })
  })
  await kelo.launch({ ...OPTIONS, intro: true })
  await see('intro', '.launch')
  // Takes away the sheet from the init script, so that the paused animations run on and the intro
  // can end.
  await page.evaluate(() => document.adoptedStyleSheets.pop())
  await expect(page.locator('.launch')).toBeHidden()
  await see('session check', '.session-check')
})

test('the way in and the first steps', async ({ page, kelo, backend, models }) => {
  const { see, peek, button, mark } = tourOf(page)
  const { welcome, fields, submit, verify } = t.login
  const app = await kelo.launch({
    ...OPTIONS,
    settings: 'first run',
    platform: 'win32',
    env: models.env,
  })
  await see('welcome', button(welcome.primary))
  await button(welcome.signIn).click()
  await see('sign-in', button(fields.forgotPassword))

  await button(t.login.tabs.register).click()
  // Without `exact` a label also matches as part of a longer one, so the password's text could
  // find the field that confirms it too.
  await page.getByLabel(fields.email, { exact: true }).fill('maya@example.com')
  await page.getByLabel(fields.password, { exact: true }).fill('long enough')
  await page.getByRole('checkbox').check()
  // Differs from the password on purpose: the form has to refuse it and mark a field as invalid.
  // The right value follows after the audit.
  await page.getByLabel(fields.confirmPassword).fill('mistyped')
  await button(submit.register).click()
  await see('refused registration', '[aria-invalid=true]')
  await page.getByLabel(fields.confirmPassword).fill('long enough')
  await button(submit.register).click()
  await see('e-mail code', button(verify.later))
  // Leaves the address unconfirmed, which is why the account menu can still offer to confirm it
  // further down.
  await button(verify.later).click()

  await see('setup', button(t.onboarding.start))
  await button(t.onboarding.start).click()
  await see('first steps', '.coach-pop')
  await mark('demo').click()
  await see('demo', mark('demo-play'))
  await page.keyboard.press('Escape')
  // The fault has to be in place before the next line asks for a recording.
  models.setFault('encoder.int8.onnx', { kind: 'stall' })
  await peek('missing model', recordButton(page))
  await mark('account').click()
  await peek('e-mail code dialog', button(t.sidebar.menu.confirmEmail))

  // Published before the sign-in with an outdated consent, so that one audit can cover both
  // notices.
  backend.announcements.publish({ format: 'strip' })
  await signIn(page, app, backend.addAccount({ pdnConsent: 'outdated' }))
  await see('notices', button(t.common.pdnConsentAlert.accept))

  await app.quit()
  await kelo.launch({ ...OPTIONS, secretStore: 'unreadable' })
  await see('unreadable session', button(t.login.skip))
})

test("a guest's imports, recording and unfinished meetings", async ({ page, kelo, backend }) => {
  const { see, peek, button, tab, mark, dialog } = tourOf(page)
  backend.announcements.publish({})
  const app = await kelo.launch(OPTIONS)
  await see('announcement', dialog)
  await page.keyboard.press('Escape')
  await see('empty library', '.library-empty')
  await peek('import explainer', mark('import'))
  // The overlay stays up until the matching dragleave, which gives the audit time to run.
  await mainScreen(page).dispatchEvent('dragenter')
  await see('dropping a file', '.drop-overlay')
  await mainScreen(page).dispatchEvent('dragleave')
  for (const state of ['available', 'downloading', 'blocked', 'error', 'ready']) {
    await app.host.push('kelo:updaterStatus', { state, version: '9.0.0', errorKind: 'signature' })
    // The state's name ends the class, so 'blocked' is looked for as `.update-blocked` and the
    // view of the state before does not match.
    await see(`update ${state}`, `.update-${state}`)
  }

  await startRecording(page)
  // Typing goes to whatever has the focus, so the click comes first.
  await page.locator('.notes-block-text').click()
  await page.keyboard.type('!Call the bank\n')
  // `see` takes the first match, and `:visible` keeps that from being a hidden clock.
  await see('recording', '.rec-clock:visible')
  await button(t.recording.pauseButton).click()
  await see('paused recording', button(t.recording.resumeButton))
  await button(t.recording.resumeButton).click()
  await button(t.recording.notesExpand).click()
  await see('expanded notes', '.rec-focus-controls')
  await button(t.recording.notesRestore).click()
  await mark('search').click()
  await see('search beside a recording', '.floating.recording')
  // Leads back from the search to the recording's own screen, where the cancel button is.
  await page.locator('.floating.recording').click()
  await button(t.recording.cancelButton).click()
  await see('cancelling a recording', dialog)
  await button(t.recording.confirmCancelDelete).click()
  await prepareCapture(page, 'denied')
  await peek('refused access', recordButton(page))

  // One meeting stops at its audio and the other at its text, so each still has a next step to
  // offer: transcribing, or splitting by speakers.
  const audioOnly = await seedMeeting(kelo, app, { title: 'Call', upTo: 'audio' })
  const unsplit = await seedMeeting(kelo, app, { title: 'Stand-up', upTo: 'text' })
  await page.reload()
  await openMeeting(page, app, audioOnly)
  await see('meeting without text', button(t.meetingDetail.transcribe))
  await openMeeting(page, app, unsplit)
  await see('meeting without speakers', button(t.meetingDetail.splitBySpeakers))
  await tab(t.meetingDetail.tabSummary).click()
  await peek("guest's sharing and summary", page.getByText(t.share.button))

  fs.writeFileSync(kelo.scratch('Plan.md'), 'The plan')
  await app.host.openFile(kelo.scratch('Plan.md'))
  await see('document import', dialog)
  await page.keyboard.press('Escape')
  // Held before the import is confirmed, so that the transcription cannot finish while its
  // progress is audited.
  await app.host.holdWorker('asrWorker')
  await app.host.openFile(writeSampleRecording(kelo.scratch('Demo.wav')))
  await peek('media import', page.getByRole('button', { name: t.common.dateTime.pickDateTime }))
  await button(t.importAndModels.importDialog.confirm).click()
  await see('import in progress', floatingCard(page))

  // Comes last, as the narrow window folds the sidebar for every step after it.
  await page.setViewportSize({ width: 620, height: 560 })
  await see('the smallest window', '.sidebar.collapsed')
  await peek('new project', button(t.sidebar.newProject))
})

test('what is left of a recording when a screen breaks', async ({ page, kelo }) => {
  const { see, mark } = tourOf(page)
  await kelo.launch(OPTIONS)
  await startRecording(page)
  await page.evaluate(() => {
    // Kept before the replacement goes in, or the new function would call itself. It is bound
    // because the browser's method works only on a document.
    const create = document.createElement.bind(document)
    Reflect.set(document, 'createElement', (tag: string) => {
      // Only fields fail, so the search screen breaks while the bare controls can still be drawn.
      if (tag === 'input') throw new Error('no field can be drawn')
      return create(tag)
    })
  })
  await mark('search').click()
  await see('bare controls', '.recording-lifeline')
})

test('the library, a meeting and the agent', async ({ page, kelo, backend, calendars }) => {
  const { see, peek, button, item, tab, mark, dialog, menu } = tourOf(page)
  const texts = t.meetingDetail
  const app = await launchShowcase({ page, kelo, backend, calendars }, OPTIONS)
  await see('library', '.meeting-card')
  await peek('deleting an entry', button(t.library.card.deleteAria))
  await button(t.sidebar.projectMenuAriaLabel).click()
  await see('project menu', menu)
  // Works because `see` left the project menu open: the opener is an item in it.
  await peek('deleting a project', item(t.common.delete))
  await mark('search').click()
  await peek('tag filter', button(t.tagFilter.filterAria), page.locator('.tag-filter-pop'))
  await page.getByRole('search').getByRole('textbox').fill('launch')
  await see('search results', '.search-hit')

  await openMeeting(page, app, LAUNCH_REVIEW)
  await see('transcript', button(texts.bySpeakers))
  await peek('speaker menu', button(/^Daniel, /), menu)
  // Fills the placeholder in the text to get the name that the button carries for this speaker.
  await button(texts.speakerMenu.chipActions.replace('{{name}}', 'Priya')).click()
  await item(texts.speakerMenu.mergeInto).click()
  // Escape turns the merge down, so the speakers stay as they were.
  await peek('merging speakers', item('Maya'))
  await tab(texts.tabSummary).click()
  await see('summary', button(texts.regenerateSummary))
  await peek('regenerating', button(texts.regenerateSummary))
  await tab(t.notes.tab).click()
  await see('notes', '.notes-block')
  await peek("a note's type", page.locator('.note-type-chip').first(), menu)
  await tab(texts.tabAudio).click()
  await see('audio', page.getByRole('slider'))

  // Clicked rather than peeked at, since the next steps go on inside this dialog.
  await page.getByText(t.share.button).click()
  await see('sharing', dialog.getByRole('checkbox').first())
  await button(t.share.openButton).click()
  await see('shared', button(t.share.done.finish))
  await page.keyboard.press('Escape')

  const agent = agentPanel(page, 'en')
  await agent.open()
  // The argument is evaluated first, so the backend has its answer ready before the question is
  // sent.
  await agent.ask(scriptLaunchAnswer(backend))
  // Waits for a reply that is no longer busy, so a half-written one is not taken for the landmark.
  await see('agent', agent.last.locator('[aria-busy=false]'))
  await peek('models', agent.rail.getByRole('combobox').last(), page.getByRole('listbox'))
  await peek('chats', button(agent.texts.chatHistoryAriaLabel), page.locator('.popup'))
  await peek('attaching', button(agent.texts.attachFileTitle), page.locator('.popup'))
})

test('the calendar, the settings and the account', async ({ page, kelo, backend, calendars }) => {
  const { see, peek, button, item, tab, mark, dialog, menu } = tourOf(page)
  const { focus, popover } = calendarScreen(page)
  const texts = t.meetingDetail
  const app = await launchShowcase({ page, kelo, backend, calendars }, OPTIONS)
  const date = formatDate(showcaseTime(1, '12:00'))
  const plan = await seedDocument(kelo, app, { title: 'Plan', text: 'The plan', date })
  await signIn(page, app, backend.addAccount())

  await openMeeting(page, app, plan)
  await peek("a document's time", button(texts.noteSchedule.add))
  await page.locator('.event-chip').click()
  await see('event menu', menu)
  await peek('choosing an event', item(texts.calendarLink.link), page.getByRole('option').first())
  await tab(texts.tabSummary).click()
  await see('summary templates', button(texts.generate))
  // Escape leaves the consent ungiven.
  await peek('consent', button(texts.generate))

  await mark('calendar').click()
  await button(t.calendar.prevWeek).click()
  const event = page.getByRole('button', { name: 'Help pages' })
  await see('week', event)
  await focus(event)
  await event.press('Enter')
  await see('event', popover)
  await peek('choosing a meeting', button(t.calendar.attach.existing))
  await button(t.calendar.calendarsMenu).click()
  await see('calendars', popover)
  await peek('adding a calendar', button(t.calendar.addCalendarItem))

  await mark('account').click()
  await peek('account menu', button(t.sidebar.menu.learnMore), menu)
  await peek('news', button(t.whatsNew.menuItem))
  // The menu has to be opened again, because the news was reached through it.
  await mark('account').click()
  await button(t.sidebar.menu.settings).click()
  // The sections come from the texts themselves, so one that is added there is audited without a
  // change here.
  for (const [section, name] of Object.entries(t.settings.chrome.nav)) {
    await dialog.getByRole('navigation').getByRole('button', { name }).click()
    await see(`${section} settings`, dialog)
  }
})
