import type { Meeting } from '@kelo/shared-types'
import { expect, type Page } from '@playwright/test'
import { mainScreen } from './controls.ts'
import type { RunningKelo } from './kelo.ts'
import { storedMeetings } from './meetings.ts'

declare global {
  interface Window {
    /** Every track that the page has been handed. */
    openedTracks?: MediaStreamTrack[]
  }
}

/** When the fake microphone has finished the first line of its script, and when the last. */
export const FIRST_LINE_SEC = 4
export const WHOLE_SCRIPT_SEC = 10

/**
 * Readies the loaded page for the fake devices. Chromium has no audio-only display capture, so a
 * Mac's request gets the given verdict, with a silent track; Windows' request is Chromium's own.
 * Its loopback says the script too, out of step with the microphone, which is therefore muted.
 */
export async function prepareCapture(
  page: Page,
  meetingSound: 'granted' | 'denied' | 'unknown' = 'granted',
): Promise<void> {
  await page.evaluate((verdict) => {
    const devices = navigator.mediaDevices
    const real = MediaDevices.prototype
    // Voice processing would take the generated words, which are steady tones, for noise.
    const audio = { echoCancellation: false, noiseSuppression: false, autoGainControl: false }
    const opened = (stream: MediaStream) => {
      window.openedTracks = [...(window.openedTracks ?? []), ...stream.getTracks()]
      return stream
    }
    let hasLoopback = false

    devices.getUserMedia = async () => {
      const microphone = await real.getUserMedia.call(devices, { audio })
      for (const track of microphone.getTracks()) track.enabled = !hasLoopback
      return opened(microphone)
    }
    devices.getDisplayMedia = async (request) => {
      hasLoopback = Boolean(request?.video)
      if (request?.video || verdict === 'unknown') {
        return opened(await real.getDisplayMedia.call(devices, request))
      }
      const { stream } = new AudioContext().createMediaStreamDestination()
      if (verdict === 'denied') for (const track of stream.getTracks()) track.stop()
      return opened(stream)
    }
  }, meetingSound)
}

/**
 * Puts a loopback in place of Chromium's that, as on Windows, delivers nothing until something is
 * played. The microphone stays silent.
 */
export async function silentLoopback(page: Page, wav: Buffer) {
  const context = await page.evaluateHandle(async (base64) => {
    const output = new AudioContext()
    const bytes = Uint8Array.from(atob(base64), (char) => char.charCodeAt(0))
    const sound = output.createBufferSource()
    sound.buffer = await output.decodeAudioData(bytes.buffer)
    const destination = output.createMediaStreamDestination()
    sound.connect(destination)
    await output.suspend()
    sound.start()

    const devices = navigator.mediaDevices
    const openMicrophone = devices.getUserMedia
    devices.getUserMedia = async (request) => {
      const microphone = await openMicrophone(request)
      for (const track of microphone.getTracks()) track.enabled = false
      return microphone
    }
    devices.getDisplayMedia = async () => destination.stream
    return output
  }, wav.toString('base64'))
  return { play: () => context.evaluate((output) => output.resume()) }
}

/** The kinds of the tracks that the page has opened and not released. */
export function liveTracks(page: Page): Promise<string[]> {
  return page.evaluate(() =>
    (window.openedTracks ?? [])
      .filter((track) => track.readyState === 'live')
      .map(({ kind }) => kind),
  )
}

export const recordingScreen = (page: Page) => mainScreen(page, 'recording')

export const recordButton = (page: Page) => page.locator('[data-coach=record]')

/** Asks for a recording, whatever comes of it. */
export async function pressRecord(page: Page): Promise<void> {
  await recordButton(page).click()
}

/** Ends on the recording screen, with the fake microphone speaking. */
export async function startRecording(page: Page): Promise<void> {
  await prepareCapture(page)
  await pressRecord(page)
  await expect(recordingScreen(page)).toBeVisible()
}

export async function recordedSec(page: Page): Promise<number> {
  const [minutes, seconds] = (await page.locator('.rec-clock').first().innerText()).split(':')
  return Number(minutes) * 60 + Number(seconds)
}

export async function recordUntil(page: Page, seconds: number): Promise<void> {
  await expect
    .poll(() => recordedSec(page), { intervals: [100], timeout: 60_000 })
    .toBeGreaterThanOrEqual(seconds)
}

export async function stopRecording(page: Page): Promise<void> {
  await page.locator('[data-coach=record-stop]').first().click()
}

/** Waits for the meeting with this title to be stored in the given state. */
export async function waitForMeeting(
  app: Pick<RunningKelo, 'bridge'>,
  expected: Partial<Meeting> & { title: string },
): Promise<Meeting> {
  const find = async () => (await storedMeetings(app, ({ title }) => title === expected.title))[0]
  await expect.poll(find, { timeout: 60_000 }).toMatchObject(expected)
  // The poll has just seen it.
  return (await find()) as Meeting
}

/** Records `SAMPLE_SCRIPT`, or its first `seconds`, in real time, and waits for the speakers. */
export async function recordMeeting(
  page: Page,
  app: RunningKelo,
  { title = 'Планёрка', seconds = WHOLE_SCRIPT_SEC } = {},
): Promise<Meeting> {
  await startRecording(page)
  await page.locator('.rec-option > input').fill(title)
  await recordUntil(page, seconds)
  await stopRecording(page)
  return waitForMeeting(app, { title, diarizationStatus: 'done' })
}

export const notesEditor = (page: Page) => page.getByRole('textbox', { name: 'Заметки' })

/** Types after the last note; a line break begins the next one. */
export async function typeNotes(page: Page, text: string): Promise<void> {
  await notesEditor(page).locator('.notes-block-text').last().click()
  await page.keyboard.type(text)
}
