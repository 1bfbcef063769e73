/*
 * Turns the text of `questions.txt` into answers, each with its project, days and questions. The
 * text is cut into projects at the headings and into blocks at the blank lines; the first line of
 * a block gives the days and the passage, and each further line one question. A line that doesn't
 * fit its pattern throws.
 */
import fs from 'node:fs'
import path from 'node:path'

export interface Question {
  kind: string
  text: string
}

/** A passage with the questions that it answers. Without a text, all that was said on its days. */
export interface Answer {
  project: string
  from: string
  to: string
  speaker: string
  text: string
  questions: Question[]
}

const DAYS_AND_PASSAGE = /^([\d-]+)(?: to ([\d-]+))?(?:, (.+?): (.+))?$/
const QUESTION = /^- (\w+): (.+)$/

function parse(pattern: RegExp, line: string): string[] {
  const match = pattern.exec(line)
  if (!match) throw new Error(`questions.txt has a line of another form: ${line}`)
  return match.slice(1)
}

function readAnswer(project: string, block: string): Answer {
  const [head = '', ...lines] = block.split('\n')
  // A missing group arrives as undefined, so the defaults step in: a single date makes `to` equal
  // `from`.
  const [from = '', to = from, speaker = '', text = ''] = parse(DAYS_AND_PASSAGE, head)
  const questions = lines.map((line) => {
    const [kind = '', question = ''] = parse(QUESTION, line)
    return { kind, text: question }
  })
  return { project, from, to, speaker, text, questions }
}

/** Reads `questions.txt`, which describes its own form. */
export function readAnswers(): Answer[] {
  const file = fs.readFileSync(path.join(import.meta.dirname, 'questions.txt'), 'utf8')
  // What stands before the first heading is dropped.
  const [, ...projects] = file.trim().split('\n# ')
  return projects.flatMap((section) => {
    const [name = '', ...blocks] = section.trim().split('\n\n')
    return blocks.map((block) => readAnswer(name, block))
  })
}
