/*
 * Turns meetings into Markdown strings and leaves writing them to the caller. A meeting's page and
 * its raw transcript both start with a block of fields and share the transcript lines, while a
 * project's index is a plain table. The pages are built as lists of blocks or lines that are
 * joined at the end, so an empty section can drop out without leaving a gap.
 */
import {
  type Meeting,
  type MeetingNote,
  type NoteType,
  usedParticipantIds,
} from '@kelo/shared-types'
import { sortNotes } from '@kelo/validation'
import { noteExportLine } from '../../../shared/meetings/noteLine.ts'
import { projectOf } from '../../../shared/meetings/projects.ts'
import { documentText } from '../../../shared/meetings/transcriptText.ts'
import { speakerName } from '../speakerName.ts'

// These documents are for people and other tools. Kelo never reads them back, and their fixed
// words stay Russian whatever the language of the interface.

const NOTE_TYPE_WORD: Record<NoteType, string> = {
  task: 'задача',
  agreement: 'договорённость',
  question: 'вопрос',
}

const TRANSCRIPT_HEADING = '## Расшифровка'

export interface ProjectIndexRow extends Pick<Meeting, 'id' | 'title' | 'date' | 'time' | 'tags'> {
  participants: string[]
}

/**
 * Also the mark by which `isOwnPage` knows a project's page, which has no fields at its top. With
 * other words here, pages written before would no longer be recognized.
 */
const INDEX_INTRO = 'Индекс встреч проекта. Обновляется автоматически.'

/** Whether a page was written by Kelo, as a meeting's or as a project's. */
export const isOwnPage = (text: string) => /^---\nid: /.test(text) || text.includes(INDEX_INTRO)

export function renderMeetingMd(meeting: Meeting): string {
  const { id, title, date, dateLabel, group, time, source, tags, summaryMd } = meeting
  const isDocument = meeting.kind === 'note'
  // The id has to stay first, because `isOwnPage` looks for it right behind the opening dashes.
  const head = frontmatter({
    id,
    title,
    date,
    dateLabel,
    group,
    time,
    // A document's duration is its slot in the calendar, which no file carries.
    durationMin: isDocument ? 0 : meeting.durationMin,
    source,
    project: projectOf(meeting),
    tags,
    participantIds: usedParticipantIds(meeting),
  })
  const decisions = meeting.decisions.map((decision) => `- ${decision.text}`)
  // A document loses its notes, speakers and time codes, but keeps a summary and decisions if it
  // has them.
  const body = isDocument
    ? [documentText(meeting.segments)]
    : [
        ...section('## Заметки', sortNotes(meeting.notes).map(noteLine)),
        ...section(TRANSCRIPT_HEADING, transcriptLines(meeting)),
      ]

  return [
    head,
    `# ${title}`,
    ...section('## Саммари', summaryMd ? [summaryMd] : []),
    ...section('## Решения', decisions),
    ...body,
  ].join('\n\n')
}

export function renderRawTranscriptMd(meeting: Meeting): string {
  const { id, title, date, source } = meeting
  const project = projectOf(meeting)
  const head = frontmatter({ id, title, date, project, source, immutable: true })
  // Joined by single line breaks, so the empty strings make the blank lines and the transcript
  // stays dense. Unlike on the meeting's page, the heading remains even without segments.
  return [head, '', TRANSCRIPT_HEADING, '', ...transcriptLines(meeting)].join('\n')
}

export function renderProjectIndexMd(project: string, rows: readonly ProjectIndexRow[]): string {
  return [
    `# ${project}`,
    '',
    INDEX_INTRO,
    '',
    '| Дата | Время | Встреча | Участники | Теги |',
    '|------|-------|---------|-----------|------|',
    ...rows.map(({ date, time, title, participants, tags }) => {
      // The cells follow the order of the header above. A meeting without tags gets an empty last
      // cell.
      return `| ${[date, time, title, participants.join(', '), tags.join(', ')].join(' | ')} |`
    }),
  ].join('\n')
}

/**
 * Fields appear in the order in which the caller lists them. An empty list becomes `tags: []` on
 * one line, a filled one gets an indented line for each item.
 */
function frontmatter(fields: Record<string, string | number | boolean | string[]>): string {
  const entries = Object.entries(fields).map(([key, value]) => {
    if (!Array.isArray(value)) return `${key}: ${value}`
    if (value.length === 0) return `${key}: []`
    return [`${key}:`, ...value.map((item) => `  - ${item}`)].join('\n')
  })
  return ['---', ...entries, '---'].join('\n')
}

/** The blocks of a section; one without lines is left out. */
function section(heading: string, lines: string[]): string[] {
  // Heading and lines are two blocks, so the caller's join puts a blank line between them but none
  // among the lines.
  return lines.length === 0 ? [] : [heading, lines.join('\n')]
}

export function noteLine(note: MeetingNote): string {
  return noteExportLine(note, (type) => NOTE_TYPE_WORD[type])
}

function transcriptLines(meeting: Meeting): string[] {
  return meeting.segments.map(({ tc, speakerId, text }) => {
    // Trimming the end keeps a trailing line break in the text from opening a gap before the next
    // line.
    return `[${tc}] ${speakerName(meeting, speakerId)}: ${text.trimEnd()}`
  })
}
