// Recordings of any length through the real screens, without waiting for them to be spoken.

import { execFileSync } from 'node:child_process'
import type { Page } from '@playwright/test'
import { prepareCapture } from '../../test/e2e/support/recording.ts'
import { SAMPLE_SCRIPT, speechWav } from '../../test/support/generatedModels/speechWav.ts'
import { testFfmpeg } from '../../test/support/media.ts'
import { press, untilPage } from './application.ts'

export const SAMPLE_SEC = 12
/** What Chromium's recorder writes by default. */
const OPUS = ['-ar', '48000', '-c:a', 'libopus', '-b:a', '128k', '-vbr', 'off']

export function ffmpeg(args: string[], input?: Uint8Array): void {
  execFileSync(testFfmpeg(), ['-v', 'error', '-y', ...args], { input })
}

/** Writes a recorder's track in which the sample conversation repeats. Returns `file`. */
export function writeTrack(file: string, seconds: number): string {
  const sample = `${file}.sample.webm`
  ffmpeg(['-i', 'pipe:', ...OPUS, sample], speechWav(SAMPLE_SCRIPT, { durationSec: SAMPLE_SEC }))
  ffmpeg(['-stream_loop', `${seconds / SAMPLE_SEC - 1}`, '-i', sample, '-c', 'copy', file])
  return file
}

/** From now on each of the page's recorders delivers `track` in place of what it has heard. */
export async function recordFrom(page: Page, track: string): Promise<void> {
  await prepareCapture(page)
  const picker = await page.evaluateHandle(() =>
    Object.assign(document.createElement('input'), { type: 'file' }),
  )
  await picker.setInputFiles(track)
  await picker.evaluate(async ({ files }) => {
    const data = new Blob([await new Response(files?.[0]).arrayBuffer()])
    window.MediaRecorder = class extends MediaRecorder {
      constructor(stream: MediaStream, options?: MediaRecorderOptions) {
        super(stream, options)
        this.addEventListener('dataavailable', (event) => {
          if (event.isTrusted) event.stopImmediatePropagation()
        })
      }

      override stop() {
        this.dispatchEvent(new BlobEvent('dataavailable', { data }))
        super.stop()
      }
    }
  })
}

export async function startRecording(page: Page): Promise<void> {
  await press(page, '[data-coach=record]')
  await untilPage(page, 'has', '[data-coach=record-stop]:enabled')
}

/** Presses Stop, and resolves when the stored meeting has reached the page. */
export async function stopRecording(page: Page): Promise<void> {
  await page.evaluate(() => {
    document.querySelector('.sidebar-recent')?.setAttribute('data-earlier', '')
  })
  await press(page, '[data-coach=record-stop]')
  await untilPage(page, 'has', '.sidebar-recent:first-child:not([data-earlier])')
}

/** The job's card stays until the speakers have been told apart. */
export const untilSpeakers = (page: Page) => untilPage(page, 'lacks', '.dl-card')
