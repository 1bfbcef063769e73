import fs from 'node:fs'
import path from 'node:path'
import type { Meeting } from '@kelo/shared-types'
import { expect } from '@playwright/test'
import { renderMeetingMd } from '../../../../src/main/store/files/markdown.ts'
import { projectFolder } from '../../../../src/main/store/files/paths.ts'
import { projectOf } from '../../../../src/shared/meetings/projects.ts'
import type { Installation } from '../../support/kelo.ts'
import { indexFaults } from '../archive.ts'
import type { Workplace } from './work.ts'

const SAMPLE_PCM_BYTES = 11 * 16_000 * 2

function readIfThere(file: string): Buffer | undefined {
  try {
    return fs.readFileSync(file)
  } catch {
    // Its folder may be on the move; the caller looks again.
    return undefined
  }
}

/** Every meeting's folder as it is found on disk, by the id that ends its name. */
function foldersOnDisk(meetingsDir: string) {
  return fs
    .globSync('*/*/*', { cwd: meetingsDir })
    .map((folder) => {
      const read = (name: string) => readIfThere(path.join(meetingsDir, folder, name))
      const audio = read('audio.wav')
      return {
        id: folder.slice(folder.lastIndexOf('_') + 1),
        // A folder with neither file may be a stand-in for one on a drive that is away, so it stays.
        project:
          audio || read('transcript.raw.md') ? folder.split(path.sep)[0] : expect.any(String),
        page: read('meeting.md')?.toString(),
        audio: audio && (audio.length > SAMPLE_PCM_BYTES ? 'whole' : 'cut off'),
      }
    })
    .toSorted(byId)
}

function foldersDue(meetings: Meeting[]) {
  return meetings
    .map((meeting) => ({
      id: meeting.id,
      project: projectFolder('', projectOf(meeting)),
      page: renderMeetingMd(meeting),
      audio: meeting.hasAudio ? 'whole' : undefined,
    }))
    .toSorted(byId)
}

const byId = (a: { id: string }, b: { id: string }) => a.id.localeCompare(b.id)
const isGhost = ({ transcriptStatus, hasAudio }: Meeting) =>
  transcriptStatus === 'none' && !hasAudio
const isRunning = ({ transcriptStatus, diarizationStatus }: Meeting) =>
  transcriptStatus === 'running' || diarizationStatus === 'running'

/** Holds a freshly restarted Kelo to everything that the run before it acknowledged. */
export async function auditArchive(kelo: Installation, { bridge, ledger, stopped }: Workplace) {
  const { listMeetings, setMeetingTags, searchMeetings } = bridge.kelo
  await expect.poll(async () => (await listMeetings()).filter(isGhost)).toEqual([])
  const meetings = await listMeetings()

  expect(ledger.losses(meetings)).toEqual([])
  expect(meetings.filter(isRunning)).toEqual([])
  expect(indexFaults(kelo)).toEqual([])
  expect(foldersOnDisk(kelo.meetingsDir).filter(({ page }) => page === '')).toEqual([])

  const lostRecordings = [...stopped].filter(
    ([file, title]) =>
      !meetings.some((meeting) => meeting.title === title && meeting.hasAudio) &&
      !fs.existsSync(path.join(kelo.userData, 'unsaved-recordings', file)),
  )
  expect(lostRecordings).toEqual([])

  for (const meeting of meetings) {
    // A page that a crash left one edit behind catches up at the next edit.
    await setMeetingTags({ meetingId: meeting.id, tags: meeting.tags })
    const query = meeting.segments[0]?.text ?? meeting.title
    const hits = await searchMeetings({ query, project: projectOf(meeting) })
    expect(hits.map(({ meetingId }) => meetingId)).toContain(meeting.id)
  }
  await expect(() => expect(foldersDue(meetings)).toEqual(foldersOnDisk(kelo.meetingsDir))).toPass({
    timeout: 20_000,
    intervals: [100],
  })

  ledger.restartFrom(meetings.toSorted(byId))
  stopped.clear()
}
