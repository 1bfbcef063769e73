import { randomUUID } from 'node:crypto'
import fs from 'node:fs'
import type { ListedMeeting, Meeting } from '@kelo/shared-types'
import { expect, type Page } from '@playwright/test'
import type { KeloApi } from '../../../src/shared/api/index.ts'
import { DEFAULT_PROJECT_NAME } from '../../../src/shared/meetings/projects.ts'
import {
  SAMPLE_SCRIPT,
  type ScriptLine,
  writeSpeechWav,
} from '../../support/generatedModels/speechWav.ts'
import { mainScreen } from './controls.ts'
import type { Installation, RunningKelo } from './kelo.ts'

// Seeding goes past the page's state: reload the page afterwards, so that it lists the new entries.

interface Seeder {
  bridge: {
    kelo: Pick<
      KeloApi,
      'importMedia' | 'diarize' | 'cancelDiarization' | 'listMeetings' | 'getTranscript' | 'addNote'
    >
  }
  /** Real Electron lets no test hold a worker, and there a text soon gets its speakers. */
  host: Partial<Pick<RunningKelo['host'], 'push' | 'holdWorker' | 'releaseWorker'>>
}

interface MeetingSeed {
  title?: string
  project?: string
  script?: readonly ScriptLine[]
  durationSec?: number
  startedAtMs?: number
  /** How far the recording is taken. */
  upTo?: 'audio' | 'text' | 'speakers'
}

/** Imports a generated recording; by default the sample of two voices, split by speakers. */
export async function seedMeeting(
  kelo: Pick<Installation, 'scratch'>,
  { bridge, host }: Seeder,
  seed: MeetingSeed = {},
): Promise<Meeting> {
  const { title = 'Планёрка', project = DEFAULT_PROJECT_NAME, upTo = 'speakers' } = seed
  const { script = SAMPLE_SCRIPT, durationSec, startedAtMs = Date.now() } = seed
  const jobId = randomUUID()
  const path = writeSpeechWav(kelo.scratch(`${jobId}.wav`), script, { durationSec })
  const request = { jobId, path, title, project, startedAtMs, transcribe: upTo !== 'audio' }
  // The page hears of the text, and has the speakers told apart by itself.
  if (upTo === 'text') await host.holdWorker?.('diarWorker')
  const meeting = await bridge.kelo.importMedia(request)
  if (upTo === 'text') {
    await bridge.kelo.cancelDiarization(meeting.id)
    await host.releaseWorker?.('diarWorker')
  }
  if (upTo !== 'speakers') return meeting
  await bridge.kelo.diarize(meeting.id, null, jobId)
  const split = () => storedMeeting({ bridge }, meeting)
  await expect.poll(split).toMatchObject({ diarizationStatus: 'done' })
  return (await split()) ?? meeting
}

interface DocumentSeed {
  title: string
  text: string
  project?: string
  date?: string
}

/** Imports a Markdown document. */
export function seedDocument(
  kelo: Installation,
  { bridge }: Seeder,
  { title, text, project = DEFAULT_PROJECT_NAME, date }: DocumentSeed,
): Promise<Meeting> {
  const path = kelo.scratch(`${randomUUID()}.md`)
  fs.writeFileSync(path, text)
  return bridge.kelo.addNote({ path, title, project, date })
}

/** Opens a meeting on its transcript, as a notification or the tray does. */
export async function openMeeting(
  page: Page,
  { host }: { host: Pick<RunningKelo['host'], 'push'> },
  { id, title }: Pick<Meeting, 'id' | 'title'>,
) {
  await expect(mainScreen(page)).toBeVisible()
  await host.push('kelo:openMeeting', id)
  await expect(page.getByRole('heading', { level: 1, name: title, exact: true })).toBeVisible()
}

interface Archive {
  bridge: { kelo: Pick<KeloApi, 'listMeetings' | 'getTranscript'> }
}

/** The meetings as the main process holds them now, with their transcripts, or those that `isWanted`. */
export async function storedMeetings(
  { bridge }: Archive,
  isWanted: (meeting: ListedMeeting) => boolean = () => true,
): Promise<Meeting[]> {
  const listed = (await bridge.kelo.listMeetings()).filter(isWanted)
  return Promise.all(
    listed.map(async (meeting) => ({
      ...meeting,
      ...(await bridge.kelo.getTranscript(meeting.id)),
    })),
  )
}

export async function storedMeeting(archive: Archive, { id }: Pick<Meeting, 'id'>) {
  return (await storedMeetings(archive, (meeting) => meeting.id === id))[0]
}
