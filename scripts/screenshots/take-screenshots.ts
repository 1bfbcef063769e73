// The README's pictures, taken from the running application in the browser host.

import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { chromium, expect, type Page } from '@playwright/test'
import { agentPanel } from '../../test/e2e/agent/panel.ts'
import { fakeMicrophoneArguments } from '../../test/e2e/support/fakeMicrophone.ts'
import { createInstallation } from '../../test/e2e/support/kelo.ts'
import { openMeeting } from '../../test/e2e/support/meetings.ts'
import { recordUntil, startRecording } from '../../test/e2e/support/recording.ts'
import { launchShowcase, scriptLaunchAnswer } from '../../test/e2e/support/showcase.ts'
import { startBackend } from '../../test/support/backend/backend.ts'
import { createTestCalendars } from '../../test/support/calendar/testCalendars.ts'
import { LAUNCH_REVIEW } from '../../test/support/showcase/meetings.ts'
import { buildIfStale } from '../lib/build.ts'
import { ROOT } from '../lib/project.ts'
import { ensureSystemTools, findChromium } from '../lib/systemTools.ts'

const FOLDER = path.join(ROOT, 'docs/screenshots')
/**
 * The times must rise, because they are waited for one after another in a single recording.
 */
const NOTES: [clockSec: number, text: string][] = [
  [1, 'Sync fix is with the testers, no lost drafts so far'],
  [3, '!Send the release notes to Priya'],
  [5, '?Do pilot customers keep their price'],
]

async function shoot(page: Page, name: string, colorScheme: 'light' | 'dark'): Promise<void> {
  await page.emulateMedia({ colorScheme })
  // The application follows the emulated scheme since it is launched with the `system` theme.
  // Waiting for the attribute keeps the picture from showing the previous colours.
  await expect(page.locator('html')).toHaveAttribute('data-theme', colorScheme)
  // Out of the way, so that nothing is shown as hovered.
  await page.mouse.move(0, 0)
  // Playwright brings finite animations to their end and resets endless ones, so the moment of the
  // shot does not matter.
  await page.screenshot({ path: path.join(FOLDER, `${name}.png`), animations: 'disabled' })
  console.log(`Kelo: docs/screenshots/${name}.png`)
}

/**
 * One session runs through all four pictures, and each part starts from the state that the one
 * before left on the screen. Moving a part changes what the later pictures show.
 */
async function takePictures(stage: Parameters<typeof launchShowcase>[0]): Promise<void> {
  const { page, backend } = stage
  // The locale is fixed because the buttons below are found by their English labels.
  const app = await launchShowcase(stage, { locale: 'en', theme: 'system' })
  await page.locator('.meeting-card').first().waitFor()
  await shoot(page, 'library', 'light')

  await page.locator('[data-coach=calendar]').click()
  await page.getByRole('button', { name: 'Previous week' }).click()
  // The meeting's button shows that the previous week is drawn, not just asked for.
  await page.getByRole('button', { name: 'Retro' }).waitFor()
  await shoot(page, 'calendar', 'light')

  const agent = agentPanel(page, 'en')
  // The panel is opened and answered before the meeting is opened, so that the picture of the
  // meeting has the finished answer beside it.
  await agent.open()
  await agent.ask(scriptLaunchAnswer(backend))
  // Waits until the answer is no longer marked busy; a shot before that could show half of it.
  await agent.last.locator('[aria-busy=false]').waitFor()
  await openMeeting(page, app, LAUNCH_REVIEW)
  await shoot(page, 'meeting', 'dark')
  // Closed again so that the panel does not appear in the picture of the recording.
  await agent.button(agent.texts.hideAgentAriaLabel).click()

  await startRecording(page)
  await page.locator('.rec-option > input').fill('Go or no-go')
  await page.getByRole('combobox', { name: 'Project' }).click()
  await page.getByRole('option', { name: LAUNCH_REVIEW.project }).click()
  // The keyboard types into whatever has the focus, so the notes need a click after the project
  // has been chosen.
  await page.locator('.notes-block-text').last().click()
  for (const [clockSec, text] of NOTES) {
    await recordUntil(page, clockSec)
    // The newline is typed as Enter and ends the note, so the next text does not run on in the
    // same line.
    await page.keyboard.type(`${text}\n`)
  }
  // Four seconds past the last note, so the clock in the picture has moved on from it.
  await recordUntil(page, 9)
  await shoot(page, 'recording', 'dark')
}

ensureSystemTools(['ffmpeg', 'chromium-headless-shell'])
buildIfStale()

/**
 * The system's temporary folder can itself be a link, as on macOS; this gives the real path.
 */
const home = fs.realpathSync(fs.mkdtempSync(path.join(os.tmpdir(), 'kelo-screenshots-')))
const backend = await startBackend()
const calendars = createTestCalendars()
const browser = await chromium.launch({
  executablePath: findChromium(),
  args: fakeMicrophoneArguments(),
})
const page = await browser.newPage({ viewport: { width: 1440, height: 860 } })
const kelo = createInstallation(home, page, backend.url)
// A picture that fails still leads through the cleanup, and its error is passed on afterwards.
try {
  await takePictures({ page, kelo, backend, calendars })
} finally {
  await browser.close()
  // The application and both servers must be down before the folder goes, since a running process
  // could still write to it. The retries help where a file stays locked for a moment.
  await Promise.all([kelo.killAll(), calendars.close(), backend.close()])
  fs.rmSync(home, { recursive: true, force: true, maxRetries: 5 })
}
