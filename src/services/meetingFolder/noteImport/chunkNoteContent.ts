/** About one turn of a transcript, so that both compete for the agent's context on equal terms. */
const NOTE_CHUNK_CHARS = 1500

const BEFORE_HEADING = /^(?=#{1,6}\s)/m
/** With the empty lines that follow it. */
const PARAGRAPH = /.+?(?:\n(?:[^\S\n]*\n)+|$)/gs

/**
 * Cuts a document at its headings, and a long section at its empty lines. A paragraph is never
 * cut, however long, and no chunk is blank unless the document is. Together the chunks are the
 * document, to the letter.
 */
export function chunkNoteContent(content: string): string[] {
  const text = content.trim()
  const start = content.indexOf(text)
  const chunks = text
    .split(BEFORE_HEADING)
    .flatMap((section) => (section.length <= NOTE_CHUNK_CHARS ? section : packParagraphs(section)))

  const last = chunks.pop() ?? ''
  const [first = '', ...others] = [...chunks, last + content.slice(start + text.length)]
  return [content.slice(0, start) + first, ...others]
}

function packParagraphs(section: string): string[] {
  const chunks: string[] = []
  let pending = ''
  for (const paragraph of section.match(PARAGRAPH) ?? []) {
    if (pending && pending.length + paragraph.trimEnd().length > NOTE_CHUNK_CHARS) {
      chunks.push(pending)
      pending = ''
    }
    pending += paragraph
  }
  return [...chunks, pending]
}
