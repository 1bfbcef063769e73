/** About one turn of a transcript, so that both compete for the agent's context on equal terms. */
const NOTE_CHUNK_CHARS = 1500

const BEFORE_HEADING = /^(?=#{1,6}\s)/m
const EMPTY_LINES = /(?:\r?\n){2,}/

/**
 * Cuts a document at its headings, and a long section at its empty lines. A paragraph is never
 * cut, however long. An empty document gives one empty chunk.
 */
export function chunkNoteContent(content: string): string[] {
  const chunks = content
    .trim()
    .split(BEFORE_HEADING)
    .flatMap((section) => (section.length <= NOTE_CHUNK_CHARS ? section : packParagraphs(section)))
    .map((chunk) => chunk.trim())
    .filter(Boolean)
  return chunks.length > 0 ? chunks : ['']
}

function packParagraphs(section: string): string[] {
  const chunks: string[] = []
  let pending = ''
  for (const paragraph of section.split(EMPTY_LINES)) {
    const grown = pending ? `${pending}\n\n${paragraph}` : paragraph
    if (grown.length <= NOTE_CHUNK_CHARS) {
      pending = grown
    } else {
      chunks.push(pending)
      pending = paragraph
    }
  }
  return [...chunks, pending]
}
