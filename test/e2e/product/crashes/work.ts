import { randomUUID } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import type { Meeting } from '@kelo/shared-types'
import type { PageObjects } from '../../../../src/shared/api/index.ts'
import { DEFAULT_PROJECT_NAME } from '../../../../src/shared/meetings/projects.ts'
import type { StandInBackend } from '../../../support/backend/backend.ts'
import { SAMPLE_SCRIPT } from '../../../support/generatedModels/speechWav.ts'
import type { Chance } from './chance.ts'
import type { Facts, Ledger } from './ledger.ts'

/** In every title and text, so that a log that quotes one is found out. */
export const PRIVATE_WORD = 'корунд'

const MAX_RECORDINGS = 6
const MAX_DOCUMENTS = 2
const SPLIT_LINES = SAMPLE_SCRIPT.map(({ text }) => text)

export interface Workplace {
  bridge: PageObjects
  backend: StandInBackend
  ledger: Ledger
  sources: { recording: string; document: string }
  /** Meetings that came of a stop which was refused. On a full disk, only a part may have fitted. */
  unconfirmed: Set<string>
  /** The recordings that were handed over and have no meeting yet, by their file's name. */
  stopped: Map<string, { title: string; note: string }>
  /** The recordings whose meetings were stored without them, for want of room on the disk. */
  parted: Set<string>
}

const isDocument = (id: string) => id.startsWith('note')
const freshText = () => `${PRIVATE_WORD} ${randomUUID().slice(0, 8)}`
const newMeeting = () => ({ title: freshText(), project: DEFAULT_PROJECT_NAME })

/** Takes one recording from its arrival to a corrected transcript. `onStep` precedes each request. */
export async function transcribeOne(place: Workplace, chance: Chance, onStep: () => void) {
  const { bridge, ledger, sources, stopped } = place
  const { kelo } = bridge
  const jobId = randomUUID()

  async function importFile(transcribe: boolean): Promise<Meeting> {
    const request = { ...newMeeting(), jobId, path: sources.recording, startedAtMs: Date.now() }
    return ledger.add(await kelo.importMedia({ ...request, transcribe }))
  }

  async function stopRecording(): Promise<Meeting> {
    const mic = fs.readFileSync(sources.recording)
    const note = freshText()
    const known = { ...newMeeting(), elapsedSec: 11, notes: [{ id: 'n1', text: note }] }
    const { path: wavPath } = await bridge.keloCapture.persistRecording({
      mic,
      details: { ...known, jobId, transcribe: true },
    })
    stopped.set(path.basename(wavPath), { title: known.title, note })
    onStep()
    const meeting = await kelo.transcribe({ ...known, jobId, wavPath })
    // From here on it can be edited, so only the ledger knows its title and its notes.
    stopped.delete(path.basename(wavPath))
    if (!meeting.hasAudio) place.parted.add(path.basename(wavPath))
    return ledger.add(meeting)
  }

  async function transcribeLater(): Promise<Meeting> {
    const { id } = await importFile(false)
    onStep()
    return ledger.change([id], { lines: [SPLIT_LINES.join(' ')] }, () =>
      kelo.transcribeDeferred({ meetingId: id, jobId }),
    )
  }

  onStep()
  const arrive = chance.pick([stopRecording, transcribeLater]) ?? stopRecording
  const { id } = await (chance.below(3) === 0 ? importFile(true) : arrive())

  onStep()
  const { segments } = await ledger.change([id], { lines: SPLIT_LINES }, async () => {
    const split = await kelo.diarize(id, null, jobId)
    if (split.diarizationStatus !== 'done') throw new Error(`No speakers came for ${id}`)
    return split
  })

  const corrected = segments.map((segment) => ({ ...segment, text: freshText() }))
  await ledger.change([id], { lines: corrected.map(({ text }) => text) }, () =>
    kelo.saveTranscript({ meetingId: id, segments: corrected }),
  )
}

/** Changes the title, the tags or the notes of some meeting. */
export async function editOne({ bridge: { kelo }, ledger }: Workplace, chance: Chance) {
  const meetingId = chance.pick(ledger.liveIds())
  if (!meetingId) return
  const text = freshText()
  const edits: [Partial<Facts>, () => Promise<unknown>][] = [
    [{ title: text }, () => kelo.renameMeeting({ meetingId, title: text })],
    [{ tags: [text] }, () => kelo.setMeetingTags({ meetingId, tags: [text] })],
    [{ notes: [text] }, () => kelo.saveNotes({ meetingId, notes: [{ id: 'n1', text }] })],
  ]
  const edit = chance.pick(isDocument(meetingId) ? edits.slice(0, -1) : edits)
  if (edit) await ledger.change([meetingId], ...edit)
}

/** Adds a document, moves a meeting, renames a project, or keeps the library small. */
export async function fileOne({ bridge: { kelo }, ledger, sources }: Workplace, chance: Chance) {
  const ids = ledger.liveIds()
  const surplus =
    ids.filter(isDocument).at(-1 - MAX_DOCUMENTS) ??
    ids.filter((id) => !isDocument(id)).at(-1 - MAX_RECORDINGS)
  const meetingId = chance.pick(ids)
  const project = `Проект ${chance.below(3)}`
  const choice = chance.below(12)

  if (surplus) {
    await ledger.change([surplus], { exists: false }, () => kelo.deleteMeeting(surplus))
  } else if (!meetingId || choice === 0) {
    ledger.add(await kelo.addNote({ ...newMeeting(), path: sources.document }))
  } else if (choice === 1) {
    const members = (await kelo.listMeetings()).filter((meeting) => meeting.project === project)
    const name = `Проект ${randomUUID().slice(0, 8)}`
    const memberIds = members.map(({ id }) => id)
    await ledger.change(memberIds, { project: name }, () => kelo.renameProject(project, name))
  } else {
    await ledger.change([meetingId], { project }, () =>
      kelo.setMeetingProject({ meetingId, project }),
    )
  }
}

/** Has the backend write the summary of some meeting that has a text. */
export async function summarizeOne({ bridge, backend, ledger }: Workplace, chance: Chance) {
  const untranscribed = ledger.idsWhere('lines', (values) => values.some(isEmptyList))
  const meetingId = chance.pick(ledger.liveIds().filter((id) => !untranscribed.includes(id)))
  if (!meetingId) return
  const summaryMd = freshText()
  const clear = backend.always('POST /agent').answer(200, { kind: 'answer', a: summaryMd })
  await ledger
    .change([meetingId], { summaryMd }, () =>
      bridge.kelo.generateSummary({ meetingId, templateId: 'standard' }),
    )
    .finally(clear)
}

const isEmptyList = (value: unknown) => Array.isArray(value) && value.length === 0
