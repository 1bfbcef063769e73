/*
 * Checks that work running in the background still reaches the page after a reload. Both workers
 * are held, the work is started, the page is reloaded and the meeting reopened; only then are the
 * workers released, once for a transcription and once for a split.
 */
import type { Meeting } from '@kelo/shared-types'
import { button } from '../support/controls.ts'
import { openMeeting, seedMeeting } from '../support/meetings.ts'
import { expect, test } from '../support/test.ts'

test('a transcription and a split both end on screen although the page was reloaded meanwhile', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch()
  const { host } = app
  const untranscribed = await seedMeeting(kelo, app, { title: 'Планёрка', upTo: 'audio' })
  const unsplit = await seedMeeting(kelo, app, { title: 'Ретро', upTo: 'text' })
  await page.reload()
  // A second speaker name appears only when the split has finished, so it marks the end of both
  // runs.
  const secondSpeaker = page.getByLabel('имя спикера').nth(1)

  /** Has the work begin, and the page forget that it asked for it. */
  async function beginAndReload(meeting: Meeting, press: string) {
    await openMeeting(page, app, meeting)
    // Held before the press, or the work could finish before the reload. A waiting message then
    // proves that it really began.
    await host.holdWorker('asrWorker')
    await host.holdWorker('diarWorker')
    await button(page, press).click()
    await expect.poll(() => host.heldMessages('diarWorker')).toBeGreaterThan(0)
    await page.reload()
    await openMeeting(page, app, meeting)
  }

  await beginAndReload(untranscribed, 'Расшифровать')
  await expect(button(page, 'Идёт расшифровка')).toBeDisabled()
  await host.releaseWorker('asrWorker')
  await host.releaseWorker('diarWorker')
  await expect(secondSpeaker).toBeVisible()

  await beginAndReload(unsplit, 'Разбить по спикерам')
  await expect(button(page, 'Отменить разбиение по спикерам')).toBeVisible()
  await host.releaseWorker('asrWorker')
  await host.releaseWorker('diarWorker')
  await expect(secondSpeaker).toBeVisible()
  await expect(page.locator('.dl-card')).toBeHidden()
})
