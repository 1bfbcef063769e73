import fs from 'node:fs'
import path from 'node:path'
import type { ListedMeeting, Meeting } from '@kelo/shared-types'
import { expect } from '@playwright/test'
import { renderMeetingMd, renderProjectIndexMd } from '../../../../src/main/store/files/markdown.ts'
import { projectFolder } from '../../../../src/main/store/files/paths.ts'
import { projectOf } from '../../../../src/shared/meetings/projects.ts'
import type { Installation } from '../../support/kelo.ts'
import { storedMeetings } from '../../support/meetings.ts'
import { indexFaults } from '../archive.ts'
import type { Workplace } from './work.ts'

const SAMPLE_PCM_BYTES = 11 * 16_000 * 2
/** With the words of the sample or the document, whatever they were corrected to since. */
const RAW_TRANSCRIPT = /immutable: true.*(обсудим бюджет|Памятка)/s

function readIfThere(file: string): Buffer | undefined {
  try {
    return fs.readFileSync(file)
  } catch {
    // Its folder may be on the move; the caller looks again.
    return undefined
  }
}

const readText = (...names: string[]) => readIfThere(path.join(...names))?.toString()

/** Every meeting's folder as it is found on disk, by the id that ends its name. */
function foldersOnDisk(meetingsDir: string) {
  return fs
    .globSync('*/*/*', { cwd: meetingsDir })
    .map((folder) => {
      const audio = readIfThere(path.join(meetingsDir, folder, 'audio.wav'))
      return {
        id: folder.slice(folder.lastIndexOf('_') + 1),
        project: folder.split(path.sep)[0],
        page: readText(meetingsDir, folder, 'meeting.md'),
        hasRaw: RAW_TRANSCRIPT.test(readText(meetingsDir, folder, 'transcript.raw.md') ?? ''),
        audio: audio && (audio.length > SAMPLE_PCM_BYTES ? 'whole' : 'cut off'),
      }
    })
    .toSorted(byId)
}

const wholeOr = (mayBeCut: boolean) => (mayBeCut ? expect.any(String) : 'whole')

function foldersDue(meetings: Meeting[], unconfirmed: ReadonlySet<string>) {
  return meetings
    .map((meeting) => ({
      id: meeting.id,
      project: projectFolder('', projectOf(meeting)),
      page: renderMeetingMd(meeting),
      // A later transcription writes this file before its commit.
      hasRaw: meeting.segments.length > 0 || expect.any(Boolean),
      audio: meeting.hasAudio ? wholeOr(unconfirmed.has(meeting.id)) : undefined,
    }))
    .toSorted(byId)
}

/** The participants are left out: a split of the speakers does not rewrite a project's page. */
const withoutParticipants = (page = '') => page.replace(/^((?:\|[^|]*){3})\|[^|]*/gm, '$1')

function expectFolderToAgree(
  { meetingsDir }: Installation,
  meetings: Meeting[],
  unconfirmed: ReadonlySet<string>,
): void {
  expect(foldersOnDisk(meetingsDir)).toEqual(foldersDue(meetings, unconfirmed))
  expect(fs.globSync('**/*.tmp', { cwd: meetingsDir })).toEqual([])

  const pages = fs
    .globSync('*/index.md', { cwd: meetingsDir })
    .map((file) => readText(meetingsDir, file))
  const named = pages.map((page = '') => /^# (.*)/.exec(page)?.[1] ?? '')
  for (const project of new Set([...named, ...meetings.map(projectOf)])) {
    const rows = meetings
      .filter((meeting) => projectOf(meeting) === project)
      .map((meeting) => ({ ...meeting, participants: [] }))
    const page = readText(projectFolder(meetingsDir, project), 'index.md')
    expect(withoutParticipants(page)).toBe(withoutParticipants(renderProjectIndexMd(project, rows)))
  }
}

const byId = (a: { id: string }, b: { id: string }) => a.id.localeCompare(b.id)
const isGhost = ({ transcriptStatus, hasAudio }: ListedMeeting) =>
  transcriptStatus === 'none' && !hasAudio
const isRunning = ({ transcriptStatus, diarizationStatus }: ListedMeeting) =>
  transcriptStatus === 'running' || diarizationStatus === 'running'

/** Holds a freshly restarted Kelo to everything that the run before it acknowledged. */
export async function auditArchive(kelo: Installation, place: Workplace) {
  const { bridge, ledger, stopped, parted, unconfirmed } = place
  const { listMeetings, searchMeetings } = bridge.kelo
  // The stops that the kill cut off become meetings only after the start.
  const owed = () => fs.globSync('*.json', { cwd: kelo.stoppedDir })
  await expect.poll(owed, { timeout: 20_000 }).toEqual([])
  await expect.poll(async () => (await listMeetings()).filter(isGhost)).toEqual([])
  // Their words come after that.
  await expect
    .poll(async () => (await listMeetings()).filter(isRunning), { timeout: 20_000 })
    .toEqual([])
  const meetings = await storedMeetings(place)

  expect(ledger.losses(meetings)).toEqual([])
  expect(indexFaults(kelo)).toEqual([])

  const unsaved = path.join(kelo.userData, 'unsaved-recordings')
  for (const file of parted) expect(fs.existsSync(path.join(unsaved, file)), file).toBe(true)
  /** A transcript without its audio has the notes, and the audio is among the unsaved. */
  const whereabouts = ([file, { title, note }]: [string, { title: string; note: string }]) => {
    const own = meetings.filter((meeting) => meeting.title === title)
    const isRescued = fs.existsSync(path.join(unsaved, file))
    const page = isRescued ? readText(unsaved, file.replace('.wav', '.md')) : undefined
    return {
      sounds: own.filter(({ hasAudio }) => hasAudio).length + Number(isRescued),
      notes: [
        ...own.flatMap(({ notes }) => notes.map(({ text }) => text)),
        ...(page?.includes(title) && page.includes(note) ? [note] : []),
      ],
    }
  }
  // Each is in one place, once, and so are its notes.
  expect([...stopped].map(whereabouts)).toEqual(
    [...stopped.values()].map(({ note }) => ({ sounds: 1, notes: [note] })),
  )

  for (const meeting of meetings) {
    const query = meeting.segments[0]?.text ?? meeting.title
    const hits = await searchMeetings({ query, project: projectOf(meeting) })
    expect(hits.map(({ meetingId }) => meetingId)).toContain(meeting.id)
  }
  const confirmed = new Set(ledger.idsWhere('exists', () => true))
  for (const { id } of meetings) if (!confirmed.has(id)) unconfirmed.add(id)
  await expect(() => expectFolderToAgree(kelo, meetings, unconfirmed)).toPass({
    timeout: 20_000,
    intervals: [100],
  })

  ledger.restartFrom(meetings.toSorted(byId))
  stopped.clear()
}
